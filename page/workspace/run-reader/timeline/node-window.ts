import { isActiveRunStatus, isInProgressStatus } from '../run-status.ts';
import type { TimelineRun } from './timeline-run.ts';
import type { TraceRow } from './trace-rows.ts';

/** How many are shown at first, and added each time that the user asks for more. */
export const TIMELINE_NODE_WINDOW = 250;

/**
 * Keeps the newest `maxNodes` nodes of a session. Of a run that began before them, the question, the answer
 * and whatever isn't over stay too.
 */
export function limitTimelineNodes(
  runs: readonly TimelineRun[],
  maxNodes: number,
): { hasHidden: boolean; runs: readonly TimelineRun[] } {
  const surplus = runs.reduce((count, { nodes }) => count + nodes.length, -maxNodes);
  if (surplus <= 0) return { hasHidden: false, runs };
  const isAtWork = runs.some(({ status }) => isActiveRunStatus(status));
  // If it changed with every event, what is being read would move all the time.
  let hidden = isAtWork ? surplus - (surplus % TIMELINE_NODE_WINDOW) : surplus;
  const hasHidden = hidden > 0;
  const shown = runs.flatMap((run) => {
    const count = Math.min(hidden, run.nodes.length);
    hidden -= count;
    if (count === 0) return run;
    return count < run.nodes.length ? withoutFirst(run, count) : [];
  });
  return { hasHidden, runs: shown };
}

function withoutFirst(run: TimelineRun, count: number): TimelineRun {
  const nodes = run.nodes.slice(count);
  const shown = new Set(nodes);
  const isAtWork = isActiveRunStatus(run.status);
  const traceRows = run.traceRows.filter((row) => {
    if (isAtWork && isOpen(row)) return true;
    return row.kind === 'tool'
      ? row.invocation.nodes.some((node) => shown.has(node))
      : shown.has(row.node);
  });
  return { ...run, nodes, traceRows, whole: run };
}

/** Whether an agent or the user still has something to do there. */
function isOpen(row: TraceRow): boolean {
  if (row.kind === 'tool') return isInProgressStatus(row.invocation.status);
  const { node } = row;
  return node.kind === 'interaction' && node.status === 'requested';
}
