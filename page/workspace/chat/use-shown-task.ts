/*
 * Combines the active project, its chat store and a task id into the target for actions on the
 * visible task. A held task takes precedence over the active one.
 */
import { useContext, useMemo } from 'react';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useActiveChat, useProjectStore } from '#page/run-engine/projects/index.ts';
import { HeldTaskId } from './use-active-task.ts';

/** The task that the screen shows, for what the user does to it. */
export function useShownTask(): ShownTask | null {
  const projectId = useProjectStore((state) => state.activeProjectId);
  const chat = useProjectStore((state) => state.getActiveChatStore());
  const heldId = useContext(HeldTaskId);
  const activeId = useActiveChat((state) => state?.activeTaskId);
  const taskId = heldId ?? activeId;
  // Null until all three are known. Otherwise the object stays the same between renders.
  return useMemo(
    () => (projectId && chat && taskId ? { projectId, taskId, chat } : null),
    [projectId, chat, taskId],
  );
}
