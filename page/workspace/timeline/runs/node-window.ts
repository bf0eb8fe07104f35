import type { TimelineRun } from './timeline-run.ts';

/**
 * Keeps the newest runs of a session, with about `maxNodes` nodes. A run is shown whole or not at all,
 * so that the text being read doesn't move with every event.
 */
export function limitTimelineNodes(
  runs: readonly TimelineRun[],
  maxNodes: number,
): { hasHidden: boolean; runs: readonly TimelineRun[] } {
  let count = 0;
  const last = runs.findLastIndex(({ nodes }) => {
    count += nodes.length;
    return count >= maxNodes;
  });
  return last > 0 ? { hasHidden: true, runs: runs.slice(last) } : { hasHidden: false, runs };
}
