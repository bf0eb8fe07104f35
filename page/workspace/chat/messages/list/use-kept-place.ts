import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { unloadTasksAbove } from '#page/run-engine/projects/index.ts';
import { animateScrollToTurn, findMarked, offsetOf } from './animate-scroll.ts';
import { isSelectingIn, noteOwnScrolling } from './signs-of-reading.ts';
import type { Section } from './use-sections.ts';

/** By then the chat has scrolled to a new task. */
const SETTLED_MS = 2000;

interface Kept {
  container: RefObject<HTMLElement | null>;
  column: RefObject<HTMLElement | null>;
  projectId: string | null;
  sections: Section[];
}

/**
 * Keeps what the user sees in its place while tasks above it come and go. The browser does so too, but not at the
 * top of the chat, and not where room was made below its end.
 */
export function useKeptPlace({ container, column, projectId, sections }: Kept): void {
  const firstId = sections[0]?.taskId;
  const lastId = sections.at(-1)?.taskId;
  const first = useRef(firstId);
  /** Where the last section was before tasks above it were unloaded. */
  const lastPlace = useRef<{ offset: number; inView: number }>(undefined);

  useLayoutEffect(() => {
    const area = container.current;
    const earlier = findMarked(column.current, 'data-task-id', first.current);
    const now = findMarked(column.current, 'data-task-id', firstId);
    const last = findMarked(column.current, 'data-task-id', lastId);
    const before = lastPlace.current;
    first.current = firstId;
    lastPlace.current = undefined;
    if (!area || !column.current || !now) return;
    if (before !== undefined && last) {
      const offset = offsetOf(area, last);
      const room = Number.parseFloat(column.current.style.minHeight);
      if (room) column.current.style.minHeight = `${room - before.offset + offset}px`;
      area.scrollTop = offset - before.inView;
    } else if (earlier && earlier !== now && area.scrollTop === 0) {
      const offset = offsetOf(area, now);
      area.scrollTop = offsetOf(area, earlier) - offset;
      // The tasks above it only now get their real height.
      animateScrollToTurn(area, earlier, { offset, duration: 0 });
    } else return;
    noteOwnScrolling(area);
  }, [container, column, firstId, lastId]);

  useEffect(() => {
    // At the end of the chat, selected text would slide down as soon as the agents' work below it gets shorter.
    const keepHeight = () => {
      if (!column.current || !container.current || !isSelectingIn(container.current)) return;
      column.current.style.minHeight = `${column.current.offsetHeight}px`;
    };
    document.addEventListener('selectionchange', keepHeight);
    return () => document.removeEventListener('selectionchange', keepHeight);
  }, [container, column]);

  useEffect(() => {
    if (!projectId) return;
    const timer = setTimeout(() => {
      const last = findMarked(column.current, 'data-task-id', lastId);
      if (!container.current || !last || !isAtEnd(container.current, last)) return;
      const offset = offsetOf(container.current, last);
      const inView = offset - container.current.scrollTop;
      if (unloadTasksAbove(projectId)) lastPlace.current = { offset, inView };
    }, SETTLED_MS);
    return () => clearTimeout(timer);
  }, [container, column, projectId, lastId]);
}

/** Whether the newest task is in view, and nothing above it is selected. */
function isAtEnd(area: HTMLElement, last: Element): boolean {
  if (isSelectingIn(area)) return false;
  return last.getBoundingClientRect().top < area.getBoundingClientRect().bottom;
}
