/*
 * Lays out the chat of the active session: the messages scroll in the full area, and a layer with
 * the composer floats over its bottom. The height of that layer is measured, and the inset derived
 * from it keeps focused content, the stop button and the plan overlay clear of the composer. The
 * same inset clips the messages, so that none show through around it. Until there is an active
 * project with a chat, only a loading text appears.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { markScrolling, QUIET_SCROLLBAR_CLASS } from '#page/kit/quiet-scrollbar.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import {
  getProjectStore,
  useActiveChat,
  useProjectStore,
} from '#page/run-engine/projects/index.ts';
import { changeDraft } from '../drafts/session-drafts.ts';
import { TimelineLoadingSkeleton } from '../timeline/timeline-state.tsx';
import { canStopTask } from './composer/bottom-box-state.ts';
import { useModelReadiness } from './composer/models/model-readiness.ts';
import { SessionComposer } from './composer/session-composer.tsx';
import { FullContextNotice } from './full-context-notice.tsx';
import { InterruptedRunBanner } from './interrupted-run-banner.tsx';
import { useSkillPrompt } from './link-parameters.ts';
import { ChatMessageList } from './messages/list/chat-message-list.tsx';
import { PLAN_TASK_OVERLAY_ROOT_ID } from './messages/planner/subtask-planner.tsx';
import { SpokenMessages } from './spoken-messages.tsx';
import { StopTaskButton } from './stop-task-button.tsx';
import { stop } from './task-controls.ts';
import { useActiveTask } from './use-active-task.ts';
import { useInterruptedRun } from './use-interrupted-run.ts';
import { useKeptFocus } from './use-kept-focus.ts';
import { useTaskAction } from './use-task-action.ts';
import { useWritingRequests } from './use-writing-requests.ts';

/**
 * The inset before the first measurement, and the least it can be afterwards.
 */
const MIN_BOTTOM_INSET_PX = 128;
/**
 * `useBottomInset` adds this gap and `exceptBehindComposer` takes it off again, so both must go on
 * using the same value.
 */
const BOTTOM_INSET_GAP_PX = 8;
const COMPOSER_RADIUS_PX = 16;
/** What "Stop Task" covers above the composer. */
const STOP_BUTTON_PX = 36;

/** Shows either the chat's own messages, or the story told by the journals of the session's runs. */
const Messages = buildSettings.eventNativeTimelineEnabled
  ? shownWhenLoaded(() => import('../timeline/chat-timeline.tsx'))
  : ChatMessageList;

/** The chat of the active session. */
export function ChatBox() {
  const { t } = useTranslation();
  const projectId = useProjectStore((state) => state.activeProjectId);
  const hasChat = useActiveChat((chat) => chat !== null);
  const { isConfigLoaded } = useModelReadiness();
  if (!projectId || !hasChat) {
    return <p className="p-4 text-ds-ink-muted-default">{t('setting.loading')}</p>;
  }
  // The key gives each project its own instance. Without it, the remembered stopped task and the
  // state of the hooks below would carry over from one session to the next.
  return <SessionChat key={projectId} projectId={projectId} isModelKnown={isConfigLoaded} />;
}

interface SessionChatProps {
  projectId: string;
  /** Whether it is known if there is a model for the next message. */
  isModelKnown: boolean;
}

/**
 * The composer stands outside the branch on `hasMessages`, so the first message swaps only what is
 * in the scroll area. The skeleton needs both an empty chat and a history that is still loading;
 * an empty chat that isn't loading shows nothing there.
 */
function SessionChat({ projectId, isModelKnown }: SessionChatProps) {
  const { t } = useTranslation();
  const area = useRef<HTMLDivElement>(null);
  const scrollArea = useRef<HTMLDivElement>(null);
  const bottomLayer = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLDivElement>(null);
  // The selector ignores the chat it is given and looks through all tasks of the project's chat,
  // so messages of an earlier task count as well.
  const hasMessages = useActiveChat(() => hasAnyMessages(projectId));
  const isLoading = useProjectStore((state) => state.historyLoadingProjectIds[projectId]);
  const hasTask = useActiveTask((task) => task !== undefined);
  // While this holds, the message list is told of 36 px more at the bottom, such as 164 instead of
  // 128, because the stop button floats directly above the inset.
  const canStop = useActiveTask(canStopTask);
  // Not that of the composer: a task can also be stopped while "Pause" awaits its answer.
  const stopping = useTaskAction();
  // Kept as an id rather than a flag, so that the mark of being stopped doesn't pass to a task
  // with another id.
  const [stoppedTaskId, setStoppedTaskId] = useState<string>();
  const { run, action, resume, cancel } = useInterruptedRun(projectId);
  const bottomInset = useBottomInset(bottomLayer);
  useKeptFocus(area, field);

  useWritingRequests(projectId, field);
  useSkillPrompt((text) => changeDraft(projectId, { text }));

  return (
    <div ref={area} className="relative flex min-h-0 flex-1 flex-col">
      <SpokenMessages projectId={projectId} />
      <div
        ref={scrollArea}
        data-chat-scroll-area
        onScroll={markScrolling}
        className={joinClassNames(
          QUIET_SCROLLBAR_CLASS,
          // Room for a scrollbar on both sides keeps the text in place when one appears.
          'min-h-0 flex-1 overflow-y-auto px-0.5 [scrollbar-gutter:stable_both-edges]',
        )}
        style={{
          // What is focused or shown must not end up behind the composer.
          scrollPaddingBottom: bottomInset,
          clipPath: hasMessages ? exceptBehindComposer(bottomInset) : undefined,
        }}
      >
        {hasMessages ? (
          <Messages
            projectId={projectId}
            scrollContainerRef={scrollArea}
            scrollBottomInsetPx={bottomInset + (canStop ? STOP_BUTTON_PX : 0)}
          />
        ) : (
          isLoading && (
            // Most conversations are there before anyone would see this.
            <div className="mx-auto max-w-[600px] transition-opacity delay-300 starting:opacity-0">
              <TimelineLoadingSkeleton label={t('chat.timeline-history-loading')} />
            </div>
          )
        )}
      </div>
      {hasMessages && canStop && (
        <div
          className="pointer-events-none absolute inset-x-0 flex justify-center"
          style={{ bottom: bottomInset }}
        >
          <StopTaskButton
            loading={stopping.isRunning}
            isStopping={stopping.task?.taskId === stoppedTaskId}
            onSkip={() => {
              // Recorded before the action starts, so the button can tell a stop from other work
              // on the task as soon as it is busy.
              setStoppedTaskId(stopping.task?.taskId);
              stopping.run(stop);
            }}
          />
        </div>
      )}
      {hasMessages && hasTask && (
        <div
          id={PLAN_TASK_OVERLAY_ROOT_ID}
          className="pointer-events-none absolute inset-x-2 top-2 z-10"
          style={{ bottom: bottomInset }}
        />
      )}
      {/* Never remounted, so that the caret survives the first message. */}
      <div
        ref={bottomLayer}
        className="pointer-events-none absolute inset-x-0 bottom-0 z-20 px-2 pb-2"
      >
        <div className="pointer-events-auto mx-auto w-full max-w-[600px]">
          {run && (
            <InterruptedRunBanner
              action={action}
              onResume={() => void resume()}
              onCancel={() => void cancel()}
              compact={hasMessages}
              attemptNumber={hasMessages ? run.latestAttempt?.attemptNumber : undefined}
            />
          )}
          <FullContextNotice />
          <SessionComposer
            projectId={projectId}
            hasMessages={hasMessages}
            isInterrupted={run !== null}
            isModelKnown={isModelKnown}
            fieldRef={field}
          />
        </div>
      </div>
    </div>
  );
}

/**
 * No text shows through below the composer, beside its round corners, and between it and what stands
 * above it. The scrollbars at both sides stay.
 */
function exceptBehindComposer(bottomInset: number): string {
  // The gap is taken off to get the height of the layer, then the radius, so that the cut starts
  // where the round corners end. A layer of 192 px gives an inset of 200, and the cut starts 200 -
  // 8 - 16 = 176 px above the bottom.
  const top = `calc(100% - ${bottomInset - BOTTOM_INSET_GAP_PX - COMPOSER_RADIUS_PX}px)`;
  // The outline runs down the right edge, 8 px inwards, up to the cut, across, and down again 8 px
  // from the left edge. What remains is everything above the cut and a strip of 8 px on both
  // sides, where the scrollbar and its mirrored gutter are.
  return `polygon(0 0, 100% 0, 100% 100%, calc(100% - 8px) 100%, calc(100% - 8px) ${top}, 8px ${top}, 8px 100%, 0 100%)`;
}

function hasAnyMessages(projectId: string): boolean {
  // A project without a chat store counts as having no messages. A task's `hasMessages` flag is
  // enough by itself, even while its list of messages is still empty.
  const { tasks = {} } = getProjectStore().getActiveChatStore(projectId)?.getState() ?? {};
  return Object.values(tasks).some((task) => task.hasMessages || task.messages.length > 0);
}

/** The height of the chat that the composer covers. */
function useBottomInset(layer: RefObject<HTMLElement | null>): number {
  const [inset, setInset] = useState(MIN_BOTTOM_INSET_PX);
  // A layout effect measures before the browser paints, so the first frame doesn't show the
  // messages with a wrong inset and then jump.
  useLayoutEffect(() => {
    const element = layer.current;
    if (!element) return;
    // `offsetHeight` includes the layer's bottom padding. A layer of 100 px would give 108 and is
    // raised to 128; one of 180 px gives 188.
    const measure = () =>
      setInset(
        Math.max(MIN_BOTTOM_INSET_PX, Math.round(element.offsetHeight) + BOTTOM_INSET_GAP_PX),
      );
    measure();
    // The layer also changes height without a render of this component, for example when something
    // inside it grows, so measuring once isn't enough.
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [layer]);
  return inset;
}
