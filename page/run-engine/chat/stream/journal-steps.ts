import type { RunEvent } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { INTERACTION_STATUS_MAP, RUN_LIFECYCLE_STATUS_MAP } from '../../events/event-types.ts';
import { stepTimestampMs } from '../../events/run-event.ts';
import type { RunStep } from '../transcript/run-step.ts';
import type { AnswerPiece } from '../transcript/transcript.ts';

/** Returns null for events that aren't about an answer which is still being written. */
export function answerPieceOf({ event_type, legacy_step, payload }: RunEvent): AnswerPiece | null {
  if (!event_type.startsWith('message.') || legacy_step) return null;
  const { message_id: id, content = '', delta } = asRecord(payload);
  if (typeof id !== 'string') return null;
  return { id, text: String(delta ?? content), isMore: delta !== undefined };
}

/** Returns null for events that aren't a step of the run. */
export function stepOfEvent(event: RunEvent): Pick<RunStep, 'step' | 'data' | 'at'> | null {
  const { event_type: type, run_id, legacy_step, created_at } = event;
  const payload = asRecord(event.payload);
  const at = stepTimestampMs(created_at) ?? Date.now();

  const outcome = INTERACTION_STATUS_MAP.get(type) ?? 'requested';
  if (outcome !== 'requested') {
    const { interaction_id } = payload;
    // A question that has expired or was cancelled is closed without an answer.
    const data = outcome === 'resolved' ? payload : { interaction_id };
    return interaction_id ? { step: 'human_reply', data, at } : null;
  }

  switch (type) {
    case 'run.failed': {
      const { message } = payload;
      const hasMessage = typeof message === 'string' && message.trim() !== '';
      const told = hasMessage ? message : translate('chat.run-no-final-response');
      return { step: 'error', data: { ...payload, message: told }, at };
    }
    case 'artifact.manifest.finalized':
      return Array.isArray(payload.artifacts)
        ? { step: 'artifact_manifest', data: payload, at }
        : null;
    case 'artifact.uploaded':
      return { step: 'artifact_uploaded', data: payload, at };
    case 'run.attempt_created':
      // The first attempt begins with the task, so only later ones are a step.
      return Number(payload.attempt_number) > 1 ? { step: 'attempt:begun', data: {}, at } : null;
    case 'run.completed':
    case 'run.cancelled':
    case 'run.deadline_reached':
    case 'run.interrupted':
    case 'runtime.interrupted': {
      // A backend that was closed notes it only when it starts again, perhaps the next day.
      const endedAt = stepTimestampMs(payload.interrupted_at);
      const data = { status: RUN_LIFECYCLE_STATUS_MAP.get(type), isTimeKnown: Boolean(endedAt) };
      return { step: 'attempt:ended', data, at: endedAt || at };
    }
    default:
      // The session's last task may get its name while this one is already at work.
      if (legacy_step === 'project_metadata' && (payload.task_id ?? run_id) !== run_id) return null;
      return legacy_step ? { step: legacy_step, data: event.payload, at } : null;
  }
}
