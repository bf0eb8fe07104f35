import { useCallback, useMemo, useRef } from 'react';
import type { ListedTask } from '#page/run-engine/chat/index.ts';
import { getProjectStore, useProjectStore } from '#page/run-engine/projects/index.ts';
import type { Section } from './use-sections.ts';
import { useThrottledOlderTasks } from './use-throttled.ts';

/** How many tasks load at once when the user comes near. */
const STEP = 20;

/** Which tasks of the session aren't loaded yet, and between which sections they belong. */
export function useOlderTasks(projectId: string | null, sections: Section[]) {
  const chat = useProjectStore(({ projects }) => projects[projectId ?? '']?.chat ?? null);
  const olderTasks = useThrottledOlderTasks(chat);
  const times = sections.map(({ task }) => task.createdAt).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a task changes often, but not its time.
  const gaps = useMemo(() => findGaps(olderTasks, sections), [olderTasks, times]);
  const isLoading = useRef(false);
  const loadGap = useCallback(
    async (tasks: ListedTask[], isBelow: boolean) => {
      if (!projectId || isLoading.current) return;
      isLoading.current = true;
      // Those that are next to what the user sees.
      const next = isBelow ? tasks.slice(0, STEP) : tasks.slice(-STEP);
      const taskIds = next.map(({ record }) => record.taskId);
      await getProjectStore().loadOlderTasks(projectId, taskIds);
      isLoading.current = false;
    },
    [projectId],
  );
  return { olderTasks, gaps, loadGap };
}

/** Returns, for each section, the tasks that are missing right before it. */
function findGaps(
  olderTasks: readonly ListedTask[],
  sections: Pick<Section, 'task' | 'taskId'>[],
): (ListedTask[] | undefined)[] {
  // While a step loads, its tasks arrive one by one.
  const arrived = new Set(sections.map(({ taskId }) => taskId));
  const missing = olderTasks.filter(({ record }) => !arrived.has(record.taskId));
  let from = 0;
  return sections.map(({ task }) => {
    let to = from;
    while ((missing[to]?.record.createdAt ?? Number.POSITIVE_INFINITY) < task.createdAt) to++;
    const gap = missing.slice(from, to);
    from = to;
    return gap.length > 0 ? gap : undefined;
  });
}
