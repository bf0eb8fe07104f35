import type { InteractionDecision, PendingInteraction } from '#api/backend.ts';
import { localGet, localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { userMessage } from '../chat/task/task.ts';
import type { ChatMessage, ChatTask, InteractionRequest } from '../chat/task/task-types.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { Refusal, requireAccepted } from './refusal.ts';
import { findOpenAsk } from './task-state.ts';

export type Decision = InteractionDecision['decision'];

/** By their messages' ids: a question gets one answer. */
const questionsBeingAnswered = new Set<string>();

export function isBeingAnswered(ask: ChatMessage): boolean {
  return questionsBeingAnswered.has(ask.id);
}

/** Answers in words what the task asks. The answer shows at once, and goes again when it is refused. */
export async function answerQuestion(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
  text: string,
): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  if (!chat || isBeingAnswered(ask)) return;
  const id = ask.interaction?.interaction_id;
  const answer = userMessage(text, { interactionResponseTo: id });
  const agent = chat.tasks[taskId]?.activeAsk ?? '';
  questionsBeingAnswered.add(ask.id);
  chat.addMessage(taskId, answer);
  chat.updateTask(taskId, { isPending: true });
  try {
    const answered = await localPost(at('/chat/{projectId}/human-reply', { projectId }), {
      agent,
      reply: text,
      ...(id && { interaction_id: id, decision_request_id: `desktop-reply:${id}` }),
    });
    if (answered.code === 1) {
      chat.updateTask(taskId, (task) => closeQuestion(task, ask));
      throw new Error(answered.text || 'This task is no longer waiting for a reply.');
    }
    chat.updateTask(taskId, (task) => ({
      ...closeQuestion(task, ask),
      ...(id && { resolvedInteractionIds: [...task.resolvedInteractionIds, id] }),
    }));
  } catch (error) {
    chat.removeMessage(taskId, answer.id);
    chat.updateTask(taskId, { isPending: false });
    throw new Refusal(error, 'Failed to send your reply.');
  } finally {
    questionsBeingAnswered.delete(ask.id);
  }
}

/** Allows what an agent asked for, or refuses it. */
export async function decideApproval(
  chat: ChatStore,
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
      // Made twice, the same decision counts once.
      decisionRequestId: `desktop-approval:${encodeURIComponent(id)}:${version}:${decision}:${scope}`,
      decision: choice,
      actorId,
    });
  } catch (error) {
    throw new Refusal(error, translate('chat.control-decision-failed'));
  }
  const { updateTask, markHumanInteractionResolved } = chat.getState();
  updateTask(taskId, (task) => {
    // The stream may have told of it, or of the task's end.
    if (task.status === 'finished' || findOpenAsk(task)?.id !== ask.id) return {};
    return {
      isPending: false,
      status: 'running',
      durableRunStatus: task.askList.length > 0 ? 'waiting_for_user' : 'running',
      ...closeQuestion(task, ask),
    };
  });
  markHumanInteractionResolved(taskId, id);
}

/** Saves the user's decision for the run that waits for it. */
export async function decideInteraction(
  interaction: InteractionRequest,
  {
    decisionRequestId,
    decision,
    actorId,
  }: { decisionRequestId: string; decision: Decision; actorId: string },
): Promise<void> {
  const { run_id: runId, interaction_id: interactionId, version, action_digest } = interaction;
  if (!runId) throw new Error('Missing durable Run id');
  const answer: { code?: number; text?: string } = await localPost(
    at('/runs/{runId}/interactions/{interactionId}/decisions', { runId, interactionId }),
    {
      decision_request_id: decisionRequestId,
      decision,
      expected_version: version ?? 0,
      action_digest,
      actor_type: 'user',
      actor_id: actorId,
      source: 'desktop',
      continue_active_attempt: true,
    },
  );
  pendingByRun.delete(runId);
  requireAccepted(answer);
}

/** After its decision a run of before a reload goes on, with its next question if there is one. */
export function continueRecordedRun(chat: ChatStore, taskId: string, interactionId: string): void {
  const { markHumanInteractionResolved, updateTask } = chat.getState();
  markHumanInteractionResolved(taskId, interactionId);
  updateTask(taskId, (task) => ({
    ...nextQuestion(task),
    durableRunStatus: task.askList.length > 0 ? 'waiting_for_user' : 'running',
    status: 'running',
  }));
}

/** Shows the answer with its question, and the question that waited behind it. */
export function recordAnswer(
  chat: ChatStore,
  taskId: string,
  interactionId: string,
  answer?: string,
): void {
  chat.getState().updateTask(taskId, (task) => {
    const { messages, resolvedInteractionIds: resolved } = task;
    // The backend tells it too, and may have been faster: the next question comes up once.
    const isKnown =
      resolved.includes(interactionId) ||
      messages.some((message) => message.interactionResponseTo === interactionId);
    if (isKnown) return {};
    const id = `interaction-response:${interactionId}`;
    const reply = { id, attaches: [], interactionResponseTo: interactionId };
    return {
      ...nextQuestion({
        ...task,
        messages: answer ? [...messages, userMessage(answer, reply)] : messages,
      }),
      resolvedInteractionIds: [...resolved, interactionId],
    };
  });
}

/** Without another question the task goes on with its work. */
function closeQuestion(task: ChatTask, answered: ChatMessage): Partial<ChatTask> {
  // The stream may have told of the answer before.
  if (findOpenAsk(task)?.id !== answered.id) return {};
  if (task.askList.length > 0) return nextQuestion(task);
  return {
    activeAsk: '',
    // The list of runs told that it waited, after a reload.
    ...(task.durableRunStatus === 'waiting_for_user' && { durableRunStatus: 'running' }),
  };
}

/** Brings up the question that waited behind the last one. */
function nextQuestion({ messages, askList: [next, ...askList] }: ChatTask): Partial<ChatTask> {
  return {
    messages: next ? [...messages, next] : messages,
    askList,
    activeAsk: next?.agent_name ?? '',
    isPending: false,
  };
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

/** Many cards of a run ask at once: they share an answer for a moment. */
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
