import type { TimelineRun } from './timeline-run.ts';
import type { TraceRow } from './trace-rows.ts';

/** Hidden at once, so that what the user reads doesn't move with every event. */
const STEP = 50;

/**
 * Keeps the newest nodes of a session. What a run is as a whole, such as its question, its answer and
 * its status, stays as long as any of its nodes does.
 */
export function limitTimelineNodes(
  runs: readonly TimelineRun[],
  maxNodes: number,
): { hiddenNodeCount: number; runs: TimelineRun[] } {
  const total = runs.reduce((sum, { nodes }) => sum + nodes.length, 0);
  const surplus = Math.max(0, total - maxNodes);
  const hiddenNodeCount = surplus - (surplus % STEP);
  let left = hiddenNodeCount;
  const shown: TimelineRun[] = [];
  for (const run of runs) {
    const hidden = Math.min(left, run.nodes.length);
    left -= hidden;
    if (hidden < run.nodes.length) shown.push(hidden > 0 ? withoutOldest(run, hidden) : run);
  }
  return { hiddenNodeCount, runs: shown };
}

function withoutOldest(run: TimelineRun, count: number): TimelineRun {
  const hidden = new Set(run.nodes.slice(0, count).map(({ eventId }) => eventId));
  const isShown = (row: TraceRow) =>
    row.kind === 'node'
      ? !hidden.has(row.node.eventId)
      : row.invocation.nodes.some(({ eventId }) => !hidden.has(eventId));
  return { ...run, nodes: run.nodes.slice(count), traceRows: run.traceRows.filter(isShown) };
}
