/*
 * Lets components follow media queries, with one browser listener per query however many
 * components use it. The first subscriber creates the shared entry, and the last to leave removes
 * it.
 */
import { useCallback, useSyncExternalStore } from 'react';

interface WatchedQuery {
  matches: boolean;
  listeners: Set<() => void>;
  stop(): void;
}

/** Shared, because hundreds of components may use the same query. */
const followed = new Map<string, WatchedQuery>();

/** Whether the query matches, kept up to date; false outside a browser. */
export function useMediaQuery(query: string): boolean {
  // Keeps its identity while the query is the same; otherwise React would subscribe anew after
  // each render.
  const subscribe = useCallback((listener: () => void) => follow(query, listener), [query]);
  return useSyncExternalStore(
    subscribe,
    () => followed.get(query)?.matches ?? globalThis.matchMedia?.(query).matches ?? false,
  );
}

function follow(query: string, listener: () => void): () => void {
  const one = followed.get(query) ?? begin(query);
  one.listeners.add(listener);
  return () => {
    one.listeners.delete(listener);
    if (one.listeners.size > 0) return;
    one.stop();
    followed.delete(query);
  };
}

function begin(query: string): WatchedQuery {
  const list = globalThis.matchMedia?.(query);
  const tell = () => {
    // Must be set before the listeners run, because React reads the snapshot from it.
    one.matches = list?.matches ?? false;
    // A copy, as listeners may come or go during the loop.
    for (const listener of [...one.listeners]) listener();
  };
  const one: WatchedQuery = {
    matches: list?.matches ?? false,
    listeners: new Set(),
    stop: () => list?.removeEventListener('change', tell),
  };
  list?.addEventListener('change', tell);
  followed.set(query, one);
  return one;
}
