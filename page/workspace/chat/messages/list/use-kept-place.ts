import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { unloadTasksAbove } from '#page/run-engine/projects/index.ts';
import { aimAt, findMarked, isStill, placeOf, whenStill } from './scroll-aim.ts';
import { isSelectingIn } from './signs-of-reading.ts';
import type { Section } from './use-sections.ts';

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
  const taskIds = sections.map(({ taskId }) => taskId).join();
  const drawnTaskIds = useRef(taskIds);
  const seen = useRef<Seen>(undefined);
  // During rendering, everything is still where the user sees it.
  if (taskIds !== drawnTaskIds.current) seen.current = findSeen(container.current, sections);

  useLayoutEffect(() => {
    drawnTaskIds.current = taskIds;
    const area = container.current;
    if (!area || !column.current || !seen.current) return;
    const { section, place, distance } = seen.current;
    const moved = placeOf(area, section) - place;
    if (moved < 0) {
      const room = Number.parseFloat(column.current.style.minHeight);
      if (room) column.current.style.minHeight = `${room + moved}px`;
    } else if (moved === 0 || area.scrollTop > 0) return;
    if (isStill(area)) aimAt(area, () => placeOf(area, section, distance));
  }, [container, column, taskIds]);

  useEffect(() => {
    // At the end of the chat, selected text would slide down as soon as the agents' work below it gets shorter.
    const keepHeight = () => {
      if (!column.current || !container.current || !isSelectingIn(container.current)) return;
      column.current.style.minHeight = `${column.current.offsetHeight}px`;
    };
    document.addEventListener('selectionchange', keepHeight);
    return () => document.removeEventListener('selectionchange', keepHeight);
  }, [container, column]);

  const lastId = sections.at(-1)?.taskId;
  useEffect(() => {
    const area = container.current;
    if (!projectId || !area) return;
    return whenStill(area, () => {
      const last = findMarked(column.current, 'data-task-id', lastId);
      if (last && isAtEnd(area, last)) unloadTasksAbove(projectId);
    });
  }, [container, column, projectId, lastId]);
}

/** A task that the user sees. */
interface Seen {
  section: Element;
  /** The scroll position at which it is at the top. */
  place: number;
  /** How far from the top it is now. */
  distance: number;
}

/** Returns the first one in view that stays in the chat. */
function findSeen(area: HTMLElement | null, sections: Section[]): Seen | undefined {
  if (!area) return undefined;
  const { top } = area.getBoundingClientRect();
  const kept = new Set<string | undefined>(sections.map(({ taskId }) => taskId));
  const section = [...area.querySelectorAll<HTMLElement>('[data-task-id]')].find(
    (one) => kept.has(one.dataset.taskId) && one.getBoundingClientRect().bottom > top,
  );
  if (!section) return undefined;
  const place = placeOf(area, section);
  return { section, place, distance: place - area.scrollTop };
}

/** Whether the newest task is in view, and nothing above it is selected. */
function isAtEnd(area: HTMLElement, last: Element): boolean {
  if (isSelectingIn(area)) return false;
  return last.getBoundingClientRect().top < area.getBoundingClientRect().bottom;
}
