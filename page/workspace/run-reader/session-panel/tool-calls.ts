/*
 * Turns the tool events of the given runs into one record per call. Events are grouped within
 * their own run, by call id or else by matching a beginning with its end, and each group is then
 * condensed into names, input, output and times. Whether a status is in progress decides twice: it
 * tells beginnings from ends, and input from output.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type { ActivityNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { isInProgressStatus } from '../run-status.ts';
import { type CallEvents, groupByCall, type PairSign, trimBlankLines } from '../tool-calls.ts';
import { normalizeToolkitName } from './names.ts';
import { perNode } from './per-node.ts';
import { type SessionRun, timeOfNode } from './session-runs.ts';

/** One use of a tool, assembled from all its events. */
export interface SessionToolCall {
  id: string;
  toolkitName: string;
  method: string;
  input: string;
  output: string;
  /** The run's. */
  taskId: string;
  agentName: string;
  createdAt: number;
  updatedAt: number;
  nodes: ActivityNode[];
}

const CLOSING_TOOL_STATUSES = new Set<string>(['completed', 'failed', 'cancelled']);

/**
 * Takes the place of a run in timeOfNode, so an event without a time gets its bare runSequence: 0
 * + 7 gives 7, which sorts before calls with present-day timestamps.
 */
const SEQUENCE_ONLY = { createdAt: 0 };

/** Returns the calls from the oldest to the newest. */
export function deriveToolCalls(runs: readonly SessionRun[]): SessionToolCall[] {
  const calls = runs.flatMap(({ nodes }) => {
    const events = nodes.filter(isToolNode);
    // An id settles the grouping; names are compared only for events that lack one.
    const grouped = groupByCall(events, (node) => node.toolCallId || readPairSign(node));
    return [...grouped.values()].map(toSessionToolCall);
  });
  return calls.sort(
    (one, other) => one.createdAt - other.createdAt || (one.id < other.id ? -1 : 1),
  );
}

function isToolNode(node: TimelineNode): node is ActivityNode {
  return node.kind === 'activity' && node.activityType === 'tool';
}

function toSessionToolCall(nodes: CallEvents<ActivityNode>): SessionToolCall {
  const [{ toolCallId, eventId, toolkitName, methodName, toolName, title, runId }] = nodes;
  // Text of events in progress counts as input, text of the rest as output. The first filled input
  // is kept, while all filled outputs are joined with a blank line between them.
  const inputs = nodes.filter(isOpen).map(toolCallNodeText);
  const outputs = nodes.filter((node) => !isOpen(node)).map(toolCallNodeText);
  const times = nodes.map((node) => timeOfNode(node, SEQUENCE_ONLY));
  return {
    id: toolCallId || `tool-call:${eventId}`,
    toolkitName: toolkitName?.trim() || toolName?.trim() || translate('chat.timeline-tool'),
    method: methodName?.trim() || toolName?.trim() || title.trim(),
    input: inputs.find(Boolean) ?? '',
    output: outputs.filter(Boolean).join('\n\n'),
    taskId: runId,
    agentName: nodes.map(({ agentName }) => agentName?.trim()).find(Boolean) ?? '',
    createdAt: times[0] ?? 0,
    updatedAt: times.reduce((one, other) => Math.max(one, other)),
    nodes,
  };
}

function isOpen({ status }: ActivityNode): boolean {
  return isInProgressStatus(status);
}

function toolCallNodeText(node: ActivityNode): string {
  const isToolkitStep =
    node.legacyStep === 'activate_toolkit' || node.legacyStep === 'deactivate_toolkit';
  return (
    trimBlankLines((isOpen(node) ? node.input : node.output) ?? '') ||
    node.detail?.trim() ||
    (isToolkitStep ? node.title.trim() : '')
  );
}

const readPairSign = perNode((node: ActivityNode): PairSign | null => {
  // A status that is neither in progress nor closing can't be placed at either end of a call, so
  // the event gets no sign.
  if (!isOpen(node) && !CLOSING_TOOL_STATUSES.has(node.status)) return null;
  const { agentId, agentName, toolkitName, toolName, methodName, title } = node;
  const names = [
    agentId || agentName,
    toolkitName || toolName || 'tool',
    methodName || toolName || title,
  ];
  // JSON keeps the three names apart. Joined by spaces, "a b" and "c" would look the same as "a"
  // and "b c".
  return { kind: JSON.stringify(names.map(normalizeToolkitName)), isBegin: isOpen(node) };
});
