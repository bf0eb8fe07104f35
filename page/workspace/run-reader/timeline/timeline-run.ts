import { type ChatTask, findPlan } from '#page/run-engine/chat/index.ts';
import type {
  ArtifactNode,
  MessageNode,
  RunStatusNode,
  RunSummary,
  TimelineNode,
} from '#page/run-engine/events/index.ts';
import { isFailureStatus, isInProgressStatus } from '../run-status.ts';
import type { RunNodes } from './node-changes.ts';
import { prepareTimelineNodes } from './prepare-nodes.ts';
import { buildTraceRows, type TraceRow } from './trace-rows.ts';

/** A request by the user and everything that followed from it. */
export interface TimelineRun {
  projectId: string;
  /** Also the id of the chat's task. */
  runId: string;
  nodes: RunNodes;
  traceRows: readonly TraceRow[];
  /** If only the newest rows are shown, the run with all of them. */
  whole?: TimelineRun;
  userQuery?: MessageNode;
  finalAssistantResponse?: MessageNode;
  artifacts: readonly ArtifactNode[];
  runStatus?: RunStatusNode;
  status: RunSummary['status'];
}

/** Takes all events of one run. The summary's status takes precedence, since events may be missing. */
export function buildTimelineRun(events: RunNodes, summary?: RunSummary): TimelineRun {
  const summed = summary?.status;
  // Summaries don't notice when a run that was pending begins.
  const known = summed === 'unknown' || summed === 'pending' ? undefined : summed;
  const nodes = prepareTimelineNodes(events).map((node) =>
    node.kind === 'run_status' && known ? { ...node, status: known } : node,
  );
  const [first] = nodes;
  if (!first) throw new Error('A run needs an event');
  const traceRows = buildTraceRows(nodes);
  const finalAssistantResponse = nodes.findLast(isFinalAnswer);
  const runStatus = nodes.find((node) => node.kind === 'run_status');
  return {
    projectId: first.projectId,
    runId: first.runId,
    nodes,
    traceRows,
    finalAssistantResponse,
    runStatus,
    userQuery: nodes.find(isUserQuery),
    artifacts: nodes.filter((node) => node.kind === 'artifact'),
    status: known ?? runStatus?.status ?? deriveRunStatus(nodes, traceRows, finalAssistantResponse),
  };
}

export function isUserQuery(node: TimelineNode): node is MessageNode {
  return (
    node.kind === 'message' &&
    node.role === 'user' &&
    node.purpose !== 'interaction_response' &&
    !node.interactionResponse
  );
}

function isFinalAnswer(node: TimelineNode): node is MessageNode {
  return node.kind === 'message' && node.role === 'assistant' && node.purpose === 'final';
}

/** For a run whose journal has neither a start nor an end. */
function deriveRunStatus(
  nodes: RunNodes,
  rows: readonly TraceRow[],
  answer: MessageNode | undefined,
): TimelineRun['status'] {
  const isAsking = nodes.some((node) => node.kind === 'interaction' && node.status === 'requested');
  if (isAsking) return 'waiting_for_user';
  if (answer) return 'completed';
  const statuses = rows.map((row) => {
    if (row.kind === 'tool') return row.invocation.status;
    return row.node.kind === 'activity' ? row.node.status : undefined;
  });
  if (statuses.some(isInProgressStatus)) return 'running';
  return statuses.some(isFailureStatus) ? 'failed' : 'unknown';
}

/** Returns the event with the plan that the user has yet to confirm. */
export function findOpenPlan(
  { nodes }: TimelineRun,
  task: ChatTask | undefined,
): string | undefined {
  const plan = task && findPlan(task);
  if (!plan || plan.isConfirm) return undefined;
  return nodes.findLast(
    (node) =>
      node.kind === 'plan' && (node.legacyStep === 'to_sub_tasks' || node.status === 'active'),
  )?.eventId;
}

/** Whether there is more than the user's own message. */
export function hasProgress({ traceRows }: TimelineRun): boolean {
  return traceRows.some((row) => {
    if (row.kind === 'tool') return true;
    const { node } = row;
    if (node.kind === 'run_status') return node.status !== 'pending';
    return node.kind !== 'message' || node.role !== 'user';
  });
}
