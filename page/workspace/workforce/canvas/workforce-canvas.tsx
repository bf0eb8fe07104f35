import { animate } from 'motion';
import { type RefObject, useCallback, useEffect, useMemo, useRef } from 'react';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import { readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { listWorkforce } from '../../agents/workforce.ts';
import { useActiveTask } from '../../chat/use-active-task.ts';
import { WorkerCard } from './worker-card.tsx';

const PAN_STEP = 200;
const PAN_SECONDS = 0.5;
const FOCUS_DELAY_MS = 100;
const FOCUS_SECONDS = 0.25;

export interface PanActions {
  moveLeft(): void;
  moveRight(): void;
}

interface Props {
  taskAssigning: TaskAgent[];
  /** Called with null when the canvas goes. */
  onPanActions(actions: PanActions | null): void;
}

/** The whole team side by side, each with its subtasks. */
export function WorkforceCanvas({ taskAssigning, onPanActions }: Props) {
  const workers = useWorkerList();
  const agents = useMemo(() => listWorkforce(taskAssigning, workers), [taskAssigning, workers]);
  const activeAgentId = useActiveTask((task) => task?.activeAgent);
  const activePlace = agents.findIndex(({ agent_id }) => agent_id === activeAgentId);
  const canvas = useRef<HTMLUListElement>(null);
  const pan = usePanning(canvas, onPanActions);
  const panTo = (card: Element) => pan(() => placeOf(card), FOCUS_SECONDS);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves for the agent, not whenever others come.
  useEffect(() => {
    const card = canvas.current?.children[activePlace];
    if (!card) return;
    const timer = setTimeout(panTo, FOCUS_DELAY_MS, card);
    return () => clearTimeout(timer);
  }, [activeAgentId, activePlace < 0]);

  return (
    <ul
      ref={canvas}
      className="-mx-2 flex min-h-0 flex-1 select-none items-start gap-5 overflow-hidden px-2 [container-type:size]"
    >
      {agents.map((agent) => (
        <li
          key={agent.agent_id}
          onFocus={({ currentTarget, target }) => {
            // Its menu and its editor lie above the canvas.
            if (!currentTarget.contains(target)) return;
            // The browser would show no more than the button.
            if (target.matches(':focus-visible')) panTo(currentTarget);
          }}
          // Moved without being painted anew.
          className="mt-4 shrink-0 will-change-transform"
        >
          <WorkerCard agent={agent} />
        </li>
      ))}
    </ul>
  );
}

/** Returns how far the canvas has to be scrolled for reading to begin with this card. */
function placeOf(card: Element): number {
  const edge = readingShift(1) > 0 ? 'left' : 'right';
  const canvas = card.parentElement;
  if (!canvas) return 0;
  const distance = card.getBoundingClientRect()[edge] - canvas.getBoundingClientRect()[edge];
  return canvas.scrollLeft + distance;
}

/** Moves the canvas sideways: by the wheel, by the dock's buttons, and by the returned function. */
function usePanning(canvas: RefObject<HTMLElement | null>, onPanActions: Props['onPanActions']) {
  const isMotionReduced = useReducedMotionPreference();
  const stop = useRef(() => {});
  const pan = useCallback(
    (findPlace: () => number, duration: number) => {
      const element = canvas.current;
      if (!element) return;
      stop.current();
      const start = element.scrollLeft;
      let isOver = false;
      const panning = animate(0, 1, {
        duration: isMotionReduced ? 0 : duration,
        onUpdate(progress) {
          // Stopping draws the last frame once more.
          if (isOver) return;
          // Cards that are being expanded push the others aside meanwhile.
          element.scrollLeft = start + progress * (findPlace() - start);
        },
      });
      stop.current = () => {
        isOver = true;
        panning.stop();
      };
    },
    [canvas, isMotionReduced],
  );

  useEffect(() => {
    const element = canvas.current;
    const onWheel = (event: WheelEvent) => {
      // Elements that scroll themselves keep the wheel, even at their end.
      if (event.target instanceof Element && event.target.closest('.nowheel')) return;
      event.preventDefault();
      if (event.ctrlKey) return;
      stop.current();
      element?.scrollBy({ left: event.deltaX || readingShift(event.deltaY) });
    };
    element?.addEventListener('wheel', onWheel, { passive: false });
    return () => element?.removeEventListener('wheel', onWheel);
  }, [canvas]);

  useEffect(() => {
    let movesUntil = 0;
    const step = (distance: number) => {
      if (performance.now() < movesUntil) return;
      movesUntil = performance.now() + PAN_SECONDS * 1000;
      const place = (canvas.current?.scrollLeft ?? 0) + distance;
      pan(() => place, PAN_SECONDS);
    };
    onPanActions({ moveLeft: () => step(-PAN_STEP), moveRight: () => step(PAN_STEP) });
    return () => onPanActions(null);
  }, [canvas, pan, onPanActions]);
  return pan;
}
