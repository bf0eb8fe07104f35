import { useRef, useState } from 'react';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useActiveChat, useProjectStore } from '#page/run-engine/projects/project-store.ts';

/** The shown task, and a function that runs one action on it at a time. */
export function useTaskAction(projectId: string) {
  const chat = useProjectStore((state) => state.getActiveChatStore(projectId));
  const taskId = useActiveChat((state) => state?.activeTaskId);
  const task: ShownTask | null = chat && taskId ? { projectId, taskId, chat } : null;
  const [isRunning, setIsRunning] = useState(false);
  // A second click may come before the button is disabled.
  const isBusy = useRef(false);

  async function run(act: (shown: ShownTask) => Promise<unknown>): Promise<void> {
    if (!task || isBusy.current) return;
    isBusy.current = true;
    setIsRunning(true);
    await act(task);
    isBusy.current = false;
    setIsRunning(false);
  }
  return { task, isRunning, run: (act: Parameters<typeof run>[0]) => void run(act) };
}
