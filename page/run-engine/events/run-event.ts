import { isRecord } from '#api/json.ts';
import { asRecord, type JsonRecord, stringOf } from '#page/foundation/json-value.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { isRunOrigin, type RunOrigin } from './event-types.ts';

/** Something that happened in a run, as its journal tells it. */
export interface CanonicalRunEvent {
  readonly eventId: string;
  readonly projectId: string;
  readonly runId: string;
  /** Starts at 1, without gaps. */
  readonly runSequence: number;
  readonly runVersion: number;
  /** Its position among all events of the project, if it came from the cloud. */
  readonly cloudCursor: number | null;
  readonly eventType: string;
  readonly payload: JsonRecord;
  /** The chat step that it corresponds to. */
  readonly legacyStep: string | null;
  /** ISO 8601. */
  readonly createdAt: string;
  readonly origin?: RunOrigin;
}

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

export function normalizeRunEvent(raw: unknown, trustedProjectId = ''): CanonicalRunEvent {
  const record = parseTransportMessage(raw);
  const eventId = stringOf(record.event_id);
  const projectId = stringOf(record.project_id) || trustedProjectId;
  const runId = stringOf(record.run_id);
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
    eventType: stringOf(record.event_type) || 'legacy.step',
    payload: asRecord(record.payload),
    legacyStep: stringOf(record.legacy_step) ?? null,
    createdAt: toIsoTime(record.created_at),
    origin: isRunOrigin(record.origin) ? record.origin : undefined,
  };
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
  return normalizeRunEvent(raw, projectId);
}

export function toIsoTime(time: unknown): string {
  return new Date(stepTimestampMs(time) ?? 0).toISOString();
}

/** Services send times as text, in seconds, or in milliseconds, which are larger numbers. */
export function stepTimestampMs(time: unknown): number | undefined {
  if (typeof time === 'number' && Number.isFinite(time)) {
    return time < 10_000_000_000 ? time * 1000 : time;
  }
  const parsed = typeof time === 'string' ? Date.parse(time) : Number.NaN;
  return Number.isNaN(parsed) ? undefined : parsed;
}

function positionOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  return typeof value === 'number' && Number.isInteger(value) && value > 0 ? value : fallback;
}
