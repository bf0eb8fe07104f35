import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { generateId } from '#page/foundation/ids.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { isPlaceholderProjectName, nameAfter } from '#page/foundation/spaces/space-names.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  type ChatMessage,
  type ChatTask,
  isForWantOfSettings,
} from '#page/run-engine/chat/index.ts';
import {
  answerQuestion,
  findOpenAsk,
  hasModel,
  isBeingAnswered,
  type OutgoingMessage,
  renameSession,
  sendMessage,
  Unsent,
} from '#page/run-engine/control/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import {
  type ComposerDraft,
  changeDraft,
  countAsMessage,
  findShownAsk,
  getDraft,
  isOlderThanQuestion,
  isWritten,
  keepUntilSent,
  putDraftBack,
  takeDraft,
  wordsOf,
} from '../../drafts/session-drafts.ts';
import { showError } from '../../show-error.ts';
import { noteSentTask } from '../sent-task.ts';

/**
 * Sends the text in the session's composer: as the answer to the given question if it is still open and was
 * there before the text, into the queue behind a running task, or as the next task. If the question that the
 * text was to answer has closed, it stays until it is sent again. Reports every failure to the user itself.
 */
export async function sendDraft(projectId: string, askId?: string): Promise<void> {
  const chat = getProjectStore().getActiveChatStore(projectId)?.getState();
  const taskId = chat?.activeTaskId ?? '';
  const task = chat?.tasks[taskId];
  const draft = getDraft(projectId);
  if (!chat || !task || !isWritten(draft)) return;
  const open = findOpenAsk(task);
  // A message that was being written, or waited for its files, answers no question that has come since.
  const isAnswer = open?.id === askId && open && !isOlderThanQuestion(draft, open, task.askedAt);
  const ask = isAnswer ? open : undefined;
  const whyClosed = open?.id !== draft.begun?.askId && whyQuestionClosed(chat.tasks, draft);
  if (whyClosed) {
    // The words would begin a task, or wait for their turn. Whoever wants that sends them again.
    countAsMessage(projectId);
    changeDraft(projectId, { refusal: whyClosed });
    toast.info(whyClosed);
    return;
  }
  // The agents that ask have a model already.
  if (!ask && !requireModel(projectId)) return;

  chat.updateTask(taskId, { hasMessages: true });
  const reviewHandoffIds = keepWrittenHandoffs(projectId, draft);
  if (ask) {
    if (reviewHandoffIds.length > 0) toast.error(translate('chat.answer-pending-before-review'));
    // Answers can't carry files, so the files stay for the next message.
    else if (!draft.text.trim()) toast.error(translate('chat.message-cannot-be-empty'));
    else await answer(projectId, taskId, ask, draft);
    return;
  }

  takeDraft(projectId);
  await send({ projectId, text: wordsOf(draft), attaches: draft.files, reviewHandoffIds }, draft);
}

/** For a text that was begun as the answer to a question which is no longer open. */
function whyQuestionClosed(
  tasks: Record<string, ChatTask>,
  { text, begun, reviewHandoffIds }: ComposerDraft,
): string | undefined {
  if (!begun?.askId || !text.trim() || reviewHandoffIds.length > 0) return undefined;
  // Approvals aren't answered in words. Once they are given, they are no longer among the messages.
  const asking = Object.values(tasks).findLast(({ messages }) =>
    messages.some(({ id, step }) => step === 'ask' && id === begun.askId),
  );
  if (!asking) return undefined;
  const isOver = asking.status === 'finished';
  return translate(
    isOver ? 'chat.no-longer-waiting' : 'layout.remote-control-error-answered-elsewhere',
  );
}

async function answer(projectId: string, taskId: string, ask: ChatMessage, written: ComposerDraft) {
  if (isBeingAnswered(taskId, ask)) return;
  if (ask.interaction?.interaction_type === 'approval') {
    toast.error(translate('chat.use-approval-card'));
    return;
  }
  const draft = { ...written, files: [] };
  changeDraft(projectId, { text: '', reviewHandoffIds: [] });
  try {
    await keepUntilSent(projectId, draft, answerQuestion(projectId, taskId, ask, draft.text));
  } catch (error) {
    putDraftBack(projectId, { ...draft, refusal: (error as Error).message });
    // The reason stands beside the text, and needn't be given again.
    if (findShownAsk(projectId)?.id !== ask.id) countAsMessage(projectId);
    showError(error, translate('chat.reply-failed'));
  }
}

async function send(message: OutgoingMessage, draft: ComposerDraft): Promise<void> {
  const { projectId, reviewHandoffIds } = message;
  const hasLeft = noticeLeaving();
  const putBack = () => putDraftBack(projectId, { ...draft, reviewHandoffIds });
  const taskId = generateId();
  noteSentTask(taskId);
  try {
    const outcome = await keepUntilSent(projectId, draft, sendMessage(message, taskId));
    // It begins by itself later, when the user may be reading elsewhere.
    if (outcome === 'queued') noteSentTask(undefined);
    if (hasLeft()) {
      // The backend keeps what is queued. Anything else waits here until its user returns.
      if (outcome === 'sent') putBack();
      return;
    }
    getPageTabStore().acknowledgeWorkspaceReviewHandoffs(projectId, reviewHandoffIds);
    // One that was opened for a shared task has no name, and without one it isn't listed.
    const { name } = getProjectStore().getProjectById(projectId) ?? {};
    const isUnnamed = isPlaceholderProjectName(name, projectId);
    if (isUnnamed) renameSession(projectId, nameAfter(message.text));
    if (outcome === 'queued') toast.success(translate('chat.message-queued'));
  } catch (error) {
    if (hasLeft()) return putBack();
    const canBeRepeated = error instanceof Unsent || isForWantOfSettings(error);
    if (canBeRepeated) putBack();
    else console.error('Failed to start task:', error);
    showError(error, translate('layout.failed-to-start-task'));
  }
}

/** Without a model, the user is taken to where one is chosen. */
export function requireModel(projectId?: string): boolean {
  if (hasModel(projectId)) return true;
  toast.error(translate('chat.select-model-first'));
  openSettingsSection('models');
  return false;
}

/** Drops review comments that the user has deleted from the text. */
function keepWrittenHandoffs(projectId: string, { text, reviewHandoffIds }: ComposerDraft) {
  const { workspaceReviewHandoffs: handoffs, discardWorkspaceReviewHandoffs } = getPageTabStore();
  const isQuoted = (id: string) =>
    handoffs.some(
      (one) => one.projectId === projectId && one.handoffId === id && text.includes(one.content),
    );
  const kept = reviewHandoffIds.filter(isQuoted);
  if (kept.length < reviewHandoffIds.length) {
    const dropped = reviewHandoffIds.filter((id) => !kept.includes(id));
    discardWorkspaceReviewHandoffs(projectId, dropped);
    changeDraft(projectId, { reviewHandoffIds: kept });
  }
  return kept;
}
