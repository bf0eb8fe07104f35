import type { InteractionDecision, PendingInteraction } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { untilAnswered } from '../chat/stream/lost-answers.ts';
import { keepAnswer, postReply } from '../chat/task/replies.ts';
import type { ChatMessage, InteractionRequest } from '../chat/task/task-types.ts';
import { journalAfter, lastReadSequence, readJournalPage } from '../events/run-journals.ts';
import { asRecord, isSameJson } from '../json-value.ts';
import { changeTaskRecord, getTaskRecord } from '../transcript/task-records.ts';
import { Refusal } from './refusal.ts';

export type Decision = InteractionDecision['decision'];

/** The journal is a moment behind the answer. */
const TOLD_AFTER_MS = 300;
const ANSWERED = ['approval.decided', 'interaction.resolved'];

/** By their messages' ids: a question gets one answer. */
const questionsBeingAnswered = new Set<string>();

export function isBeingAnswered(ask: ChatMessage): boolean {
  return questionsBeingAnswered.has(ask.id);
}

/** Answers the task's question in words. The answer shows at once, and disappears again if it is refused. */
export async function answerQuestion(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
  text: string,
): Promise<void> {
  if (isBeingAnswered(ask)) return;
  questionsBeingAnswered.add(ask.id);
  try {
    await keepAnswer(taskId, ask.id, text, { isUnsent: true });
    await sendReply(projectId, taskId, ask, text);
  } finally {
    questionsBeingAnswered.delete(ask.id);
  }
}

async function sendReply(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
  text: string,
): Promise<void> {
  const id = ask.interaction?.interaction_id;
  try {
    const reply = { agent: ask.agent_name ?? '', text, interactionId: id };
    const { answer, isRepeated } = await postReply(projectId, reply);
    // After a first try has arrived, the question is no longer open.
    if (answer.code !== 1 || isRepeated || (id && (await findInJournal(taskId, id)))) {
      void keepAnswer(taskId, ask.id, text);
      return;
    }
    void keepAnswer(taskId, ask.id, '');
    throw new Error(answer.text || translate('chat.no-longer-waiting'));
  } catch (error) {
    const answers = getTaskRecord(taskId)?.answers ?? [];
    // An answer without text has closed the question.
    const left = answers.filter(({ askId, text: given }) => askId !== ask.id || !given);
    void changeTaskRecord(taskId, { answers: left });
    throw new Refusal(error, translate('chat.reply-failed'));
  }
}

/**
 * Looks up the question's answer in the journal. Browsers also repeat a request whose connection broke, and
 * then the page only learns that the second one was refused.
 */
async function findInJournal(runId: string, id: string): Promise<RunEvent['payload'] | undefined> {
  await new Promise((resolve) => setTimeout(resolve, TOLD_AFTER_MS));
  const unread = await readJournalPage(runId, lastReadSequence(runId)).catch(() => null);
  return [...journalAfter(runId, 0), ...(unread?.events ?? [])].find(
    ({ event_type, payload }) =>
      ANSWERED.includes(event_type) && asRecord(payload).interaction_id === id,
  )?.payload;
}

/** Allows what an agent asked for, or refuses it. */
export async function decideApproval(
  taskId: string,
  ask: ChatMessage,
  choice: { decision: 'approved' | 'rejected'; scope: 'once' | 'run' | 'space' },
  actorId: string,
): Promise<void> {
  const { interaction } = ask;
  if (interaction?.interaction_type !== 'approval') return;
  const { interaction_id: id, version = 0 } = interaction;
  const { decision, scope } = choice;
  try {
    await decideInteraction(interaction, {
      // The same decision counts only once.
      decisionRequestId: `desktop-approval:${encodeURIComponent(id)}:${version}:${decision}:${scope}`,
      decision: choice,
      actorId,
    });
  } catch (error) {
    throw new Refusal(error, translate('chat.control-decision-failed'));
  }
  void keepAnswer(taskId, ask.id, '');
}

/** Saves the user's decision for the run that waits for it. */
export async function decideInteraction(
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
    const { answer } = await untilAnswered(() => localPost(path, body));
    requireAccepted(answer);
  } catch (error) {
    // The decision may have arrived although this page got no answer.
    const told = await findInJournal(runId, interactionId);
    if (!told || !isSameJson(told.decision, decision)) throw error;
  } finally {
    pendingByRun.delete(runId);
  }
}

/** Shows the answer with its question, and then the next question. */
export function recordAnswer(taskId: string, interactionId: string, answer = ''): void {
  void keepAnswer(taskId, `ask:${interactionId}`, answer);
}

const LISTING_MS = 3000;
const pendingByRun = new Map<string, Promise<PendingInteraction[]>>();

export async function isInteractionStillPending(interaction: InteractionRequest): Promise<boolean> {
  if (!interaction.run_id) return false;
  const pending = await listPending(interaction.run_id);
  const { interaction_id: id, version = 0, action_digest: digest } = interaction;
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
  const forget = () => {
    if (pendingByRun.get(runId) === listing) pendingByRun.delete(runId);
  };
  listing.then(() => setTimeout(forget, LISTING_MS), forget);
  pendingByRun.set(runId, listing);
  return listing;
}
