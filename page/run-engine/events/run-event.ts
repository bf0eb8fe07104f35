import { isRecord } from '#api/json.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { isRunOrigin, type RunOrigin } from './event-types.ts';
import { asRecord, type JsonRecord } from './json-value.ts';

/** Something that happened in a run, from whichever source. */
export interface CanonicalRunEvent {
  readonly eventId: string;
  readonly projectId: string;
  readonly runId: string;
  /** Starts at 1. Journals have no gaps. */
  readonly runSequence: number;
  readonly runVersion: number;
  /** Its position among all events of the project, if it came from the cloud. */
  readonly cloudCursor: number | null;
  readonly eventType: string;
  readonly payload: JsonRecord;
  /** The chat step that it is or corresponds to. */
  readonly legacyStep: string | null;
  /** ISO 8601. */
  readonly createdAt: string;
  /** "canonical" for events from a journal. */
  readonly source: string;
  readonly origin?: RunOrigin;
}

export interface ChatStepContext {
  projectId: string;
  runId: string;
  /** Its position in the stream, starting at 1. */
  sequence: number;
  /** Distinguishes streams of the same run. */
  sourceId: string;
  createdAt?: string | number;
}

export const CANONICAL_SOURCE = 'canonical';
const CHAT_STEP_SOURCE = 'chat_step_v1';

const EPOCH = '1970-01-01T00:00:00.000Z';

class TransportMessageError extends Error {
  override readonly name = 'TransportMessageError';
}

function parseTransportMessage(raw: unknown): JsonRecord {
  let message = raw;
  if (typeof raw === 'string') {
    try {
      message = readJson(raw);
    } catch (error) {
      throw new TransportMessageError(`Transport message is not valid JSON: ${error}`);
    }
  }
  if (!isRecord(message)) throw new TransportMessageError('Transport message must be an object');
  return message;
}

/** Parses a journal event or, for any other source, a chat step. */
export function normalizeRunEvent(raw: unknown, source = CANONICAL_SOURCE): CanonicalRunEvent {
  const record = parseTransportMessage(raw);
  return source === CANONICAL_SOURCE ? fromJournal(record) : fromChatStep(record, source);
}

/** For events that may have been parsed already. */
export function toCanonicalEvent(event: unknown): CanonicalRunEvent {
  const { eventId, runSequence } = asRecord(event);
  const isRead = eventId !== undefined && runSequence !== undefined;
  return isRead ? (event as CanonicalRunEvent) : normalizeRunEvent(event);
}

/** Parses an event of the local backend's journal, which may omit the project id. */
export function normalizeLocalRunEvent(raw: unknown, projectId: string): CanonicalRunEvent {
  if (!projectId) throw new Error('Local Run events require a trusted project id');
  return fromJournal(parseTransportMessage(raw), projectId);
}

export function legacyStepToRunEvent(raw: unknown, context: ChatStepContext): CanonicalRunEvent {
  const { projectId, runId, sequence, sourceId } = context;
  if (!projectId || !runId) throw new Error('Legacy Chat steps require project and run ids');
  if (!isPosition(sequence)) {
    throw new Error('Legacy Chat step sequence must be a positive integer');
  }
  const step = parseTransportMessage(raw);
  return fromChatStep(
    {
      ...step,
      project_id: step.project_id ?? projectId,
      task_id: step.task_id ?? step.run_id ?? runId,
      step_id: step.step_id ?? step.id ?? sequence,
      event_id:
        step.event_id ??
        `${CHAT_STEP_SOURCE}:${projectId}:${runId}:${sourceId || 'stream'}:${sequence}`,
      timestamp: step.timestamp ?? step.created_at ?? context.createdAt ?? Date.now(),
    },
    CHAT_STEP_SOURCE,
  );
}

function fromJournal(record: JsonRecord, trustedProjectId = ''): CanonicalRunEvent {
  const eventId = textOr(record.event_id, '');
  const projectId = textOr(record.project_id, trustedProjectId);
  const runId = textOr(record.run_id, '');
  if (!eventId || !projectId || !runId) {
    throw new Error('Canonical event requires event_id, project_id and run_id');
  }
  return {
    eventId,
    projectId,
    runId,
    runSequence: positionOr(record.run_sequence ?? record.sequence, 1),
    runVersion: positionOr(record.run_version, 1),
    cloudCursor: positionOr(record.cloud_cursor, null),
    eventType: textOr(record.event_type, 'legacy.step'),
    payload: isRecord(record.payload) ? record.payload : {},
    legacyStep: typeof record.legacy_step === 'string' ? record.legacy_step : null,
    createdAt: toIsoTime(record.created_at),
    source: CANONICAL_SOURCE,
    origin: isRunOrigin(record.origin) ? record.origin : undefined,
  };
}

function fromChatStep(record: JsonRecord, source: string): CanonicalRunEvent {
  const data = record.data ?? record.content ?? record.payload ?? record;
  const stepId = record.step_id ?? record.id ?? 1;
  const runId = textOr(record.task_id, textOr(record.run_id, 'legacy-run'));
  const runSequence = positionOr(stepId, 1);
  return {
    eventId: textOr(record.event_id, `${source}:${runId}:${stepId}`),
    projectId: textOr(record.project_id, runId),
    runId,
    runSequence,
    runVersion: positionOr(record.run_version, runSequence),
    cloudCursor: positionOr(record.cloud_cursor, null),
    eventType: textOr(record.event_type, 'legacy.step'),
    payload: {
      ...(isRecord(data) && data),
      __legacy_step_id: stepId,
      __legacy_data: data,
    },
    legacyStep: textOr(record.step, 'legacy_unknown'),
    createdAt: toIsoTime(record.timestamp ?? record.created_at),
    source,
    origin: isRunOrigin(record.origin) ? record.origin : undefined,
  };
}

/** Returns the data of a chat step, or the payload of any other event. */
export function dataOf({ payload }: CanonicalRunEvent): unknown {
  return payload.__legacy_data ?? payload;
}

/** Takes large numbers for milliseconds and others for seconds. */
export function toIsoTime(time: unknown): string {
  if (typeof time === 'number' && Number.isFinite(time)) {
    return new Date(time < 10_000_000_000 ? time * 1000 : time).toISOString();
  }
  const parsed = typeof time === 'string' ? Date.parse(time) : Number.NaN;
  return Number.isNaN(parsed) ? EPOCH : new Date(parsed).toISOString();
}

function isPosition(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) > 0;
}

function positionOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  return isPosition(value) ? value : fallback;
}

function textOr(value: unknown, fallback: string): string {
  return typeof value === 'string' && value ? value : fallback;
}
