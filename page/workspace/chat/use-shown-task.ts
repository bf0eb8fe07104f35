import { useMemo } from 'react';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useActiveChat, useProjectStore } from '#page/run-engine/projects/index.ts';

/** The task that the session shows, for what the user does to it. */
export function useShownTask(): ShownTask | null {
  const projectId = useProjectStore((state) => state.activeProjectId);
  const chat = useProjectStore((state) => state.getActiveChatStore());
  const taskId = useActiveChat((state) => state?.activeTaskId);
  return useMemo(
    () => (projectId && chat && taskId ? { projectId, taskId, chat } : null),
    [projectId, chat, taskId],
  );
}
