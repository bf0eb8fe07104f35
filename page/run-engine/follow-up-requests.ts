/*
 * Creates, prioritizes, cancels and lists waiting messages through the local backend. Listings are
 * cached per project for a short time, and each change made here passes through `change`, which
 * drops the cached listing and raises the project's count. A reader compares that count before and
 * after its request to learn whether its answer is outdated. The last part recognizes one kind of
 * error answer and turns it into a typed record.
 */
import type { FollowUpRequest, FollowUpSource } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import { stringOf } from '#page/foundation/json-value.ts';
import { localDelete, localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';

/**
 * The backend's copies of waiting messages. They outlive the page and include what a remote device sent
 * while the page was closed.
 */

const LISTING_LIFE_MS = 3000;

/**
 * Holds the promise and not its result, so callers that come while the request is still running
 * share it too.
 */
interface Listing {
  expiresAt: number;
  items: Promise<FollowUpRequest[]>;
}

/**
 * Keyed by project id. An expired listing stays until it is replaced or invalidated.
 */
const listings = new Map<string, Listing>();
/** Counts the changes that this page made to a project's waiting messages. */
const changeCounts = new Map<string, number>();

export interface NewFollowUpRequest {
  projectId: string;
  requestId: string;
  content: string;
  attachmentPaths: string[];
  reviewHandoffIds?: string[];
  source?: FollowUpSource;
  /** The remote command that created it. */
  sourceCommandId?: string;
}

export function createFollowUpRequest(request: NewFollowUpRequest): Promise<FollowUpRequest> {
  const { projectId, reviewHandoffIds = [] } = request;
  // Without handoffs the spread value is `false`, which adds no field to the body.
  return change('createFollowUpRequest', projectId, () =>
    localPost(at('/projects/{projectId}/follow-ups', { projectId }), {
      request_id: request.requestId,
      content: request.content,
      attachment_paths: request.attachmentPaths,
      ...(reviewHandoffIds.length > 0 && { review_handoff_ids: reviewHandoffIds }),
      delivery_mode: 'wait',
      source: request.source ?? 'local',
      source_command_id: request.sourceCommandId,
    }),
  );
}

export function prioritizeFollowUpRequest(
  projectId: string,
  requestId: string,
): Promise<FollowUpRequest> {
  return change('prioritizeFollowUpRequest', projectId, () =>
    localPost(
      at('/projects/{projectId}/follow-ups/{requestId}/send-now', { projectId, requestId }),
    ),
  );
}

export function cancelFollowUpRequest(
  projectId: string,
  requestId: string,
): Promise<FollowUpRequest> {
  return change('cancelFollowUpRequest', projectId, () =>
    localDelete(at('/projects/{projectId}/follow-ups/{requestId}', { projectId, requestId })),
  );
}

/** Callers within three seconds share an answer, unless something has changed since. */
export async function listProjectFollowUps(projectId: string): Promise<FollowUpRequest[]> {
  return (await readFollowUps(projectId)).items;
}

/** Also returns a function that tells whether the answer is still current. */
export async function readFollowUps(
  projectId: string,
): Promise<{ items: FollowUpRequest[]; isCurrent: () => boolean }> {
  // Undefined until the first change, which also compares as equal while nothing happens.
  const count = changeCounts.get(projectId);
  const isCurrent = () => changeCounts.get(projectId) === count;
  const items = await requestListing(projectId);
  // A change during the request has also removed the cached listing, so the second try sends a new
  // request. This repeats until an answer arrives without a change in between; a failed request is
  // not repeated.
  return isCurrent() ? { items, isCurrent } : readFollowUps(projectId);
}

function requestListing(projectId: string): Promise<FollowUpRequest[]> {
  const known = listings.get(projectId);
  if (known && known.expiresAt > Date.now()) return known.items;
  // An entry without a status counts as pending.
  const items = localGet(at('/projects/{projectId}/follow-ups', { projectId })).then((answer) =>
    listOf<FollowUpRequest>(answer).filter(({ status = 'pending' }) => status === 'pending'),
  );
  // The three seconds run from the sending of the request, not from its answer. If an answer takes
  // four seconds, a caller in the last of them already sends another request.
  const listing = { expiresAt: Date.now() + LISTING_LIFE_MS, items };
  listings.set(projectId, listing);
  // A failure must not be shared for the rest of the three seconds. The comparison protects a
  // newer listing that has taken this one's place meanwhile. Callers still get the rejection,
  // because they hold `items` itself.
  items.catch(() => {
    if (listings.get(projectId) === listing) listings.delete(projectId);
  });
  return items;
}

/** Call this whenever a waiting message changes or is sent. */
export function invalidateFollowUpCache(projectId: string): void {
  // The count rises even if no listing is cached, because `readFollowUps` may still be waiting for
  // an answer whose listing is already gone.
  listings.delete(projectId);
  changeCounts.set(projectId, (changeCounts.get(projectId) ?? 0) + 1);
}

/**
 * Requests still under way are found through their listings, which stay in the map after they
 * expire. Deleting entries while iterating over a map's keys is allowed.
 */
export function forgetFollowUps(): void {
  // Keep the counts, so that pending answers for the previous user count as outdated.
  for (const projectId of listings.keys()) invalidateFollowUpCache(projectId);
}

/** Of all sessions. */
export async function listPendingFollowUps(source: FollowUpSource): Promise<FollowUpRequest[]> {
  // Neither cached nor compared with the change counts, unlike the listing of one project.
  return listOf(await localGet('/follow-ups/pending', { source }));
}

export async function getRemoteFollowUpByCommandId(commandId: string): Promise<FollowUpRequest> {
  const answer = await localGet(at('/follow-ups/source-command/{commandId}', { commandId }));
  return validateFollowUpRecord(answer, 'getRemoteFollowUpByCommandId');
}

/**
 * Invalidates before the request, so that older answers count as outdated at once, and again after
 * it. The second time also follows a failure, since the backend may have made the change although
 * its answer was lost or invalid.
 */
async function change(
  operation: string,
  projectId: string,
  request: () => Promise<unknown>,
): Promise<FollowUpRequest> {
  invalidateFollowUpCache(projectId);
  try {
    return validateFollowUpRecord(await request(), operation);
  } finally {
    // An answer requested meanwhile may or may not include the change.
    invalidateFollowUpCache(projectId);
  }
}

/**
 * Insists on a request id and a text as content, which may be empty. Lists that are missing or
 * malformed become empty ones, so callers can go through them without a check; other fields are
 * kept unchecked.
 */
function validateFollowUpRecord(value: unknown, operation: string): FollowUpRequest {
  const isFollowUp =
    isRecord(value) && stringOf(value.request_id) && typeof value.content === 'string';
  if (!isFollowUp) throw new Error(`${operation} returned an invalid follow-up record`);
  const { attachment_paths: paths, review_handoff_ids: handoffs } = value;
  return {
    ...value,
    attachment_paths: Array.isArray(paths) ? paths : [],
    review_handoff_ids: Array.isArray(handoffs) ? handoffs : [],
  } as FollowUpRequest;
}

const CONTINUATION_ERROR_CODES = [
  'continuation_resume_required',
  'continuation_outcome_unknown',
  'continuation_clarification_required',
  'continuation_duplicate_without_progress',
] as const;

export interface ContinuationClarification {
  code: (typeof CONTINUATION_ERROR_CODES)[number];
  message: string;
  interaction_type: 'continuation_clarification';
  project_state_version?: number;
}

/** Returns null unless the user has to rephrase the message. */
export function parseContinuationClarification(error: unknown): ContinuationClarification | null {
  // Walks down `error.response.data.detail`. A step that meets something other than a record
  // yields `false`, so errors of another shape end in null instead of throwing.
  const response = isRecord(error) && error.response;
  const data = isRecord(response) && response.data;
  const detail = isRecord(data) && data.detail;
  if (!isRecord(detail) || detail.interaction_type !== 'continuation_clarification') return null;
  // A code that isn't in the list gives null, even if the interaction type matches.
  const code = CONTINUATION_ERROR_CODES.find((known) => known === detail.code);
  if (!code) return null;
  const { message, project_state_version: version } = detail;
  // An empty or missing message is replaced by the code, so `message` is never empty. The version
  // is left out unless it is a number.
  return {
    code,
    message: typeof message === 'string' && message ? message : code,
    interaction_type: 'continuation_clarification',
    ...(typeof version === 'number' && { project_state_version: version }),
  };
}
