import { createContext, type RefObject, useEffect, useRef } from 'react';

/** So many of its last tasks are drawn in full at once: a session opens at its end. */
const SHOWN_AT_ONCE = 3;

/**
 * While many tasks come at once, as when a session opens: those of them that will be seen first. Null
 * while the chat goes on turn by turn.
 */
export const ArrivingHistory = createContext<RefObject<ReadonlySet<string> | null>>({
  current: null,
});

export function useArrivingHistory(taskIds: string[]): RefObject<ReadonlySet<string> | null> {
  const known = useRef<ReadonlySet<string>>(new Set());
  const history = useRef<ReadonlySet<string> | null>(null);
  const newCount = taskIds.filter((id) => !known.current.has(id)).length;
  // Turns read it as they are made, in this same drawing.
  history.current =
    known.current.size === 0 || newCount > 1 ? new Set(taskIds.slice(-SHOWN_AT_ONCE)) : null;
  useEffect(() => {
    known.current = new Set(taskIds);
    history.current = null;
  });
  return history;
}
