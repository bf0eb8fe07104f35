/*
 * Routes the composer's text and files to one of four calls: `answerQuestion`, `queueMessage`,
 * `continueSession` or `startRun`. The early exits come first and leave text and files in the
 * composer. After them the draft is taken and the files are cleared before the request begins, so
 * that what the user writes meanwhile belongs to the next message. `sendDraft` gets the running
 * request together with the draft it came from.
 */
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { hasSessionStream } from '#page/run-engine/chat/stream/task-streams.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { laterScreens } from '../../later-screens.ts';
import { answerQuestion } from './answer-question.ts';
import {
  type ComposerDraft,
  changeDraft,
  getDraft,
  sendDraft,
  takeDraft,
} from './composer-drafts.ts';
import { queueMessage } from './message-queue.ts';
import { reopenSession } from './session-end.ts';
import { continueSession, type OutgoingMessage, startRun } from './start-run.ts';
import { canContinue, findOpenAsk, isSessionBusy } from './task-state.ts';

/**
 * Sends what stands in the session's composer: as the answer to an open question, behind the task that
 * is at work, or as the next task. Tells the user of every failure itself.
 */
export async function sendMessage(projectId: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  const taskId = chat?.activeTaskId ?? '';
  const task = chat?.tasks[taskId];
  const draft = getDraft(projectId);
  const hasText = draft.text.trim() !== '';
  // Text of nothing but spaces counts as none, yet files alone are enough to send.
  if (!chat || !task || (!hasText && task.attaches.length === 0)) return;
  if (!hasModel()) return;

  const { attaches } = task;
  chat.updateTask(taskId, { hasMessages: true });
  // Has to come before the ask is handled: the ids that remain decide whether an answer may go out
  // at all.
  const reviewHandoffIds = keepWrittenHandoffs(projectId, draft);
  const ask = findOpenAsk(task);
  if (ask) {
    if (reviewHandoffIds.length > 0) toast.error(translate('chat.answer-pending-before-review'));
    // Files stay for the next message: an answer has no place for them.
    else if (!hasText) toast.error(translate('chat.message-cannot-be-empty'));
    else await sendDraft(projectId, draft, answerQuestion(projectId, taskId, ask));
    return;
  }

  const text = hasText ? draft.text : translate('chat.attachment-only-message');
  const message: OutgoingMessage = { projectId, text, attaches, reviewHandoffIds };
  const isQueued = isSessionBusy(projectId);
  const isContinued = canContinue(task) && hasSessionStream(projectId);
  takeDraft(projectId);
  chat.updateTask(taskId, { attaches: [] });
  if (isQueued) {
    // `draft` was read before `keepWrittenHandoffs` ran, so the remaining ids are written over its
    // list.
    const queued = { ...draft, reviewHandoffIds };
    return sendDraft(projectId, queued, queueMessage(message, queued));
  }

  reopenSession(projectId);
  // `continueSession` turns to `startRun` by itself when the backend answers 404, so a stream that
  // outlived its session still gets the message through.
  const sending = isContinued ? continueSession(message) : startRun(message);
  const isSent = await sendDraft(projectId, draft, sending);
  // A queued message has returned above and is not acknowledged here.
  if (isSent) getPageTabStore().acknowledgeWorkspaceReviewHandoffs(projectId, reviewHandoffIds);
}

/** Without one the user is taken to where a model is chosen. */
export function hasModel(): boolean {
  if (getAuthStore().hasModelConfigured) return true;
  toast.error(translate('chat.select-model-first'));
  // The toast appears either way; only the jump to the settings depends on that screen being
  // there.
  if (laterScreens.hasModelSettings) openSettingsSection('models');
  return false;
}

/** Comments whose words the user has deleted stay unsent. */
function keepWrittenHandoffs(projectId: string, { text, reviewHandoffIds }: ComposerDraft) {
  const { workspaceReviewHandoffs: handoffs, discardWorkspaceReviewHandoffs } = getPageTabStore();
  // The comment must stand in the text word for word: once "Fix the title" has been edited to "Fix
  // title", its id is dropped.
  const isWritten = (id: string) =>
    handoffs.some(
      (one) => one.projectId === projectId && one.handoffId === id && text.includes(one.content),
    );
  const kept = reviewHandoffIds.filter(isWritten);
  // With ids a and b and only b's words left, a is discarded from the tab store and the draft
  // keeps b. When nothing was dropped, neither is written.
  if (kept.length < reviewHandoffIds.length) {
    const dropped = reviewHandoffIds.filter((id) => !kept.includes(id));
    discardWorkspaceReviewHandoffs(projectId, dropped);
    changeDraft(projectId, { reviewHandoffIds: kept });
  }
  return kept;
}
