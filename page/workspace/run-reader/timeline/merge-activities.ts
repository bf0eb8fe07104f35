/*
 * Reduces the events of agents' turns and of subtasks by collecting changes in a map and applying
 * them in one go. The map is keyed by the original node: a merged copy takes that node's place,
 * and null drops it. A turn is paired from two events, while a subtask builds up over however many
 * there are. Events that can't be matched are left alone.
 */
import { normalizeToolToken } from '#page/run-engine/chat/index.ts';
import { type ActivityNode, humanizeEventName } from '#page/run-engine/events/index.ts';
import { isFailureStatus, isInProgressStatus } from '../run-status.ts';
import { groupByCall, type PairSign } from '../tool-calls.ts';
import { applyChanges, type NodeChanges, pickFilled, type RunNodes } from './node-changes.ts';

/** Joins the begin and end of each agent's turn. An agent's turns end in the order in which they began. */
export function mergeAgentActivities(nodes: RunNodes): RunNodes {
  const changes: NodeChanges = new Map();
  const turns = nodes.filter(
    (node): node is ActivityNode => node.kind === 'activity' && node.activityType === 'agent',
  );
  for (const [begun, ended] of groupByCall(turns, readTurnSign).values()) {
    // A group of one event, such as a turn still under way, has nothing to merge.
    if (!ended) continue;
    const { status, phase } = ended;
    // The copy keeps the title and place of the beginning, and takes on how the turn ended.
    changes.set(begun, {
      ...begun,
      status,
      phase,
      ...pickFilled(ended, 'detail', 'output', 'durationMs'),
    });
    changes.set(ended, null);
  }
  return applyChanges(nodes, changes);
}

function isInFlight({ phase, status }: ActivityNode): boolean {
  return phase === 'requested' || phase === 'started' || isInProgressStatus(status);
}

export function isSettled({ status }: Pick<ActivityNode, 'status'>): boolean {
  return status === 'completed' || status === 'cancelled' || isFailureStatus(status);
}

function readTurnSign(node: ActivityNode): PairSign | null {
  const agent = normalizeToolToken(node.agentId || node.agentName);
  const task = normalizeToolToken(node.taskId);
  // The phase is enough to make a beginning: an event with phase started counts as one even if its
  // status is completed.
  const isBegin = isInFlight(node);
  if (!agent || !task || !(isBegin || isSettled(node))) return null;
  return { kind: `${agent}:${task}`, isBegin };
}

/** Keeps one node for each subtask, where it was first mentioned. */
export function mergeTaskActivities(nodes: RunNodes): RunNodes {
  const changes: NodeChanges = new Map();
  const subtasks = new Map<string, { first: ActivityNode; latest: ActivityNode }>();
  for (const node of nodes) {
    const id = node.kind === 'activity' && subtaskId(node);
    if (!id) continue;
    const known = subtasks.get(id);
    if (!known) {
      subtasks.set(id, { first: node, latest: node });
      continue;
    }
    const { status, title, legacyStep } = node;
    // Some events only have the title of their kind.
    const isNamed = title !== humanizeEventName(legacyStep ?? '');
    // Builds on what has been gathered so far, not on the first event. The status is replaced each
    // time, so waiting, running and completed leave completed.
    known.latest = {
      ...known.latest,
      status,
      title: isNamed ? title : known.latest.title,
      ...pickFilled(
        node,
        ...(['semantic', 'phase', 'detail', 'input', 'output', 'durationMs'] as const),
        ...(['agentId', 'agentName', 'taskId', 'stepId', 'activityId'] as const),
        ...(['semanticKind', 'semanticCompleteness'] as const),
      ),
    };
    // Keyed by the first event, because latest is a new object that isn't in the list. Later
    // events of the subtask overwrite this entry.
    changes.set(known.first, known.latest);
    changes.set(node, null);
  }
  return applyChanges(nodes, changes);
}

/** Undefined if the event contradicts itself about which subtask it means. */
function subtaskId(node: ActivityNode): string | undefined {
  const { activityType, semantic, semanticKind, activityId, taskId } = node;
  if (activityType !== 'task' || (semanticKind && semanticKind !== 'subtask')) return undefined;
  if (semantic && semantic.subject.type !== 'task') return undefined;
  // Blanks are dropped and duplicates collapse: s1, s1 and no third id give s1. With s1 and s2, or
  // with no id at all, the result is undefined and the event stays unmerged.
  const ids = new Set([semantic?.subject.id, activityId, taskId].filter(Boolean));
  return ids.size === 1 ? [...ids][0] : undefined;
}
