import { useCallback, useEffect, useRef, useState } from 'react';
import type { AgentWebview } from '#page/run-engine/chat/index.ts';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { setTakenView } from '../../browser-views/open-views.ts';
import { pauseOrResume } from '../../chat/task-controls.ts';

interface Taken {
  view: AgentWebview;
  /**
   * Lets the agents go on. If the user had already paused them before taking over, they only do so
   * when `wanted` is true.
   */
  release(wanted: boolean): Promise<void>;
}

/**
 * Lets the user control one of the agents' browsers while the agents wait. They continue when it is given
 * back, at the latest when `isOpen` becomes false or the component unmounts.
 */
export function useTakenBrowser(task: ShownTask, isOpen: boolean) {
  const [taken, setTaken] = useState<Taken | null>(null);
  const latest = useRef<Taken>(null);

  const leave = useCallback((wanted = false) => {
    const { current } = latest;
    if (!current) return;
    latest.current = null;
    setTaken(null);
    setTakenView(null);
    void current.release(wanted);
  }, []);

  function take(view: AgentWebview): void {
    if (latest.current) return;
    const { status } = task.chat.getState().tasks[task.taskId] ?? {};
    const isRunning = status === 'running';
    const pausing = isRunning ? pauseOrResume(task, 'pause') : Promise.resolve(true);
    const next: Taken = {
      view,
      async release(wanted) {
        // Must run in this order, however long the first one takes.
        const isPaused = (await pausing) && (isRunning || wanted);
        const now = task.chat.getState().tasks[task.taskId];
        if (isPaused && now?.status === 'pause') await pauseOrResume(task, 'resume');
      },
    };
    latest.current = next;
    setTaken(next);
    setTakenView(view.id);
    void pausing.then((isPaused) => {
      if (!isPaused && latest.current === next) leave();
    });
  }

  useEffect(() => (isOpen ? () => leave() : undefined), [isOpen, leave]);
  return { taken: taken?.view ?? null, take, giveBack: () => leave(true) };
}
