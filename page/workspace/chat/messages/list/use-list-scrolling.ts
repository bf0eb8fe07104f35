import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import type { ListedTask } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { isSentTask } from '../../sent-task.ts';
import { writeTaskCardExpanded } from '../task-list/card-expanded.ts';
import { aimAt, findMarked, placeOf } from './scroll-aim.ts';
import { isSelectingIn } from './signs-of-reading.ts';

/** The space left above the newest query. */
const TURN_OFFSET = 44;
/** A query isn't history yet. The first one of a session may take a while to be shown. */
const JUST_ASKED_MS = 10_000;

interface Scrolled {
  container: RefObject<HTMLElement | null>;
  column: RefObject<HTMLElement | null>;
  projectId: string | null;
  queryCount: number;
  lastQueryId: string | undefined;
  /** The task of the last query. */
  lastTaskId: string | undefined;
  /** The height that the composer covers. */
  inset: number;
  /** Epoch milliseconds. */
  lastAskedAt?: number;
  /** Whether the last task's plan was started; undefined without a plan. */
  isPlanStarted?: boolean;
  /** Tasks that a request must load first. */
  olderTasks?: readonly ListedTask[];
  /** Called before it scrolls to some part of the chat. */
  onScroll?: () => void;
}

/**
 * Scrolls the chat automatically: to the end when a session opens, to each new query, and to a task
 * requested by another screen. It never follows an answer that is still being written, nor a task that begins by
 * itself while the user reads elsewhere.
 */
export function useListScrolling(list: Scrolled): void {
  const { container, column, projectId, queryCount, lastQueryId, onScroll } = list;
  const { lastTaskId, inset, lastAskedAt = 0, isPlanStarted, olderTasks } = list;
  const isJustAsked = () => Date.now() - lastAskedAt < JUST_ASKED_MS;
  const isMotionReduced = useReducedMotionPreference();
  const opening = useRef<AbortSignal>(undefined);
  /** Whether the history may still be arriving. */
  const isOpening = () => opening.current?.aborted === false;

  function scrollTo(element: Element | null | undefined, milliseconds: number, distance = 0) {
    const area = container.current;
    if (!element || !area) return;
    onScroll?.();
    const duration = isMotionReduced ? 0 : milliseconds;
    aimAt(area, () => placeOf(area, element, distance), { duration });
  }

  // A scroll area that is new itself is only known after the first render.
  const [isRendered, setIsRendered] = useState(false);
  useLayoutEffect(() => setIsRendered(true), []);

  // A session was opened.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  useLayoutEffect(() => {
    const area = container.current;
    if (!projectId || !area || !column.current) return;
    column.current.style.removeProperty('min-height');
    // Its answer is read from the start, however fast it comes.
    if (queryCount === 1 && isJustAsked()) return;
    const isLoading = () => getProjectStore().historyLoadingProjectIds[projectId] === true;
    opening.current = aimAt(area, () => area.scrollHeight, { isLoading });
  }, [projectId, container, column, isRendered]);

  function showLastTurn(): void {
    const turn = findMarked(column.current, 'data-query-id', lastQueryId);
    if (!turn || !container.current || !column.current) return;
    if (!isSentTask(lastTaskId) && isReading(container.current, turn, inset)) return;
    const target = turn.querySelector('[data-user-query-anchor]') ?? turn;
    // Make room below for the answer.
    const top = Math.max(0, placeOf(container.current, target, TURN_OFFSET));
    column.current.style.minHeight = `${Math.ceil(top + container.current.clientHeight)}px`;
    scrollTo(target, 800, TURN_OFFSET);
  }

  // There is a new query.
  const seen = useRef({ projectId, queryCount, lastQueryId });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a query is a reason to scroll.
  useEffect(() => {
    const before = seen.current;
    seen.current = { projectId, queryCount, lastQueryId };
    const isNew = queryCount > before.queryCount && lastQueryId !== before.lastQueryId;
    if (before.projectId !== projectId || !isNew) return;
    if (isOpening() && !isJustAsked()) return;
    const frame = requestAnimationFrame(showLastTurn);
    return () => cancelAnimationFrame(frame);
  }, [projectId, queryCount, lastQueryId]);

  // A plan was started that had waited since the session was opened, so there is no room yet for the work.
  const wasPlanStarted = useRef(isPlanStarted);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the start is a reason to scroll.
  useEffect(() => {
    const before = wasPlanStarted.current;
    wasPlanStarted.current = isPlanStarted;
    if (before !== false || !isPlanStarted || column.current?.style.minHeight) return;
    if (isOpening()) return;
    const frame = requestAnimationFrame(showLastTurn);
    return () => cancelAnimationFrame(frame);
  }, [isPlanStarted]);

  /** Loads the task if it isn't. Its arrival changes `olderTasks`. */
  function isComing(taskId: string | null): boolean {
    const isOlder = olderTasks?.some(({ record }) => record.taskId === taskId);
    if (!projectId || !taskId || !isOlder) return false;
    void getProjectStore().loadOlderTasks(projectId, [taskId]);
    return true;
  }

  // Another screen requested a task.
  const turnRequest = usePageTabStore((state) => state.scrollToTurnRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the request is the reason to scroll.
  useEffect(() => {
    if (!isRendered || !turnRequest || turnRequest.projectId !== projectId) return;
    if (isComing(turnRequest.taskId)) return;
    scrollTo(findMarked(column.current, 'data-task-id', turnRequest.taskId), 500);
    getPageTabStore().setScrollToTurnRequest(null);
  }, [turnRequest, projectId, isRendered, olderTasks]);

  const cardRequestId = usePageTabStore((state) => state.taskBoxFocusRequestId);
  const cardProjectId = usePageTabStore((state) => state.taskBoxFocusProjectId);
  const cardTaskId = usePageTabStore((state) => state.taskBoxFocusTaskId);
  const seenCardRequest = useRef(cardRequestId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the request is the reason to scroll.
  useEffect(() => {
    if (cardRequestId === seenCardRequest.current) return;
    if (cardProjectId && cardProjectId !== projectId) return;
    if (isComing(cardTaskId)) return;
    seenCardRequest.current = cardRequestId;
    // Far from the visible area, the card is only rendered when the chat has scrolled to it.
    if (cardTaskId) writeTaskCardExpanded(cardTaskId, true);
    const section = cardTaskId
      ? findMarked(column.current, 'data-task-id', cardTaskId)
      : column.current;
    const cards = [...(section?.querySelectorAll('[data-task-card]') ?? [])];
    const card = cardTaskId ? cards[0] : cards.at(-1);
    if (card) scrollTo(card, 500);
  }, [cardRequestId, cardProjectId, cardTaskId, projectId, olderTasks]);
}

/** Whether the user has selected something, or has scrolled away from the end, which is where the new turn begins. */
function isReading(container: HTMLElement, newTurn: Element, inset: number): boolean {
  if (isSelectingIn(container)) return true;
  const visibleEnd = container.getBoundingClientRect().bottom - inset;
  return newTurn.getBoundingClientRect().top > visibleEnd + TURN_OFFSET;
}
