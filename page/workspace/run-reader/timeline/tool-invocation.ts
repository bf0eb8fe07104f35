import { formatToolTitle, normalizeToolToken, toolkitLabel } from '#page/run-engine/chat/index.ts';
import { type ActivityNode, isChatStep, type NoticeNode } from '#page/run-engine/events/index.ts';
import { isInProgressStatus } from '../run-status.ts';
import type { CallEvents, PairSign } from '../tool-calls.ts';
import { type ActionKind, classifyActionKind } from './action-kind.ts';
import { isSettled } from './merge-activities.ts';
import type { RunNodes } from './node-changes.ts';

/** Whichever event of a call tells these first is right. */
const TOLD_ONCE = [
  ...(['agentId', 'agentName', 'taskId', 'stepId', 'toolkitName', 'methodName'] as const),
  ...(['toolName', 'subagentInvocation', 'subagentType', 'subagentName'] as const),
  ...(['subagentAgentId', 'subagentTaskId', 'agentProvider', 'agentModel'] as const),
];
type ToldOnce = Pick<ActivityNode, (typeof TOLD_ONCE)[number]>;

/** One use of a tool, assembled from all its events. */
export interface ToolInvocation
  extends ToldOnce,
    Pick<ActivityNode, 'runId' | 'title' | 'status' | 'input' | 'output' | 'detail'>,
    Pick<ActivityNode, 'durationMs' | 'toolCallId' | 'subagentStatus'> {
  id: string;
  actionKind: ActionKind;
  nodes: readonly ActivityNode[];
  /** A notice about the call. */
  notice?: NoticeNode;
}

export function isToolNode(node: RunNodes[number]): node is ActivityNode {
  return (
    node.kind === 'activity' && (node.activityType === 'tool' || node.activityType === 'terminal')
  );
}

/** In the chat's steps, a call begins by activating its toolkit and ends by deactivating it. */
export function readToolkitSign(node: ActivityNode): string | PairSign | null {
  const { toolCallId, legacyStep, agentId, agentName, taskId, toolkitName, methodName, toolName } =
    node;
  if (toolCallId) return toolCallId;
  if (legacyStep !== 'activate_toolkit' && legacyStep !== 'deactivate_toolkit') return null;
  const names = [toolkitName, methodName || toolName, agentId || agentName, taskId];
  const [toolkit, method, ...caller] = names.map((name) => normalizeToolToken(name));
  if (!toolkit && !method) return null;
  const kind = [toolkit, method, ...caller].join(':');
  return { kind, isBegin: legacyStep === 'activate_toolkit' };
}

/** By the last event, with the number of events. */
const known = new WeakMap<ActivityNode, { count: number; invocation: ToolInvocation }>();

/** Takes the events of one call, in order. As long as none is new, the call is the same object. */
export function buildToolInvocation(all: CallEvents<ActivityNode>): ToolInvocation {
  const [first] = all;
  const last = all.at(-1) ?? first;
  const { runId, toolCallId } = first;
  const id = toolCallId ? `tool-call:${runId}:${toolCallId}` : `tool-event:${first.id}`;
  const before = known.get(last);
  if (before?.count === all.length && before.invocation.id === id) return before.invocation;
  const invocation = readInvocation(id, all);
  known.set(last, { count: all.length, invocation });
  return invocation;
}

function readInvocation(id: string, all: CallEvents<ActivityNode>): ToolInvocation {
  const durable = all.filter((node) => !isChatStep(node));
  const hasDurable = durable.length > 0;
  const nodes = hasDurable ? durable : all;
  const [first = all[0]] = nodes;
  const last = nodes.at(-1) ?? first;

  const firstOf = <Field extends keyof ActivityNode>(field: Field, among = nodes) =>
    among.find((node) => !isBlank(node[field]))?.[field];
  const lastOf = <Field extends keyof ActivityNode>(field: Field, among = nodes) =>
    among.findLast((node) => !isBlank(node[field]))?.[field];
  const begun = nodes.filter(isBegin);
  const ended = nodes.filter(isSettled);
  const input = firstOf('input') ?? (hasDurable ? undefined : firstOf('detail', begun));
  const output = lastOf('output') ?? (hasDurable ? undefined : lastOf('detail', ended));
  const said = [input, output].map((text) => text?.trim());
  const further = nodes.filter(({ detail }) => !said.includes(detail?.trim()));
  return {
    id,
    runId: first.runId,
    nodes,
    title: last.title || first.title,
    status: last.status,
    actionKind: classifyActionKind(nodes),
    input,
    output,
    detail: lastOf('detail', further),
    durationMs: lastOf('durationMs') ?? timeBetween(begun[0], ended.at(-1)),
    toolCallId: firstOf('toolCallId', all),
    subagentStatus: lastOf('subagentStatus'),
    ...(Object.fromEntries(TOLD_ONCE.map((field) => [field, firstOf(field)])) as ToldOnce),
  };
}

/**
 * The title in the user's language, which may have changed since the call was read. Events without a title
 * of their own name toolkit and method as code does.
 */
export function invocationTitle(invocation: ToolInvocation): string {
  const { title, toolkitName = '', methodName = '', agentName, nodes } = invocation;
  // What a command writes comes with the agent's name only.
  if (nodes[0]?.activityType === 'terminal' && title === agentName) {
    return toolkitLabel('Terminal Toolkit');
  }
  const isCode = title === `${toolkitName}.${methodName}`;
  return isCode ? formatToolTitle(toolkitName, methodName) : title;
}

function isBlank(value: unknown): boolean {
  return value === undefined || (typeof value === 'string' && value.trim() === '');
}

function isBegin({ phase, status }: ActivityNode): boolean {
  return (
    phase === 'requested' ||
    phase === 'started' ||
    phase === 'progress' ||
    isInProgressStatus(status)
  );
}

function timeBetween(begin?: ActivityNode, end?: ActivityNode): number | undefined {
  const time = Date.parse(end?.createdAt ?? '') - Date.parse(begin?.createdAt ?? '');
  return Number.isNaN(time) ? undefined : Math.max(0, time);
}
