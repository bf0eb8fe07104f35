import { useRef, useState } from 'react';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useShownTask } from './use-shown-task.ts';

/** The shown task, and a function that runs one action on it at a time. */
export function useTaskAction() {
  const task = useShownTask();
  const [isRunning, setIsRunning] = useState(false);
  // A second click may come before the button is disabled.
  const isBusy = useRef(false);

  async function run(act: (shown: ShownTask) => Promise<unknown>): Promise<void> {
    if (!task || isBusy.current) return;
    isBusy.current = true;
    setIsRunning(true);
    try {
      await act(task);
    } finally {
      isBusy.current = false;
      setIsRunning(false);
    }
  }
  return { task, isRunning, run: (act: Parameters<typeof run>[0]) => void run(act) };
}
