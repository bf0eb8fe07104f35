/*
 * Sends what the user typed as the reply to an open question of a task. The message is shown and
 * the draft taken before the request goes out; a refusal or an error undoes both. After a success,
 * or when the task no longer waits, the next question in line is shown. A module-wide set of
 * message ids keeps a question from being answered twice at once.
 */
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { userMessage } from '#page/run-engine/chat/task/task.ts';
import type { ChatMessage, ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { getDraft, putDraftBack, takeDraft } from './composer-drafts.ts';
import { tellFailure } from './failures.ts';
import { findOpenAsk } from './task-state.ts';

/** By their messages' ids: a question gets one answer. */
const questionsBeingAnswered = new Set<string>();

/** Sends the composer's text as the answer to what the task asks. */
export async function answerQuestion(
  projectId: string,
  taskId: string,
  ask: ChatMessage,
): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  if (!chat || questionsBeingAnswered.has(ask.id)) return;
  const { interaction } = ask;
  // Approvals are answered on their card, so the typed text stays in the composer.
  if (interaction?.interaction_type === 'approval') {
    toast.error(translate('chat.use-approval-card'));
    return;
  }

  const id = interaction?.interaction_id;
  const draft = getDraft(projectId);
  const answer = userMessage(draft.text, { interactionResponseTo: id });
  // Read before anything changes; without an active question it is an empty string.
  const agent = chat.tasks[taskId]?.activeAsk ?? '';
  // Removes the shown answer and restores the draft, with the text as it was when sending began.
  const takeBack = (change: (task: ChatTask) => Partial<ChatTask>) => {
    chat.removeMessage(taskId, answer.id);
    chat.updateTask(taskId, change);
    putDraftBack(projectId, draft);
  };
  // Nothing is awaited between the check above and this line, so a second click can't slip in
  // between.
  questionsBeingAnswered.add(ask.id);
  takeDraft(projectId);
  chat.addMessages(taskId, answer);
  chat.setIsPending(taskId, true);
  try {
    // The request id is derived from the interaction id, so another try for the same interaction
    // carries the same one. Questions without an interaction send neither.
    const { code, text } = await localPost(at('/chat/{projectId}/human-reply', { projectId }), {
      agent,
      reply: draft.text,
      ...(id && { interaction_id: id, decision_request_id: `desktop-reply:${id}` }),
    });
    // Here the backend did answer, but didn't take the reply. The question is over all the same,
    // so the next one moves up.
    if (code === 1) {
      takeBack((task) => ({ isPending: false, ...showNextAsk(task, ask) }));
      toast.error(text || 'This task is no longer waiting for a reply.');
    } else {
      chat.updateTask(taskId, (task) => ({
        ...showNextAsk(task, ask),
        ...(id && { resolvedInteractionIds: [...task.resolvedInteractionIds, id] }),
      }));
    }
  } catch (error) {
    takeBack(() => ({ isPending: false }));
    tellFailure(error, 'Failed to send your reply.');
  } finally {
    // Runs after failures too; otherwise the question could not be answered again.
    questionsBeingAnswered.delete(ask.id);
  }
}

/** The question that waited behind the answered one; without one the task goes on with its work. */
export function showNextAsk(task: ChatTask, answered: ChatMessage): Partial<ChatTask> {
  // The stream may have told of the answer before.
  if (findOpenAsk(task)?.id !== answered.id) return {};
  // With q2 and q3 waiting, q2 goes to the end of the messages and q3 stays in the list.
  const [next, ...askList] = task.askList;
  if (!next) return { activeAsk: '', ...goesOn(task) };
  return {
    askList,
    activeAsk: next.agent_name ?? '',
    isPending: false,
    messages: [...task.messages, next],
  };
}

/** The list of runs told that it waited, after a reload. */
function goesOn({ durableRunStatus }: ChatTask): Partial<ChatTask> {
  // Other statuses are left alone, so a run that has ended meanwhile isn't marked as running.
  return durableRunStatus === 'waiting_for_user' ? { durableRunStatus: 'running' } : {};
}
