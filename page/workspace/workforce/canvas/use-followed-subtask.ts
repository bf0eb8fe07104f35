import { useCallback, useEffect, useRef, useState } from 'react';
import type { Subtask } from '#page/run-engine/chat/index.ts';

/**
 * The subtask that is looked at: the one that has just begun. What the user has chosen to read stays until they
 * close it.
 */
export function useFollowedSubtask(subtasks: Subtask[]) {
  const [isExpanded, setIsExpanded] = useState(false);
  const [selectedId, select] = useState<string | null>(null);
  const followedId = useRef<string | null>(null);
  const isChosen = useRef(false);
  useEffect(() => {
    if (!isExpanded) isChosen.current = false;
  }, [isExpanded]);
  useEffect(() => {
    const atWork = subtasks.filter(({ status }) => status === 'running');
    if (atWork.length === 0) followedId.current = null;
    const begun = atWork.find(({ toolkits }) => toolkits?.length);
    if (!begun || begun.id === followedId.current) return;
    followedId.current = begun.id;
    if (isChosen.current) return;
    select(begun.id);
    setIsExpanded(true);
  }, [subtasks]);
  const selected = subtasks.find(({ id }) => id === selectedId);
  const choose = useCallback((id: string) => {
    isChosen.current = true;
    select(id);
    setIsExpanded(true);
  }, []);
  return { selected, select, choose, isExpanded, setIsExpanded };
}
