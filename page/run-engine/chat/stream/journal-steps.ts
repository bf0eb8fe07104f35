import { isRecord } from '#api/json.ts';
import type { StepName } from '#api/run-stream.ts';
import { translate } from '#page/foundation/texts/translation.ts';

const DEDUP_WINDOW = 2048;

/** A chat step whose data hasn't been checked yet. */
export interface RawStep {
  step: StepName;
  data: unknown;
  timestamp?: number;
  created_at?: string | number;
  /** Its position in the run. */
  timelineSequence?: number;
}

/** Converts an event of a run's journal to a chat step, or to null if it has none. */
export function durableEventToChatStep(event: unknown): RawStep | null {
  if (!isRecord(event)) return null;
  const { event_type, created_at, legacy_step } = event;
  const payload = isRecord(event.payload) ? event.payload : undefined;
  const timestamp = Number.isFinite(created_at) ? (created_at as number) : undefined;
  const makeStep = (step: StepName, data: unknown): RawStep => ({ step, data, timestamp });

  switch (event_type) {
    case 'approval.decided':
    case 'interaction.resolved':
      if (typeof payload?.interaction_id !== 'string') return null;
      return makeStep('human_reply', { ...payload, __durable_interaction_resolution: true });
    case 'run.failed': {
      const { message, error_type } = payload ?? {};
      const hasMessage = typeof message === 'string' && message.trim() !== '';
      return makeStep('error', {
        message: hasMessage ? message : translate('chat.run-no-final-response'),
        ...(typeof error_type === 'string' && { error_type }),
      });
    }
    case 'artifact.manifest.finalized':
      return Array.isArray(payload?.artifacts) ? makeStep('artifact_manifest', payload) : null;
    case 'artifact.uploaded':
      return typeof payload?.artifact_id === 'string'
        ? makeStep('artifact_uploaded', payload)
        : null;
    default:
      return typeof legacy_step === 'string' && legacy_step
        ? makeStep(legacy_step as StepName, event.payload)
        : null;
  }
}

export interface DurableReplayState {
  lastSequence: number;
  /** In order of arrival. */
  recentEventIds: Set<string>;
}

export function createDurableReplayState(initialSequence = 0): DurableReplayState {
  return { lastSequence: Math.max(0, Math.trunc(initialSequence)), recentEventIds: new Set() };
}

/** Returns whether the event is new, and remembers it. */
export function acceptDurableReplayEvent(
  state: DurableReplayState,
  event: unknown,
  messageId: string,
): boolean {
  if (!isRecord(event)) return false;
  const position =
    typeof event.sequence === 'number' || !messageId.trim() ? event.sequence : Number(messageId);
  const sequence = Number.isInteger(position) ? (position as number) : undefined;
  const id = typeof event.event_id === 'string' ? event.event_id : '';
  if (sequence === undefined && !id) return false;
  if (sequence !== undefined && sequence <= state.lastSequence) return false;
  if (state.recentEventIds.has(id)) return false;

  if (sequence !== undefined) state.lastSequence = sequence;
  if (id) state.recentEventIds.add(id);
  if (state.recentEventIds.size > DEDUP_WINDOW) {
    const [oldest = ''] = state.recentEventIds;
    state.recentEventIds.delete(oldest);
  }
  return true;
}
