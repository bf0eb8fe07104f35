/*
 * Sends the user's verdict on an approval to the backend and, only once that has succeeded, moves
 * the task on in the chat store. A failed request shows a toast and leaves the task as it was,
 * with its ask still open. The store is read after the wait, since the stream may have changed the
 * task meanwhile.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatMessage } from '#page/run-engine/chat/task/task-types.ts';
import type { ApprovalScope } from '../composer/index.ts';
import { submitInteractionDecision } from '../messages/interactions/decisions.ts';
import { showNextAsk } from './answer-question.ts';
import { reasonOf } from './failures.ts';
import type { ShownTask } from './task-controls.ts';
import { findOpenAsk } from './task-state.ts';

/** Allows what an agent asked for, or refuses it. */
export async function decideApproval(
  { taskId, chat }: ShownTask,
  ask: ChatMessage,
  decision: 'approved' | 'rejected',
  scope: ApprovalScope,
): Promise<void> {
  const { interaction } = ask;
  if (interaction?.interaction_type !== 'approval') return;
  const { interaction_id: id, version = 0 } = interaction;
  try {
    // Encoding the id keeps a colon inside it apart from the separators: id `a:1` without a
    // version, approved, gives `desktop-approval:a%3A1:0:approved:` and then the scope.
    await submitInteractionDecision(interaction, {
      // Made twice, the same decision counts once.
      decisionRequestId: `desktop-approval:${encodeURIComponent(id)}:${version}:${decision}:${scope}`,
      decision: { decision, scope },
      actorId: String(getAuthStore().user_id ?? ''),
    });
  } catch (error) {
    toast.error(reasonOf(error, translate('chat.control-decision-failed')));
    return;
  }
  const { updateTask, markHumanInteractionResolved } = chat.getState();
  updateTask(taskId, (task) => {
    // The stream may have told of it, or of the task's end.
    if (task.status === 'finished' || findOpenAsk(task)?.id !== ask.id) return {};
    return {
      isPending: false,
      status: 'running',
      durableRunStatus: task.askList.length > 0 ? 'waiting_for_user' : 'running',
      ...showNextAsk(task, ask),
    };
  });
  // Runs even when the updater above returned `{}`.
  markHumanInteractionResolved(taskId, id);
}
