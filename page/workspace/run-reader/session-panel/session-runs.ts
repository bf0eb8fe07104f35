import { isTaskDeleted, type TaskFileEntry } from '#page/run-engine/chat/index.ts';
import type {
  ProjectEventSnapshot,
  RunSummary,
  TimelineNode,
} from '#page/run-engine/events/index.ts';
import { isActiveRunStatus } from '../run-status.ts';
import { groupByKey } from '../timeline/node-changes.ts';
import { compareTimelineNodes } from '../timeline/prepare-nodes.ts';
import { perNode } from './per-node.ts';

/** All times are in epoch milliseconds. */
export interface SessionRun {
  /** Also the id of the chat's task. */
  runId: string;
  status: RunSummary['status'];
  /** In the run's order. */
  nodes: TimelineNode[];
  artifacts: readonly TaskFileEntry[];
  createdAt: number;
  updatedAt: number;
  /** One run of a session is: the latest one at work, or else the latest of all. */
  isCurrent: boolean;
}

export type RunScope = 'latest' | 'all';

/** Returns the runs that the scope includes, the newest first. */
export function listSessionRuns(
  { chat, view }: Pick<ProjectEventSnapshot, 'chat' | 'view'>,
  scope: RunScope,
): SessionRun[] {
  const nodesOf = groupByKey(chat.nodes, ({ runId }) => runId);
  for (const runId of view.runs.keys()) if (!nodesOf.has(runId)) nodesOf.set(runId, []);
  const remaining = [...nodesOf].filter(([runId]) => !isTaskDeleted(runId));
  const runs = remaining.map(([runId, nodes]): SessionRun => {
    const summary = view.runs.get(runId);
    const times = nodes.map(readTime).filter((time) => time > 0);
    const changedAt = timeOf(summary?.updatedAt);
    const createdAt = times.reduce((first, time) => Math.min(first, time), times[0] ?? changedAt);
    return {
      runId,
      status: summary?.status ?? 'unknown',
      nodes,
      artifacts: view.artifactsByRun.get(runId) ?? [],
      createdAt,
      updatedAt: times.reduce((last, time) => Math.max(last, time), Math.max(changedAt, createdAt)),
      isCurrent: false,
    };
  });
  runs.sort(
    (one, other) =>
      other.updatedAt - one.updatedAt ||
      other.createdAt - one.createdAt ||
      (one.runId < other.runId ? 1 : -1),
  );
  const current = runs.find(({ status }) => isActiveRunStatus(status)) ?? runs[0];
  if (!current) return [];
  current.isCurrent = true;
  const wanted = scope === 'latest' ? [current] : runs;
  for (const { nodes } of wanted) nodes.sort(compareTimelineNodes);
  return wanted.sort(
    (one, other) => other.createdAt - one.createdAt || other.updatedAt - one.updatedAt,
  );
}

function timeOf(text: string | undefined): number {
  return Date.parse(text ?? '') || 0;
}

const readTime = perNode(({ createdAt }: TimelineNode) => timeOf(createdAt));

/** When it happened; events without a time keep their order. */
export function timeOfNode(node: TimelineNode, { createdAt }: Pick<SessionRun, 'createdAt'>) {
  return readTime(node) || createdAt + node.runSequence;
}
