import type { MessageNode, RunStatusNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { joinThoughts } from './join-thoughts.ts';
import { mergeAgentActivities, mergeTaskActivities } from './merge-activities.ts';
import { applyChanges, groupByKey, type NodeChanges, type RunNodes } from './node-changes.ts';
import { resolveInteractionRequests } from './resolve-interactions.ts';
import { linkSubagentStatuses } from './subagent-statuses.ts';

const PASSES = [
  dropLegacyEchoMessages,
  mergeMessageStreams,
  resolveInteractionRequests,
  linkSubagentStatuses,
  mergeAgentActivities,
  mergeTaskActivities,
  keepLatestRunStatus,
  joinThoughts,
];

/**
 * Journals record most things several times: when they begin and end, piece by piece, or again as a
 * step of the chat. Returns one node for each thing, in its latest state.
 */
export function prepareTimelineNodes(nodes: RunNodes): RunNodes {
  const sorted: RunNodes = nodes.toSorted(compareTimelineNodes);
  return PASSES.reduce((list, pass) => pass(list), sorted);
}

/** For the nodes of one run. Whatever is missing comes last. */
export function compareTimelineNodes(one: TimelineNode, other: TimelineNode): number {
  return (
    compareNumbers(one.runSequence, other.runSequence) ||
    compareNumbers(one.cloudCursor, other.cloudCursor) ||
    compareNumbers(Date.parse(one.createdAt), Date.parse(other.createdAt)) ||
    (one.eventId < other.eventId ? -1 : Number(one.eventId > other.eventId))
  );
}

function compareNumbers(one: number | null, other: number | null): number {
  return placeOf(one) - placeOf(other) || 0;
}

function placeOf(value: number | null): number {
  return value !== null && Number.isFinite(value) ? value : Number.POSITIVE_INFINITY;
}

function dropLegacyEchoMessages(nodes: RunNodes): RunNodes {
  const types = new Set(nodes.map(({ eventType }) => eventType));
  const echoes = [
    types.has('user.message') && 'legacy.confirmed',
    types.has('assistant.final') && 'legacy.end',
  ];
  return nodes.filter(({ kind, eventType }) => kind !== 'message' || !echoes.includes(eventType));
}

const CREATED = 'message.created';
const COMPLETED = 'message.completed';
const STREAMED = new Set([CREATED, 'message.delta', COMPLETED]);

function mergeMessageStreams(nodes: RunNodes): RunNodes {
  const changes: NodeChanges = new Map();
  const streamed = nodes.filter(
    (node): node is MessageNode => node.kind === 'message' && STREAMED.has(node.eventType),
  );
  // Whatever was being written when the run was cut off has never been finished.
  const cutOff = nodes.findLastIndex(
    (node) => node.kind === 'run_status' && node.status !== 'completed',
  );
  for (const [messageId, pieces] of groupByKey(streamed, (node) => node.messageId ?? '')) {
    if (!messageId) {
      // There is no way to tell what the piece belongs to.
      for (const node of pieces) if (node.eventType !== COMPLETED) changes.set(node, null);
      continue;
    }
    const [first] = pieces;
    const last = pieces.at(-1);
    if (!first || !last) continue;
    for (const piece of pieces) changes.set(piece, null);
    const completed = pieces.findLast(({ eventType }) => eventType === COMPLETED);
    // After a failure, the model begins anew.
    const begun = pieces.findLastIndex((piece) => piece.eventType === CREATED);
    const written = pieces
      .slice(Math.max(0, begun))
      .filter((piece) => piece.eventType !== COMPLETED);
    const isAbandoned = !completed && nodes.indexOf(last) < cutOff;
    if (isAbandoned) continue;
    const { eventType, role, purpose } = completed ?? first;
    changes.set(first, {
      ...first,
      eventType,
      role,
      purpose,
      content: completed?.content || written.map(({ content }) => content).join(''),
      status: completed ? 'complete' : 'streaming',
    });
  }
  return applyChanges(nodes, changes);
}

function keepLatestRunStatus(nodes: RunNodes): RunNodes {
  const latest = nodes.findLast((node): node is RunStatusNode => node.kind === 'run_status');
  return nodes.filter((node) => node.kind !== 'run_status' || node === latest);
}
