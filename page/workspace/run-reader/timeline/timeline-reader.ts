import type { RunView, TimelineNode } from '#page/run-engine/events/index.ts';
import { groupByKey } from './node-changes.ts';
import { optimisticNodes, type ShownTask } from './optimistic-nodes.ts';
import { buildTimelineRun, type TimelineRun } from './timeline-run.ts';

interface KnownRun {
  events: readonly TimelineNode[];
  status: string | undefined;
  run: TimelineRun;
}

/** Builds the runs of a session. A run about which nothing is new stays the same object. */
export class TimelineReader {
  private known = new Map<string, KnownRun>();

  /** Returns the runs from the oldest to the newest. The chat may know more of its task than the journal. */
  buildTimelineRuns(
    nodes: readonly TimelineNode[],
    summaries?: RunView['runs'],
    activeTask?: ShownTask,
  ): TimelineRun[] {
    const known = new Map<string, KnownRun>();
    const all = activeTask ? [...nodes, ...optimisticNodes(activeTask, nodes)] : nodes;
    for (const [runId, events] of groupByKey(all, (node) => node.runId)) {
      const summary = summaries?.get(runId);
      const last = this.known.get(runId);
      const isSame = last?.status === summary?.status && last && areSame(last.events, events);
      const run = isSame ? last.run : buildTimelineRun(events, summary);
      known.set(runId, { events, status: summary?.status, run });
    }
    this.known = known;
    return [...known.values()].map(({ run }) => run).sort(compareRuns);
  }
}

function areSame(some: readonly TimelineNode[], others: readonly TimelineNode[]): boolean {
  return some.length === others.length && some.every((node, index) => node === others[index]);
}

function compareRuns(one: TimelineRun, other: TimelineRun): number {
  const [first, second] = [one, other].map(({ nodes: [node] }) =>
    Date.parse(node?.createdAt ?? ''),
  );
  // A message that was just sent may have no time yet.
  const order = (first || Number.MAX_VALUE) - (second || Number.MAX_VALUE);
  return order || (one.runId < other.runId ? -1 : 1);
}
