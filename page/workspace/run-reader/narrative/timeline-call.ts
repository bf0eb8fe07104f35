/*
 * Brings tool invocations, activities and the agents' questions to the user into one shape, so
 * that they can be listed and summed up alike. The kind of the row decides which converter runs,
 * and rows that fit none give undefined. Questions need the most work, as their status and type
 * are translated and their title depends on what the user answered.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import type { ActivityNode, InteractionNode } from '#page/run-engine/events/index.ts';
import { classifyActionKind } from '../timeline/action-kind.ts';
import { invocationTitle, type ToolInvocation } from '../timeline/tool-invocation.ts';
import type { TraceRow } from '../timeline/trace-rows.ts';

/** Something that an agent did, or that it asked the user. */
export interface TimelineCall extends Omit<ToolInvocation, 'runId' | 'nodes'> {
  executor: 'toolkit' | 'human';
  /** What the user was asked for. */
  interactionFamily?: InteractionIntent;
  interactionId?: string;
}

/** Returns undefined for rows that are no calls. */
export function toTimelineCall(row: TraceRow): TimelineCall | undefined {
  if (row.kind === 'tool') return toolInvocationToCall(row.invocation);
  const { id, node } = row;
  if (node.kind === 'interaction') return interactionToCall(id, node);
  return node.kind === 'activity' && node.activityType !== 'agent'
    ? activityToCall(id, node)
    : undefined;
}

function toolInvocationToCall(invocation: ToolInvocation): TimelineCall {
  // The nodes are left out here, but runId stays on the object although the type doesn't show it.
  const { nodes, ...call } = invocation;
  const { status, subagentInvocation, subagentStatus, methodName, toolName } = call;
  // The status of a subagent goes before that of its call, so a completed call whose subagent is
  // running counts as running.
  return {
    ...call,
    title: invocationTitle(invocation),
    executor: 'toolkit',
    status: (subagentInvocation && subagentStatus) || status,
    methodName: methodName || toolName,
  };
}

function activityToCall(id: string, node: ActivityNode): TimelineCall {
  // The node is spread first, so that the row's id and the fallbacks below replace its own values.
  return {
    ...node,
    id,
    executor: 'toolkit',
    actionKind: classifyActionKind([node]),
    output: node.output || node.detail,
    methodName: node.methodName || node.toolName,
  };
}

/**
 * An expired question becomes timed_out, which isFailureStatus counts as a failure. An open one is
 * pending and so in progress.
 */
const CALL_STATUSES = {
  requested: 'pending',
  responded: 'completed',
  cancelled: 'cancelled',
  expired: 'timed_out',
} as const;

function interactionToCall(id: string, node: InteractionNode): TimelineCall {
  const { interactionType, status, prompt, response, agentName, stepId, interactionId } = node;
  // Interaction types missing from INTENTS count as questions.
  const interactionFamily = INTENTS.get(interactionType) ?? 'ask';
  return {
    id,
    agentName,
    stepId,
    interactionFamily,
    interactionId,
    executor: 'human',
    title: getInteractionCallTitle(node, interactionFamily),
    actionKind: 'message',
    status: CALL_STATUSES[status],
    input: prompt,
    output: response,
  };
}

type InteractionIntent = 'authorize' | 'choose' | 'ask';

const INTENTS = new Map<string, InteractionIntent>([
  ['approval', 'authorize'],
  ['credential_binding', 'authorize'],
  ['choice', 'choose'],
  ['selection', 'choose'],
  ['merge_conflict', 'choose'],
  ['diff_review', 'choose'],
]);

function getInteractionCallTitle(node: InteractionNode, intent: InteractionIntent): string {
  switch (node.status) {
    case 'requested':
      return translate('chat.timeline-input-required');
    case 'cancelled':
      return translate('chat.timeline-input-cancelled');
    case 'expired':
      return translate('chat.timeline-input-expired');
  }
  // Just answered interactions get here, because the other three statuses have returned above.
  switch (intent) {
    case 'authorize':
      return translate(
        isRefusal(node) ? 'chat.timeline-you-rejected' : 'chat.timeline-you-allowed',
      );
    case 'choose':
      return translate('chat.timeline-you-selected');
    case 'ask':
      return translate('chat.timeline-you-answered');
  }
}

const REFUSALS = new Set(['rejected', 'denied', 'reject', 'deny']);

/**
 * The whole text must match, apart from case and outer spaces: "Deny" is a refusal, "denied for
 * now" isn't. One refusing option id is enough. Without a response or options, the answer doesn't
 * count as a refusal.
 */
function isRefusal({ response = '', responseOptionIds = [] }: InteractionNode): boolean {
  return [response, ...responseOptionIds].some((text) => REFUSALS.has(text.trim().toLowerCase()));
}
