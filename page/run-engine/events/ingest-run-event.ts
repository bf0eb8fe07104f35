import { isRecord } from '#api/json.ts';
import { getProjectEventStore } from './project-event-store.ts';
import {
  type CanonicalRunEvent,
  type ChatStepContext,
  legacyStepToRunEvent,
  normalizeLocalRunEvent,
} from './run-event.ts';

export interface RunIngestRequest extends Omit<ChatStepContext, 'projectId'> {
  projectId?: string | null;
  /** An unparsed step of the chat stream or event of the local journal. */
  raw: unknown;
  transport: 'legacy_chat' | 'local_run';
}

export type IngestOutcome = 'disabled' | 'rejected' | 'accepted' | 'overflowed';

/** Passes a message of a task's stream to the project's event store. Never throws. */
export function ingestRunEvent(request: RunIngestRequest): IngestOutcome {
  const { projectId } = request;
  if (!projectId) return 'disabled';
  const event = readEvent({ ...request, projectId });
  if (!event) return 'rejected';
  const store = getProjectEventStore(projectId);
  if (store.enqueue(event)) return 'accepted';
  return store.getSnapshot().overflowed ? 'overflowed' : 'rejected';
}

function readEvent({
  raw,
  transport,
  ...context
}: RunIngestRequest & ChatStepContext): CanonicalRunEvent | null {
  const isStep = isRecord(raw) && typeof raw.step === 'string';
  if (transport === 'legacy_chat' && !isStep) return null;
  try {
    return transport === 'local_run'
      ? normalizeLocalRunEvent(raw, context.projectId)
      : legacyStepToRunEvent(raw, context);
  } catch {
    return null;
  }
}
