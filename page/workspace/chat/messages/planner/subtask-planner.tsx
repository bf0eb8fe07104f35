/*
 * Shows one task's plan either as a card in the conversation or as an editor in an overlay, which
 * is rendered through a portal into another element of the chat. The needed fields are selected
 * from the chat store, and the streamed text passes through the typewriter before either view gets
 * it. A plan that waits for confirmation opens the editor by itself. Minimizing it remembers the
 * plan's message, so that the same plan doesn't open itself again but a later one does.
 */
import { AnimatePresence, MotionConfig, motion } from 'motion/react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { type ChatStore, findPlan } from '#page/run-engine/chat/index.ts';
import { PlanEditorOverlay } from './plan-editor-overlay.tsx';
import { planEdits } from './plan-edits.ts';
import { isWritingPlan } from './plan-state.ts';
import { useWordTypewriter } from './plan-typewriter.ts';
import { SubtaskPlanningCard } from './subtask-planning-card.tsx';

/** The element of the chat in which the plan editor is rendered. */
export const PLAN_TASK_OVERLAY_ROOT_ID = 'plan-task-overlay-root';

const CARD_MOTION = {
  initial: { opacity: 0, filter: 'blur(8px)', y: 6 },
  animate: { opacity: 1, filter: 'blur(0px)', y: 0 },
  exit: { opacity: 0, filter: 'blur(10px)', y: 4 },
  transition: { duration: 0.22, ease: [0.4, 0, 0.2, 1] as const },
};
/**
 * Start and end of the editor's motion. With the `origin-bottom` class it grows from its lower
 * edge and shrinks back to it.
 */
const AWAY = { opacity: 0, filter: 'blur(12px)', y: 8, scale: 0.8 };
const OVERLAY_MOTION = {
  initial: AWAY,
  animate: { opacity: 1, filter: 'blur(0px)', y: 0, scale: 1 },
  exit: AWAY,
  transition: { duration: 0.32, ease: [0.16, 1, 0.3, 1] as const },
};

interface Props {
  chatStore: ChatStore;
  taskId: string;
  userPrompt?: string;
}

/** Shows a plan from when it starts being written until the user has confirmed it. */
export function SubtaskPlanner({ chatStore, taskId, userPrompt }: Props) {
  const plan = useStore(
    chatStore,
    useShallow(({ tasks }) => {
      const task = tasks[taskId];
      if (!task) return null;
      const { taskInfo, summaryTask, status, streamingDecomposeText } = task;
      const message = findPlan(task);
      // This object is new on each call. The shallow comparison looks at its fields instead, so
      // changes to other tasks or to unused fields, such as the token count, don't render the
      // planner.
      return {
        taskInfo,
        summaryTask,
        streamingDecomposeText,
        isSplitting: isWritingPlan(task),
        isClosed: status === 'running' || status === 'finished' || message?.isConfirm === true,
        pendingId: message && !message.isConfirm ? message.id : undefined,
      };
    }),
  );
  const edits = useMemo(() => planEdits(chatStore, taskId), [chatStore, taskId]);
  const text = useWordTypewriter(plan?.streamingDecomposeText ?? '');
  const root = useOverlayRoot();
  const [isExpanded, setIsExpanded] = useState(false);
  // Message id of the plan the user last minimized. It is a ref because only the effect below
  // reads it and a change needs no render.
  const minimizedId = useRef<string>(undefined);
  // Whether the focus was in the editor when it was minimized, in which case the card's expand
  // button takes it over.
  const wasUsed = useRef(false);

  const { pendingId, isClosed = true } = plan ?? {};
  useEffect(() => {
    // Runs when a plan arrives, is confirmed or is closed, but not when its text changes, so an
    // editor that the user opened by hand stays open while they write. After minimizing plan "a",
    // a new pending plan "b" differs from the remembered id and opens.
    setIsExpanded(!isClosed && pendingId !== undefined && pendingId !== minimizedId.current);
  }, [isClosed, pendingId]);
  // Has to come after all the hooks, since React needs them to run in the same order on each
  // render.
  if (!plan) return null;

  const { taskInfo, summaryTask, isSplitting } = plan;
  const shown = { chatStore, taskId, taskInfo, isSplitting, streamingDecomposeText: text };
  // Without an element to render into, the card stays visible even if the plan should be expanded.
  const isOpen = isExpanded && root !== null;
  const overlay = (
    <AnimatePresence>
      {isOpen && (
        <motion.div
          key="editor"
          {...OVERLAY_MOTION}
          className="pointer-events-auto absolute inset-0 mx-auto max-w-[600px] origin-bottom"
        >
          <PlanEditorOverlay
            {...shown}
            userPrompt={userPrompt}
            onMinimize={() => {
              minimizedId.current = pendingId;
              // Must be read before the editor is taken away, because afterwards the focus is no
              // longer inside it.
              wasUsed.current = root.contains(document.activeElement);
              setIsExpanded(false);
            }}
            edits={edits}
          />
        </motion.div>
      )}
    </AnimatePresence>
  );
  return (
    <MotionConfig reducedMotion="user">
      <AnimatePresence initial={false}>
        {!isOpen && (
          <motion.div key="card" {...CARD_MOTION}>
            <SubtaskPlanningCard
              {...shown}
              summaryTask={summaryTask}
              canExpand={root !== null && !isClosed}
              hasFocus={wasUsed.current}
              onExpand={() => setIsExpanded(true)}
            />
          </motion.div>
        )}
      </AnimatePresence>
      {root && createPortal(overlay, root)}
    </MotionConfig>
  );
}

/** The chat may create the element in the same render as the planner. */
function useOverlayRoot(): HTMLElement | null {
  const [root, setRoot] = useState<HTMLElement | null>(null);
  // Looks at once and again in the next frame, in case the element is added in between. It doesn't
  // look any further, so if the element is still missing then, the plan remains a card that can't
  // be expanded. Finding the same element twice causes no change.
  useEffect(() => {
    const find = () => setRoot(document.getElementById(PLAN_TASK_OVERLAY_ROOT_ID));
    find();
    const frame = requestAnimationFrame(find);
    return () => cancelAnimationFrame(frame);
  }, []);
  return root;
}
