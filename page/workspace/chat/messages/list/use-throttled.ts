import { useMemo, useSyncExternalStore } from 'react';
import type { ChatStore, ChatTask, ListedTask } from '#page/run-engine/chat/index.ts';

const REDRAW_MS = 100;

interface Followed {
  subscribe(listener: () => void): () => void;
}

/**
 * A task changes with every step of its agents, so it is re-rendered at most ten times a second.
 */
export function useThrottledTask(chatStore: ChatStore, taskId: string): ChatTask | undefined {
  const followed = useMemo(
    () => follow([chatStore], () => chatStore.getState().tasks[taskId]),
    [chatStore, taskId],
  );
  return useSyncExternalStore(followed.subscribe, followed.get);
}

const NO_TASKS: Record<string, ChatTask> = {};

/** The same for all tasks of a chat. */
export function useThrottledTasks(chat: ChatStore | null): Record<string, ChatTask> {
  const followed = useMemo(
    () => follow(chat ? [chat] : [], () => chat?.getState().tasks ?? NO_TASKS),
    [chat],
  );
  return useSyncExternalStore(followed.subscribe, followed.get);
}

const NONE: readonly ListedTask[] = [];

/** The tasks that leave this list are in `useThrottledTasks` at the same moment. */
export function useThrottledOlderTasks(chat: ChatStore | null): readonly ListedTask[] {
  const followed = useMemo(
    () => follow(chat ? [chat] : [], () => chat?.getState().olderTasks ?? NONE),
    [chat],
  );
  return useSyncExternalStore(followed.subscribe, followed.get);
}

/** Follows stores whose changes are rendered together with those of tasks. */
export function follow<Value>(stores: readonly Followed[], read: () => Value) {
  let shown = read();
  return {
    get: () => shown,
    subscribe(notify: () => void): () => void {
      const draw = () => {
        shown = read();
        notify();
      };
      const schedule = () => {
        if (read() !== shown) drawSoon(draw);
      };
      schedule();
      const stops = stores.map((store) => store.subscribe(schedule));
      return () => {
        waiting.delete(draw);
        for (const stop of stops) stop();
      };
    },
  };
}

const waiting = new Set<() => void>();
let isScheduled = false;
let drawnAt = Number.NEGATIVE_INFINITY;

/**
 * Renders all changes together. The first change after a pause is rendered at once, since it may be
 * the user's own message.
 */
function drawSoon(draw: () => void): void {
  waiting.add(draw);
  if (isScheduled) return;
  isScheduled = true;
  setTimeout(drawWaiting, Math.max(0, drawnAt + REDRAW_MS - performance.now()));
}

function drawWaiting(): void {
  isScheduled = false;
  drawnAt = performance.now();
  const draws = [...waiting];
  waiting.clear();
  for (const draw of draws) draw();
}
