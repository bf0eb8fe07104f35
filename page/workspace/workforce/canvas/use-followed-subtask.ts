import { useEffect, useRef, useState } from 'react';
import type { Subtask } from '#page/run-engine/chat/index.ts';

/** The subtask that is looked at: the one that has just begun, until the user selects another or closes it. */
export function useFollowedSubtask(subtasks: Subtask[]) {
  const [isExpanded, setIsExpanded] = useState(false);
  const [selectedId, select] = useState<string | null>(null);
  const followedId = useRef<string | null>(null);
  useEffect(() => {
    const atWork = subtasks.filter(({ status }) => status === 'running');
    if (atWork.length === 0) followedId.current = null;
    const begun = atWork.find(({ toolkits }) => toolkits?.length);
    if (!begun || begun.id === followedId.current) return;
    followedId.current = begun.id;
    select(begun.id);
    setIsExpanded(true);
  }, [subtasks]);
  const selected = subtasks.find(({ id }) => id === selectedId);
  return { selected, select, isExpanded, setIsExpanded };
}
