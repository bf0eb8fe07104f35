import { useMemo, useSyncExternalStore } from 'react';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type { ChatTask } from '#page/run-engine/chat/task-types.ts';

const REDRAW_MS = 100;

/** A task changes with every step of its agents: it is drawn ten times a second at most. */
export function useThrottledTask(chatStore: ChatStore, taskId: string): ChatTask | undefined {
  const followed = useMemo(
    () => follow([chatStore], () => chatStore.getState().tasks[taskId]),
    [chatStore, taskId],
  );
  return useSyncExternalStore(followed.subscribe, followed.get);
}

/** The tasks of each chat, likewise. */
export function useThrottledTasks(chats: ChatStore[]): Record<string, ChatTask>[] {
  const followed = useMemo(() => {
    let last: Record<string, ChatTask>[] = [];
    return follow(chats, () => {
      const tasks = chats.map((chat) => chat.getState().tasks);
      if (tasks.length !== last.length || tasks.some((one, at) => one !== last[at])) last = tasks;
      return last;
    });
  }, [chats]);
  return useSyncExternalStore(followed.subscribe, followed.get);
}

function follow<Value>(stores: ChatStore[], read: () => Value) {
  let shown = read();
  return {
    get: () => shown,
    subscribe(notify: () => void): () => void {
      let timer: ReturnType<typeof setTimeout> | undefined;
      let drawnAt = Number.NEGATIVE_INFINITY;
      const draw = () => {
        timer = undefined;
        drawnAt = performance.now();
        shown = read();
        notify();
      };
      // After a rest the first change shows at once: it may be the user's own message.
      const schedule = () => {
        if (timer === undefined && read() !== shown) {
          timer = setTimeout(draw, Math.max(0, drawnAt + REDRAW_MS - performance.now()));
        }
      };
      schedule();
      const stops = stores.map((store) => store.subscribe(schedule));
      return () => {
        clearTimeout(timer);
        for (const stop of stops) stop();
      };
    },
  };
}
