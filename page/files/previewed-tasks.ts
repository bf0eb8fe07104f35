import { useRef, useSyncExternalStore } from 'react';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';

export type Tasks = Record<string, ChatTask>;

const NO_TASKS: Tasks = {};
const subscribeToNothing = () => () => {};

/**
 * Reads from the tasks of the session whose preview is shown. As long as `isSame` finds no difference, the
 * result stays the same object.
 */
export function usePreviewedTasks<Value>(
  read: (tasks: Tasks) => Value,
  isSame: (before: Value, now: Value) => boolean = Object.is,
): Value {
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const chat = useProjectStore((state) => state.projects[projectId ?? '']?.chat);
  const last = useRef<{ value: Value }>(null);
  return useSyncExternalStore(chat?.subscribe ?? subscribeToNothing, () => {
    const value = read(chat?.getState().tasks ?? NO_TASKS);
    if (!last.current || !isSame(last.current.value, value)) last.current = { value };
    return last.current.value;
  });
}
