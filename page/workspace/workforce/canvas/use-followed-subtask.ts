import { useEffect, useRef, useState } from 'react';
import type { Subtask } from '#page/run-engine/chat/index.ts';

/** The subtask that is looked at: the one that has just begun, until the user selects another. */
export function useFollowedSubtask(subtasks: Subtask[], onBegin: () => void) {
  const [selectedId, select] = useState<string | null>(null);
  const followedId = useRef<string | null>(null);
  useEffect(() => {
    const atWork = subtasks.filter(({ status }) => status === 'running');
    if (atWork.length === 0) followedId.current = null;
    const begun = atWork.find(({ toolkits }) => toolkits?.length);
    if (!begun || begun.id === followedId.current) return;
    followedId.current = begun.id;
    select(begun.id);
    onBegin();
  }, [subtasks, onBegin]);
  return { selected: subtasks.find(({ id }) => id === selectedId), select };
}
