/*
 * Sends a user's decision about a waiting interaction to the local backend, and tells whether an
 * interaction still waits for one. A refused or failed request is checked against the run's
 * journal before it counts as a failure. The lists of pending interactions are shared per run
 * through a short-lived map, which a decision clears for its run.
 */
import type { InteractionDecision, PendingInteraction } from '#api/backend.ts';
import { asRecord, isSameJson } from '#page/foundation/json-value.ts';
import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ApprovalScope } from '../chat/approval-scopes.ts';
import { keepAnswer } from '../chat/task/replies.ts';
import type { ChatMessage, InteractionRequest } from '../chat/task/task-types.ts';
import { INTERACTION_STATUS_MAP } from '../events/event-types.ts';
import { journalAfter, lastReadSequence, readJournalPage } from '../events/run-journals.ts';
import { Refusal } from './refusal.ts';

export type Decision = InteractionDecision['decision'];

/** Allows what an agent asked for, or refuses it. */
export async function decideApproval(
  taskId: string,
  ask: ChatMessage,
  choice: { decision: 'approved' | 'rejected'; scope: ApprovalScope },
  actorId: string,
): Promise<void> {
  const { interaction } = ask;
  if (interaction?.interaction_type !== 'approval') return;
  const { interaction_id: id, version = 0 } = interaction;
  const { decision, scope } = choice;
  try {
    // The id is encoded so that a colon in it can't be mistaken for a separator: id "a:b", version
    // 0, approved once gives "desktop-approval:a%3Ab:0:approved:once".
    await submitInteractionDecision(interaction, {
      // The same decision counts only once.
      decisionRequestId: `desktop-approval:${encodeURIComponent(id)}:${version}:${decision}:${scope}`,
      decision: choice,
      actorId,
    });
  } catch (error) {
    throw new Refusal(error, translate('chat.control-decision-failed'));
  }
  // Reached only once the decision counts; the caller doesn't wait for it.
  void keepAnswer(taskId, ask.id, '');
}

/** Saves the user's decision for the run that waits for it. */
export async function submitInteractionDecision(
  interaction: InteractionRequest,
  {
    decisionRequestId,
    decision,
    actorId,
    source = 'desktop',
  }: {
    decisionRequestId: string;
    decision: Decision;
    actorId: string;
    source?: InteractionDecision['source'];
  },
): Promise<void> {
  const { run_id: runId, interaction_id: interactionId, version, action_digest } = interaction;
  if (!runId) throw new Error('Missing durable Run id');
  const path = at('/runs/{runId}/interactions/{interactionId}/decisions', { runId, interactionId });
  const body: InteractionDecision = {
    decision_request_id: decisionRequestId,
    decision,
    expected_version: version ?? 0,
    action_digest,
    actor_type: 'user',
    actor_id: actorId,
    source,
    continue_active_attempt: true,
  };
  try {
    requireAccepted(await localPost(path, body, undefined, { keepalive: true }));
  } catch (error) {
    // Somebody else may have made the same decision.
    const made = await findDecision(runId, interactionId);
    // Without a recorded decision, made is undefined and the first error is thrown, not one from
    // the search.
    if (!isSameJson(made, decision)) throw error;
  } finally {
    // Also after a failure, so that the next check asks the backend instead of using a list from
    // before the decision.
    pendingByRun.delete(runId);
  }
}

/** The journal is a moment behind the decision. */
const TOLD_AFTER_MS = 300;

/**
 * Waits, then searches the events already held together with the next page after them. If that
 * page can't be read, the held events must do; the result is undefined when none resolves this
 * interaction.
 */
async function findDecision(runId: string, id: string): Promise<unknown> {
  await new Promise((resolve) => setTimeout(resolve, TOLD_AFTER_MS));
  const unread = await readJournalPage(runId, lastReadSequence(runId)).catch(() => null);
  return [...journalAfter(runId, 0), ...(unread?.events ?? [])].find(
    ({ event_type, payload }) =>
      INTERACTION_STATUS_MAP.get(event_type) === 'resolved' &&
      asRecord(payload).interaction_id === id,
  )?.payload?.decision;
}

const LISTING_MS = 3000;
const pendingByRun = new Map<string, Promise<PendingInteraction[]>>();

export async function isInteractionStillPending(interaction: InteractionRequest): Promise<boolean> {
  if (!interaction.run_id) return false;
  const pending = await listPending(interaction.run_id);
  const { interaction_id: id, version = 0, action_digest: digest } = interaction;
  // A missing version counts as 0 on both sides, so a card without one matches a listed 0, but a
  // card at 1 doesn't match a listed 2. Digests are compared only when both sides have one.
  return pending.some(
    (one) =>
      one.interaction_id === id &&
      (one.status === 'requested' || one.status === 'presented') &&
      (one.version ?? 0) === version &&
      (!digest || !one.action_digest || one.action_digest === digest),
  );
}

/** Many cards of a run ask at the same time, so they share an answer for a moment. */
function listPending(runId: string): Promise<PendingInteraction[]> {
  const known = pendingByRun.get(runId);
  if (known) return known;
  const listing = localGet(at('/runs/{runId}/interactions', { runId }), { status: 'pending' }).then(
    ({ interactions }) => interactions ?? [],
  );
  // A decision may have removed this listing and a later call stored a newer one, which the old
  // timer must leave alone.
  const forget = () => {
    if (pendingByRun.get(runId) === listing) pendingByRun.delete(runId);
  };
  // The time runs from the answer, not from the request. A failed listing is dropped at once, so
  // the next call tries again.
  listing.then(() => setTimeout(forget, LISTING_MS), forget);
  pendingByRun.set(runId, listing);
  return listing;
}
