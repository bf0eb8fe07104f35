/*
 * Folds the events of a project's runs into one record per question or approval. For each event,
 * `apply` derives an update, finds the record it belongs to and creates or merges that record in a
 * private map. `publish` then sorts the records, drops the oldest surplus of closed ones and hands
 * out a new projection, or the previous one if no record was touched since. Events may arrive out
 * of order: an answer can create the record that its question completes later.
 */
import { jsonBytes } from '../../json-value.ts';
import { INTERACTION_STATUS_MAP, type InteractionStatus } from '../event-types.ts';
import type { CanonicalRunEvent } from '../run-event.ts';
import { readIn } from '../timeline/text.ts';
import { type InteractionDetails, placesOf, readDetails } from './details.ts';

/** The interactions of a project's runs. Immutable, and replaced only when something changes. */
export interface InteractionProjection {
  readonly projectId: string;
  /** In the order in which they were asked. */
  readonly interactionById: ReadonlyMap<string, InteractionRecord>;
}

/** An agent's question or request for approval, and its outcome. */
interface InteractionRecord extends InteractionDetails {
  readonly interactionId: string;
  /**
   * "approval", "question" or whatever type the event itself names.
   */
  readonly interactionType: string;
  /** All but "requested" are final. */
  readonly status: InteractionStatus;
  readonly projectId: string;
  readonly runId: string;
  /** From here to `requestedAt`: the event that asked or, until it arrives, the first event. */
  readonly sequence: number;
  readonly cloudCursor: number | null;
  /**
   * Undefined as long as only an answer has been seen; `merge` takes that as the sign that the
   * request is still to come.
   */
  readonly requestEventId?: string;
  readonly requestEventType?: string;
  readonly requestedAt?: string;
  /** From here on: the newest event. */
  readonly lastSequence: number;
  /**
   * Keeps the previous cursor when the newest event has none.
   */
  readonly lastCloudCursor: number | null;
  readonly lastEventId: string;
  readonly updatedAt: string;
}

/** What one event says about an interaction. */
interface InteractionUpdate {
  event: CanonicalRunEvent;
  status: InteractionStatus;
  /** A reply may not say which question it answers. */
  interactionId?: string;
  /**
   * Undefined if the event doesn't tell, in which case a known record keeps its type.
   */
  interactionType?: string;
  details: InteractionDetails;
}

/** Collects interactions until they are published. */
export class InteractionDraft {
  /**
   * Working copy, which may exceed the limit on closed interactions until the next `publish`.
   */
  private records = new Map<string, InteractionRecord>();
  private projection: InteractionProjection;
  /**
   * Whether `projection` reflects `records`. True at first, because both are empty.
   */
  private isSaved = true;

  constructor(
    projectId: string,
    /** Only this many closed interactions are kept, but all open ones. */
    private readonly maxResolved: number,
  ) {
    this.projection = { projectId, interactionById: new Map() };
  }

  apply(event: CanonicalRunEvent): void {
    const update = toInteractionUpdate(event);
    if (!update) return;
    // Requests always carry an id, if need be a generated one, so only events that close something
    // are matched by search.
    const id = update.interactionId ?? this.findAnswered(update);
    // A reply that matches no open question is dropped, not kept for a later one.
    if (id === undefined) return;
    const known = this.records.get(id);
    this.records.set(id, known ? merge(known, update) : create(id, update));
    this.isSaved = false;
  }

  publish(): InteractionProjection {
    // Returning the same object lets callers detect by identity that nothing has changed.
    if (this.isSaved) return this.projection;
    const ordered = [...this.records.values()].sort(compareInteractionRecords);
    let surplus = ordered.filter(isOver).length - this.maxResolved;
    // `surplus` is counted down only for closed records, which come oldest first. With 295 closed
    // and a limit of 200 it starts at 95, so the first 95 closed ones go and the rest stay. If it
    // starts at 0 or below, nothing goes.
    const kept = ordered.filter((record) => !isOver(record) || surplus-- <= 0);
    // Dropped records are forgotten here too: a later event with such an id starts a new record.
    this.records = new Map(kept.map((record) => [record.interactionId, record]));
    // Published as a copy, because `apply` goes on changing `records`.
    this.projection = { ...this.projection, interactionById: new Map(this.records) };
    this.isSaved = true;
    return this.projection;
  }

  /** A reply without an id answers the newest open question of its run and, if named, its agent. */
  private findAnswered({ event, details }: InteractionUpdate): string | undefined {
    const { agent } = details;
    // Sorting comes first, since the map is in order of arrival, which needn't be the order of
    // asking.
    return [...this.records.values()]
      .sort(compareInteractionRecords)
      .findLast(
        (record) =>
          record.runId === event.runId &&
          record.status === 'requested' &&
          record.interactionType !== 'approval' &&
          (agent === undefined || record.agent === agent),
      )?.interactionId;
  }
}

/**
 * Adds four times the id's length and a fixed 64 to the size of the JSON: 104 more for an id of 10
 * characters.
 */
export function interactionRecordBytes(record: InteractionRecord): number {
  return jsonBytes(record) + record.interactionId.length * 4 + 64;
}

const STATUS_BY_STEP = new Map<string, InteractionStatus>([
  ['ask', 'requested'],
  ['human_reply', 'resolved'],
]);

/** Returns null for an event that isn't about an interaction. */
function toInteractionUpdate(event: CanonicalRunEvent): InteractionUpdate | null {
  const { eventType, legacyStep, runId, eventId } = event;
  // A type such as "legacy.ask" yields the step "ask" when the event names no step.
  const step = legacyStep || eventType.replace(/^legacy\./, '');
  const status = INTERACTION_STATUS_MAP.get(eventType) ?? STATUS_BY_STEP.get(step);
  if (!status) return null;

  const places = placesOf(event.payload);
  const details = readDetails(places);
  // An approval id is enough to make it an approval, even if the event came as a chat step.
  const isApproval = eventType.startsWith('approval.') || details.approvalId !== undefined;
  const isRequest = status === 'requested';
  // The id generated for a request is built from the run and the event, so the same event
  // delivered again meets its own record. A reply gets none and is left to `findAnswered`.
  return {
    event,
    status,
    interactionId:
      readIn(places, 'interaction_id', 'interactionId') ??
      details.approvalId ??
      (isRequest ? `legacy:${runId}:${eventId}` : undefined),
    interactionType:
      readIn(places, 'interaction_type', 'interactionType') ??
      (isApproval ? 'approval' : isRequest ? 'question' : undefined),
    details,
  };
}

function isOver({ status }: InteractionRecord): boolean {
  return status !== 'requested';
}

function create(interactionId: string, update: InteractionUpdate): InteractionRecord {
  const { event, status, details, interactionType } = update;
  // If an answer comes first, the request's fields stay undefined until `merge` fills them in.
  const isRequest = status === 'requested';
  return {
    interactionId,
    interactionType: interactionType ?? 'question',
    status,
    projectId: event.projectId,
    runId: event.runId,
    sequence: event.runSequence,
    cloudCursor: event.cloudCursor,
    requestEventId: isRequest ? event.eventId : undefined,
    requestEventType: isRequest ? event.eventType : undefined,
    requestedAt: isRequest ? event.createdAt : undefined,
    lastSequence: event.runSequence,
    lastCloudCursor: event.cloudCursor,
    lastEventId: event.eventId,
    updatedAt: event.createdAt,
    ...details,
  };
}

/**
 * Typed as unknown so that `includes` also accepts an undefined `requestEventType`.
 */
const DURABLE_REQUESTS: readonly unknown[] = ['interaction.requested', 'approval.requested'];

function merge(record: InteractionRecord, update: InteractionUpdate): InteractionRecord {
  const { event, status, details, interactionType } = update;
  const isRequest = status === 'requested';
  // The journal's request takes precedence over the corresponding chat step.
  const isBetterRequest =
    DURABLE_REQUESTS.includes(event.eventType) &&
    !DURABLE_REQUESTS.includes(record.requestEventType);
  // An older event that arrives late must not set the record's latest position back.
  const isNewest = event.runSequence >= record.lastSequence;
  // A closed status stays: a question that arrives after its answer adds its prompt but doesn't
  // reopen the record. `requestedAt` also keeps its first value, even when a better request
  // replaces the other request fields.
  return {
    ...record,
    ...given(details),
    interactionType: interactionType ?? record.interactionType,
    status: isOver(record) ? record.status : status,
    ...(isRequest &&
      (!record.requestEventId || isBetterRequest) && {
        sequence: event.runSequence,
        cloudCursor: event.cloudCursor,
        requestEventId: event.eventId,
        requestEventType: event.eventType,
      }),
    requestedAt: record.requestedAt ?? (isRequest ? event.createdAt : undefined),
    ...(isNewest && {
      lastSequence: event.runSequence,
      lastCloudCursor: event.cloudCursor ?? record.lastCloudCursor,
      lastEventId: event.eventId,
      updatedAt: event.createdAt,
    }),
  };
}

/**
 * Spreading an undefined value would erase what earlier events told. Null passes, so an event can
 * withdraw an expiry time.
 */
function given(details: InteractionDetails): InteractionDetails {
  return Object.fromEntries(Object.entries(details).filter(([, value]) => value !== undefined));
}

/** Compares by the cloud's order, then the run's, then time. */
function compareInteractionRecords(a: InteractionRecord, b: InteractionRecord): number {
  if (a.cloudCursor !== null && b.cloudCursor !== null && a.cloudCursor !== b.cloudCursor) {
    return a.cloudCursor - b.cloudCursor;
  }
  // Sequences are compared only within a run, as each run counts its own.
  if (a.runId === b.runId && a.sequence !== b.sequence) return a.sequence - b.sequence;
  // Times are compared as text, which gives the right order only if they share one format.
  if (a.requestedAt && b.requestedAt && a.requestedAt !== b.requestedAt) {
    return a.requestedAt < b.requestedAt ? -1 : 1;
  }
  // Ids are unique among the records, so this settles every remaining tie.
  return a.interactionId < b.interactionId ? -1 : 1;
}
