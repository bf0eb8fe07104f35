/*
 * Builds the panel's list of agents and subagents from what the events and tool calls of the runs
 * mention. An activity can yield several mentions, and record merges them into one row per
 * normalized key. The names are gathered from all runs beforehand, because an event may carry just
 * an agent's id. Tool calls come after the activities and mainly add the toolkits that an agent
 * has used.
 */
import { type ActivityNode, isChatStep } from '#page/run-engine/events/index.ts';
import { resolveSubagentIdentity } from '../agent-names.ts';
import { normalizeToolkitName } from './names.ts';
import { byCurrency, type SessionAgent } from './session-items.ts';
import type { SessionRun } from './session-runs.ts';
import type { SessionToolCall } from './tool-calls.ts';

/** Only prepares questions to the user, so it isn't listed. */
const HIDDEN_AGENT = 'questionconfirmagent';
const SUBAGENT_METHODS = new Set(['agentrunsubagent', 'runremotesubagent']);

/** What an event tells of an agent. */
interface Mention extends Partial<SessionAgent> {
  /**
   * Mentions whose normalized key and subagent flag are the same end up in one row.
   */
  key: string;
  /** The name is better than an earlier one. */
  isNamed?: boolean;
  tool?: string;
}

export function deriveSessionAgents(
  runs: readonly SessionRun[],
  toolCalls: readonly SessionToolCall[],
): SessionAgent[] {
  const agents = new Map<string, SessionAgent>();

  function record(run: SessionRun, mention: Mention): void {
    const { key, name = '', isNamed, subagent = false, avatarSeed = key, tool } = mention;
    // The prefix keeps an agent and a subagent of one name apart, while "Code_Reader" and "code
    // reader" both give agent:codereader.
    const id = `${subagent ? 'subagent' : 'agent'}:${normalizeToolkitName(key) || 'agent'}`;
    const fresh = { id, historical: true, createdAt: 0, updatedAt: 0 };
    const about = { name, subagent, description: '', tools: [], avatarSeed };
    const agent: SessionAgent = agents.get(id) ?? { ...fresh, ...about };
    agents.set(id, agent);
    // The first name stays until a mention with isNamed brings a better one.
    if (name && (isNamed || !agent.name)) agent.name = name;
    agent.description ||= mention.description ?? '';
    agent.provider ||= mention.provider;
    agent.model ||= mention.model;
    // One mention in the current run is enough, and mentions in older runs can't undo it.
    agent.historical &&= !run.isCurrent;
    agent.createdAt = Math.max(agent.createdAt, run.createdAt);
    agent.updatedAt = Math.max(agent.updatedAt, run.updatedAt);
    if (tool && !agent.tools.includes(tool)) agent.tools.push(tool);
  }

  const names = agentNamesById(runs);
  for (const run of runs) {
    for (const node of run.nodes) {
      if (node.kind !== 'activity') continue;
      const agentName = node.agentName?.trim() || names.get(node.agentId ?? '');
      for (const mention of mentionsIn(node, agentName)) record(run, mention);
    }
  }
  const runsById = new Map(runs.map((run) => [run.runId, run]));
  // The taskId of a call is the runId of its run. Calls whose run isn't in the list are dropped.
  for (const { agentName, method, toolkitName, taskId } of toolCalls) {
    const run = runsById.get(taskId);
    if (!run || !agentName || isHidden(agentName)) continue;
    // The subagent itself comes from the activities above. Here its call would just add a tool to
    // the caller.
    if (SUBAGENT_METHODS.has(normalizeToolkitName(method))) continue;
    record(run, { key: agentName, name: agentName, tool: toolkitName });
  }
  return [...agents.values()].sort(
    (one, other) =>
      byCurrency(one, other) ||
      Number(one.subagent) - Number(other.subagent) ||
      (one.name < other.name ? -1 : Number(one.name > other.name)),
  );
}

/** Some events only have the id of an agent, whose name is in others. */
function agentNamesById(runs: readonly SessionRun[]): Map<string, string> {
  const names = new Map<string, string>();
  for (const node of runs.flatMap((run) => run.nodes)) {
    if (node.kind !== 'activity' || !node.agentId) continue;
    const name = node.agentName?.trim();
    // If an agent is renamed, the last name in the order of the runs and nodes stays.
    if (name) names.set(node.agentId, name);
  }
  return names;
}

function mentionsIn(node: ActivityNode, agentName: string | undefined): Mention[] {
  const { activityType, agentId, agentProvider: provider, agentModel: model } = node;
  const mentions: Mention[] = [];
  if (activityType === 'agent') {
    // The title of a chat's step says what happens, such as "Create agent".
    const name = agentName || (isChatStep(node) ? '' : node.title);
    // With neither a name nor an id there is nothing to list. Returning here also skips the
    // subagent part below.
    if (isHidden(name) || (!name && !agentId)) return [];
    const subagent = /sub.?agent|remote/.test(
      `${node.eventType} ${node.title} ${name}`.toLowerCase(),
    );
    const key = name || agentId || 'agent';
    mentions.push({ key, name, subagent, description: node.detail, provider, model });
  }
  if (node.subagentInvocation || node.subagentType) {
    // Events that share a call's id share the key, and the event's own id is the last resort.
    const key =
      node.toolCallId || node.stepId || node.activityId || `${node.runId}:${node.eventId}`;
    mentions.push({
      key,
      ...resolveSubagentIdentity({ ...node, id: key }),
      isNamed: Boolean(node.subagentName?.trim()),
      subagent: true,
      description: node.input || node.detail,
      provider,
      model,
      tool: node.toolkitName?.trim() || node.toolName?.trim(),
    });
  }
  // The agent that did the work counts too, so one subagent call can yield both the subagent and
  // its caller.
  const key = agentName || agentId;
  if (activityType !== 'agent' && key && !isHidden(agentName)) {
    mentions.push({ key, name: agentName });
  }
  return mentions;
}

function isHidden(name: string | undefined): boolean {
  return normalizeToolkitName(name) === HIDDEN_AGENT;
}
