import type { ActivityNode } from '#page/run-engine/events/index.ts';
import { isInProgressStatus, isTerminalRunStatus } from '../run-status.ts';
import { isSettled } from './merge-activities.ts';
import { applyChanges, type NodeChanges, pickFilled, type RunNodes } from './node-changes.ts';

interface Subagent {
  /** The event with the ids under which the agent can be looked up. */
  anchor: ActivityNode;
  latest: ActivityNode;
  /** The index of the last event about it. */
  lastIndex: number;
}

/** Merges what later calls report about an agent into the call that started it. */
export function linkSubagentStatuses(nodes: RunNodes): RunNodes {
  const subagents = new Map<string, Subagent>();
  /** The agents by each id and name; null where several share one. */
  const byLink = new Map<string, Subagent | null>();
  nodes.forEach((node, index) => {
    if (node.kind !== 'activity' || !node.subagentInvocation) return;
    const key = node.toolCallId || node.eventId;
    const known = subagents.get(key);
    const links = getSubagentLinkKeys(node);
    if (known) known.lastIndex = index;
    if (links.length === 0) return;
    const subagent = known ?? { anchor: node, latest: node, lastIndex: index };
    subagent.anchor = node;
    subagent.latest = node;
    subagents.set(key, subagent);
    for (const link of links) {
      const owner = byLink.get(link);
      byLink.set(link, owner === undefined || owner === subagent ? subagent : null);
    }
  });
  if (subagents.size === 0) return nodes;

  nodes.forEach((node, index) => {
    if (node.kind !== 'activity' || node.subagentInvocation || !node.subagentStatus) return;
    // One of its ids may be new, or be shared with a later run of the same agent.
    const owners = new Set(getSubagentLinkKeys(node).flatMap((link) => byLink.get(link) ?? []));
    const [subagent] = owners;
    if (!subagent || owners.size > 1) return;
    const { latest } = subagent;
    const { subagentStatus = 'unknown' } = latest;
    const isOutdated =
      isInProgressStatus(node.subagentStatus) && isSettled({ status: subagentStatus });
    subagent.latest = {
      ...latest,
      ...pickFilled(node, 'subagentAgentId', 'subagentTaskId', 'detail', 'output'),
      subagentStatus: isOutdated ? latest.subagentStatus : node.subagentStatus,
    };
    subagent.lastIndex = Math.max(subagent.lastIndex, index);
  });

  const endedAt = nodes.findLastIndex(
    (node) => node.kind === 'run_status' && isTerminalRunStatus(node.status),
  );
  const changes: NodeChanges = new Map();
  for (const { anchor, latest, lastIndex } of subagents.values()) {
    // One that was started after the run had been taken up again is still at work.
    const isLost = isInProgressStatus(latest.subagentStatus) && endedAt > lastIndex;
    const changed: ActivityNode = isLost
      ? { ...latest, subagentStatus: 'outcome_unknown' }
      : latest;
    if (changed !== anchor) changes.set(anchor, changed);
  }
  return applyChanges(nodes, changes);
}

function getSubagentLinkKeys({ subagentTaskId, subagentAgentId }: ActivityNode): string[] {
  return [
    ...(subagentTaskId ? [`task:${subagentTaskId}`] : []),
    ...(subagentAgentId ? [`agent:${subagentAgentId}`] : []),
  ];
}
