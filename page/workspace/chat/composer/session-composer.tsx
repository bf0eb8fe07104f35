import { type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { focusAtEnd } from '#page/kit/focus-at-end.ts';
import type { ApprovalScope } from '#page/run-engine/chat/index.ts';
import { findOpenAsk } from '#page/run-engine/control/index.ts';
import { isWrittenHere, useActiveChat, useProjectStore } from '#page/run-engine/projects/index.ts';
import { changeDraft, getDraft, useDraft } from '../../drafts/session-drafts.ts';
import { useIsCardInView } from '../messages/interactions/cards-in-view.ts';
import { decide, editRequest, pauseOrResume, removeFromQueue, sendNow } from '../task-controls.ts';
import { useActiveTask } from '../use-active-task.ts';
import { useSessionMode } from '../use-session-mode.ts';
import { useTaskAction } from '../use-task-action.ts';
import { buildLegacyApprovalVariant, type ControlVariant } from './approval/control-variant.ts';
import { BottomBox } from './bottom-box.tsx';
import {
  findAskerName,
  findLiveAsk,
  getPlanState,
  isComposerDisabled,
  resolveTaskControlState,
} from './bottom-box-state.ts';
import { sendAnyway, sendSoon, useIsSentSoon } from './early-sending.ts';
import { useHasModel } from './models/model-readiness.ts';
import { sendDraft } from './send-draft.ts';

/** After the first click of a double click, "Send" has already turned into another button. */
const DOUBLE_CLICK_MS = 500;

interface Props {
  projectId: string;
  /** Shown below a chat that already has messages. */
  hasMessages: boolean;
  /** A run was cut off and the user has to decide what happens to it. */
  isInterrupted: boolean;
  /** Until then, the user can write but not send. */
  isModelKnown: boolean;
  fieldRef: RefObject<HTMLDivElement | null>;
}

/** Where the user writes in a session, controls its task and answers its agents. */
export function SessionComposer(props: Props) {
  const { projectId, hasMessages, isInterrupted, isModelKnown, fieldRef } = props;
  const { t } = useTranslation();
  const taskAction = useTaskAction();
  const hasModel = useHasModel(projectId);
  const { text, files, refusal } = useDraft(projectId);
  const isDisabled = useActiveTask((task) => isComposerDisabled(task, hasModel || !isModelKnown));
  const askId = useActiveTask((task) => task && findOpenAsk(task)?.id);
  const hasTask = useActiveTask((task) => task !== undefined);
  const canSend = hasTask && (hasModel || isModelKnown);
  const isSentSoon = useIsSentSoon(projectId);
  const lacksModel = canSend && !hasModel;
  useEffect(() => {
    if (isSentSoon && lacksModel) sendAnyway(projectId);
  }, [isSentSoon, lacksModel, projectId]);
  const taskControlState = useActiveTask(resolveTaskControlState);
  const sessionMode = useSessionMode(projectId);
  const queuedMessages = useQueuedItems(projectId, isInterrupted);
  const sentAt = useRef(Number.NEGATIVE_INFINITY);

  const control = (action: 'pause' | 'resume') => {
    if (performance.now() - sentAt.current < DOUBLE_CLICK_MS) return;
    taskAction.run((task) => pauseOrResume(task, action));
  };
  const requests = useTaskRequests(fieldRef, refusal);
  return (
    <BottomBox
      {...(hasMessages && requests)}
      queuedMessages={queuedMessages}
      noModelOverlay={!hasModel && isDisabled}
      sessionMode={sessionMode ?? (hasMessages ? undefined : 'single-agent')}
      modelSelectProjectId={projectId}
      inputProps={{
        value: text,
        onChange: (changed, isBack) => changeDraft(projectId, { text: changed }, isBack),
        onSend() {
          if (!canSend) return sendSoon(projectId);
          sentAt.current = performance.now();
          void sendDraft(projectId, askId);
        },
        taskControlState,
        onPauseTask: () => control('pause'),
        onResumeTask: () => control('resume'),
        taskControlLoading: taskAction.isRunning || isSentSoon,
        files,
        onFilesChange: (change) =>
          changeDraft(projectId, { files: change(getDraft(projectId).files) }),
        draftId: projectId,
        disabled: isDisabled,
        textareaRef: fieldRef,
        // While it is loading, the session looks empty.
        placeholder: hasMessages || !hasTask ? t('chat.follow-up-placeholder') : undefined,
      }}
    />
  );
}

function useQueuedItems(projectId: string, isInterrupted: boolean) {
  const queue = useProjectStore(({ projects }) => projects[projectId]?.queuedMessages);
  // The chat shows a message that is being sent, before the backend has taken it.
  const begun = useActiveChat((chat) => queue?.find(({ task_id }) => chat?.tasks[task_id]));
  return queue
    ?.filter((message) => message !== begun)
    .map((message) => {
      const { task_id: id, content, processing = false } = message;
      const canBeSentNow = isWrittenHere(message) && !isInterrupted;
      return {
        id,
        content,
        processing,
        onRemove: () => void removeFromQueue(projectId, id),
        onSendNow: canBeSentNow ? () => void sendNow(projectId, id) : undefined,
      };
    });
}

/** The task's plan, question or approval request, or else why the user's answer was refused. */
function useTaskRequests(field: Props['fieldRef'], refusal: string | undefined) {
  const { t } = useTranslation();
  const planState = useActiveTask(getPlanState);
  const autoStartDeadline = useActiveTask((active) => active?.autoConfirmDeadline);
  const ask = useActiveTask(findLiveAsk);
  const isAskedInCard = useIsCardInView(ask?.interaction?.interaction_id);
  const agentName = useActiveTask(findAskerName);
  const { task, isRunning, run } = useTaskAction();
  const [submittedId, setSubmittedId] = useState<string>();

  async function submit(decision: 'approved' | 'rejected', scope: ApprovalScope) {
    if (!task || !ask || submittedId === ask.id) return;
    setSubmittedId(ask.id);
    await decide(task, ask, decision, scope);
    setSubmittedId(undefined);
  }

  const question = ask?.content.trim() ?? '';
  const approval =
    ask?.interaction &&
    buildLegacyApprovalVariant({
      interaction: ask.interaction,
      fallbackQuestion: question,
      agentName,
      submitting: submittedId === ask.id,
      t,
      onApprove: (scope) => void submit('approved', scope),
      onReject: () => void submit('rejected', 'once'),
    });
  const eyebrow = t('chat.control-input-required');
  const unseenAsk = isAskedInCard ? undefined : ask;
  const request = unseenAsk && {
    eyebrow: agentName ? t('common.label-value', { label: agentName, value: eyebrow }) : eyebrow,
    title: unseenAsk.interaction?.question || question,
    isTitleMarkdown: true,
  };
  const header = request ?? (refusal ? { eyebrow: refusal } : undefined);
  const variant: ControlVariant = approval || { kind: 'input', header };
  const plan = planState && {
    state: planState,
    autoStartDeadline,
    loading: isRunning,
    onStartTask: () =>
      run(({ chat, projectId, taskId }) => chat.getState().handleConfirmTask(projectId, taskId)),
    onSavePlan: () => run(({ chat, taskId }) => chat.getState().savePlan(taskId)),
    onEdit: () =>
      run(async (shown) => {
        editRequest(shown);
        requestAnimationFrame(() => focusAtEnd(field.current));
      }),
  };
  return { variant, plan: approval ? undefined : plan };
}
