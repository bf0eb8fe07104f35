/*
 * Makes the items of a run's story out of its trace rows. The rows are filtered first, then cut
 * into parts at the steps, and in the end the items of a subagent are moved below the call that
 * started it. What lies between two steps is collected and handed to buildDerivedSegments, and so
 * is the whole list if it has no steps. Nesting comes last because it compares neighbouring items,
 * which exist only after the cutting.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import { normalizeToolToken } from '#page/run-engine/chat/index.ts';
import type { StepNode } from '#page/run-engine/events/index.ts';
import { isFailureStatus } from '../run-status.ts';
import { groupByKey } from '../timeline/node-changes.ts';
import type { TimelineRun } from '../timeline/timeline-run.ts';
import type { TraceRow } from '../timeline/trace-rows.ts';
import { buildDerivedSegments } from './derived-segments.ts';
import type { NarrativeItem, SubagentItem, TimelineSegment } from './narrative-item.ts';

const HOUSEKEEPING = new Set(['cleanup', 'registeragent', 'requestusage', 'modelinvocation']);

/** Turns a run into a readable story. Of its plans, only the one that the user has yet to confirm is shown. */
export function buildRunNarrative(run: TimelineRun, openPlanEventId?: string): NarrativeItem[] {
  // Collected in a pass of its own, because a notice may come before the row of its call.
  const shownCalls = new Set<string | undefined>();
  for (const row of run.traceRows) {
    if (row.kind === 'tool' && isToolShown(row)) shownCalls.add(row.invocation.toolCallId);
  }
  // Otherwise one shown call without an id would hide the notices that have no id either.
  shownCalls.delete(undefined);
  const rows = run.traceRows.filter((row) => {
    if (row.kind === 'tool') return isToolShown(row);
    const { node } = row;
    switch (node.kind) {
      case 'notice':
        return !shownCalls.has(node.toolCallId);
      case 'activity':
        return node.activityType !== 'task' || isFailureStatus(node.status);
      case 'plan':
        return node.eventId === openPlanEventId;
      default:
        return true;
    }
  });
  return nestSubagentItems(buildNarrativeItems(rows));
}

function isToolShown({ invocation }: Extract<TraceRow, { kind: 'tool' }>): boolean {
  const { status, methodName, toolName, nodes } = invocation;
  // One of the two names is enough, but a housekeeping call that failed or is still running stays
  // visible.
  const isHousekeeping =
    status === 'completed' &&
    [methodName, toolName].some((name) => HOUSEKEEPING.has(normalizeToolToken(name)));
  return !isHousekeeping && nodes.every(({ semanticKind }) => semanticKind !== 'plan_operation');
}

/** Steps that the agents have named themselves begin a new part; everything else goes between them. */
function buildNarrativeItems(rows: readonly TraceRow[]): NarrativeItem[] {
  const nodes = rows.flatMap((row) =>
    row.kind === 'node' && row.node.kind === 'step' ? row.node : [],
  );
  if (nodes.length === 0) return buildDerivedSegments(rows);

  const steps = groupByKey(nodes, ({ stepId }) => stepId);
  // Rows other than subagent calls put false or undefined here, which equals no step's id.
  const ofSubagents = new Set(
    rows.map(
      (row) => row.kind === 'tool' && row.invocation.subagentInvocation && row.invocation.stepId,
    ),
  );
  const items: NarrativeItem[] = [];
  let pending: TraceRow[] = [];
  const flush = () => {
    items.push(...buildDerivedSegments(pending).map((item) => withStep(item, steps)));
    pending = [];
  };
  for (const row of rows) {
    if (row.kind !== 'node' || row.node.kind !== 'step') {
      pending.push(row);
      continue;
    }
    const { stepId } = row.node;
    const told = steps.get(stepId) ?? [];
    // A step may have several nodes. Its segment stands where the first begun one does, but shows
    // the state of the last. With the nodes pending on request, running and completed, it is
    // placed at the second and reads completed. Skipped nodes don't flush, so the rows around them
    // stay together.
    if (ofSubagents.has(stepId) || row.node !== told.find(isBegun)) continue;
    flush();
    items.push(toAuthoredSegment(told.at(-1) ?? row.node));
  }
  flush();
  return items;
}

function isBegun({ phase, status }: StepNode): boolean {
  return phase !== 'requested' || status !== 'pending';
}

function withStep(item: NarrativeItem, steps: Map<string, StepNode[]>): NarrativeItem {
  if (item.kind !== 'subagent') return item;
  const step = steps.get(item.call.stepId ?? '')?.at(-1);
  // The step of a subagent call gets no segment, so its text goes here. Without a step, the item's
  // earlier reasoning is cleared.
  return { ...item, reasoning: step?.summary?.trim() || step?.title.trim() };
}

const STEP_LABELS = {
  pending: 'planned',
  running: 'in-progress',
  blocked: 'blocked',
  completed: 'completed',
  failed: 'failed',
  cancelled: 'cancelled',
  interrupted: 'interrupted',
} as const;

function toAuthoredSegment(latest: StepNode): TimelineSegment {
  const { stepId, parentStepId, title, summary, status, agentId, agentName } = latest;
  return {
    kind: 'segment',
    id: `timeline-step:${stepId}`,
    narration: summary?.trim() || title,
    label: translate(`chat.timeline-${STEP_LABELS[status]}`),
    calls: [],
    status,
    agentId,
    agentName,
    stepId,
    parentStepId,
  };
}

function nestSubagentItems(items: readonly NarrativeItem[]): NarrativeItem[] {
  const nested: NarrativeItem[] = [];
  for (const item of items) {
    // Just the last top-level item can take children. After subagent A, an item of A and one of
    // the main agent, another item of A stays at the top level.
    const last = nested.at(-1);
    if (last?.kind === 'subagent' && belongsToSubagent(item, last)) {
      last.children = [...(last.children ?? []), item];
    } else {
      nested.push(item);
    }
  }
  return nested;
}

function belongsToSubagent(item: NarrativeItem, { call }: SubagentItem): boolean {
  if (item.kind === 'plan' || item.kind === 'notice') return false;
  const { agentId, taskId } = item.kind === 'segment' ? item : item.call;
  // Two missing ids must not count as a match.
  return (
    (agentId !== undefined && agentId === call.subagentAgentId) ||
    (taskId !== undefined && taskId === call.subagentTaskId)
  );
}
