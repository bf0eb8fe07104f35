/*
 * Turns the activity nodes of a session's runs into a list of tool calls, merging the nodes that
 * tell of the same call. Nodes with a call id are matched by run and id, the others are paired by
 * a key made of run, agent, tool and method. Texts of open nodes become the input, texts of the
 * others the output. After all nodes are merged, skill names are parsed from the texts and the
 * calls are sorted.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type { ActivityNode } from '#page/run-engine/events/timeline/node.ts';
import { normalizeToolkitName } from './names.ts';
import { perNode } from './per-node.ts';
import type { SessionRun } from './session-runs.ts';
import { timeOfNode } from './session-runs.ts';
import { parseSkillNames } from './skill-names.ts';

/** One use of a tool, from all events that tell of it. */
export interface SessionToolCall {
  /**
   * The call id from the events, or one made from the first event's id if there is none.
   */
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
  /** Loading skills is a call too; these are their names. */
  skillNames: string[];
  nodes: ActivityNode[];
}

const OPEN_TOOL_STATUSES = new Set<string>(['pending', 'running']);
const CLOSING_TOOL_STATUSES = new Set<string>(['completed', 'failed', 'cancelled']);

const SEQUENCE_ONLY = { createdAt: 0 };

/** Returns the calls from the oldest to the newest. */
export function deriveToolCalls(runs: readonly SessionRun[]): SessionToolCall[] {
  const calls: SessionToolCall[] = [];
  const byId = new Map<string, SessionToolCall>();
  /** Calls without an id end in the order in which they began. */
  const open = new Map<string, SessionToolCall[]>();

  const begin = (node: ActivityNode) => {
    const call = toSessionToolCall(node);
    calls.push(call);
    return call;
  };
  // Walks from the last run to the first without changing the caller's array. Within a run the
  // nodes keep their order, on which the pairing relies.
  for (const { nodes } of runs.toReversed()) {
    for (const node of nodes) {
      if (node.kind !== 'activity' || node.activityType !== 'tool') continue;
      const { runId, toolCallId, status } = node;
      if (toolCallId) {
        // The run is part of the key, so the same call id in two runs stays two calls.
        const key = `${runId}:${toolCallId}`;
        const known = byId.get(key);
        if (known) mergeToolCallNode(known, node);
        else byId.set(key, begin(node));
        continue;
      }
      const waiting = open.get(toolCallPairKey(node)) ?? [];
      if (OPEN_TOOL_STATUSES.has(status)) {
        open.set(toolCallPairKey(node), waiting);
        waiting.push(begin(node));
        continue;
      }
      // After two pending nodes with the same key, the first completed node goes to the call that
      // began first, the next one to the second. A node with a status in neither set, or a closing
      // one with nothing waiting, becomes a call of its own.
      const begun = CLOSING_TOOL_STATUSES.has(status) ? waiting.shift() : undefined;
      if (begun) mergeToolCallNode(begun, node);
      else begin(node);
    }
  }
  // Has to wait for the merging, because the names may stand in an output that came later than the
  // input.
  for (const call of calls) {
    if (skillCallKind(call) !== 'load') continue;
    call.skillNames = parseSkillNames([call.input, call.output].filter(Boolean).join('\n'));
  }
  return calls.sort(
    (one, other) => one.createdAt - other.createdAt || (one.id < other.id ? -1 : 1),
  );
}

/** Agents load skills and list them by calls of their own. */
export function skillCallKind({
  method,
  toolkitName,
}: Pick<SessionToolCall, 'method' | 'toolkitName'>): 'load' | 'list' | undefined {
  // The method is tried first, so it decides if both names match. "Load_Skill" and "load  skill"
  // both become "load skill".
  for (const name of [method, toolkitName]) {
    const words = name
      .trim()
      .toLowerCase()
      .replace(/[_\s]+/g, ' ');
    if (words === 'load skill') return 'load';
    if (words === 'list skills') return 'list';
  }
  return undefined;
}

/**
 * The first node fills either the input or the output, so a call first heard of at its end starts
 * with an empty input.
 */
function toSessionToolCall(node: ActivityNode): SessionToolCall {
  const { toolCallId, eventId, toolkitName, methodName, toolName, title, runId } = node;
  const isOpen = OPEN_TOOL_STATUSES.has(node.status);
  const text = toolCallNodeText(node, isOpen);
  const time = timeOfNode(node, SEQUENCE_ONLY);
  return {
    id: toolCallId || `tool-call:${eventId}`,
    toolkitName: toolkitName?.trim() || toolName?.trim() || translate('chat.timeline-tool'),
    method: methodName?.trim() || toolName?.trim() || title.trim(),
    input: isOpen ? text : '',
    output: isOpen ? '' : text,
    taskId: runId,
    agentName: node.agentName?.trim() ?? '',
    createdAt: time,
    updatedAt: time,
    skillNames: [],
    nodes: [node],
  };
}

function mergeToolCallNode(call: SessionToolCall, node: ActivityNode): void {
  const isOpen = OPEN_TOOL_STATUSES.has(node.status);
  const text = toolCallNodeText(node, isOpen);
  // The first input with any text stays, whereas outputs add up: "a" and then "b" give "a", an
  // empty line and "b". Empty texts add nothing.
  if (isOpen) call.input ||= text;
  else call.output = [call.output, text].filter(Boolean).join('\n\n');
  // A node that is older than those already merged can't move the time back.
  call.updatedAt = Math.max(call.updatedAt, timeOfNode(node, SEQUENCE_ONLY));
  call.agentName ||= node.agentName?.trim() ?? '';
  call.nodes.push(node);
}

/**
 * Tries the input or output first, then the detail. The title counts only for the two toolkit
 * steps; other nodes may end up with an empty text.
 */
function toolCallNodeText(node: ActivityNode, isOpen: boolean): string {
  const isToolkitStep =
    node.legacyStep === 'activate_toolkit' || node.legacyStep === 'deactivate_toolkit';
  return (
    (isOpen ? node.input : node.output)?.trim() ||
    node.detail?.trim() ||
    (isToolkitStep ? node.title.trim() : '')
  );
}

/**
 * The beginning and the end of a call must give the same key, hence the normalized names. An
 * agent's id goes before its name, and JSON keeps the parts apart whatever characters they
 * contain.
 */
const toolCallPairKey = perNode((node: ActivityNode) => {
  const { runId, agentId, agentName, toolkitName, toolName, methodName, title } = node;
  const names = [
    agentId || agentName,
    toolkitName || toolName || 'tool',
    methodName || toolName || title,
  ];
  return JSON.stringify([runId, ...names.map(normalizeToolkitName)]);
});
