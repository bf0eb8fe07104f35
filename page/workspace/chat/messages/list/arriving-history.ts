import { createContext, type RefObject, useEffect, useRef } from 'react';

/** How many of the latest tasks are rendered in full at once, since a session opens at its end. */
const SHOWN_AT_ONCE = 3;

/**
 * While many tasks arrive at once, as when a session opens, holds the ones that will be visible
 * first. Null while the chat grows turn by turn.
 */
export const ArrivingHistory = createContext<RefObject<ReadonlySet<string> | null>>({
  current: null,
});

export function useArrivingHistory(taskIds: string[]): RefObject<ReadonlySet<string> | null> {
  const known = useRef<ReadonlySet<string>>(new Set());
  const history = useRef<ReadonlySet<string> | null>(null);
  const newCount = taskIds.filter((id) => !known.current.has(id)).length;
  // Set during rendering, because turns read it when they mount.
  history.current =
    known.current.size === 0 || newCount > 1 ? new Set(taskIds.slice(-SHOWN_AT_ONCE)) : null;
  useEffect(() => {
    known.current = new Set(taskIds);
    history.current = null;
  });
  return history;
}
