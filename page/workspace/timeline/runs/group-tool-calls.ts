import type { ActivityNode } from '#page/run-engine/events/timeline/node.ts';

/** The events of one call, the first of them first. */
type CallEvents = [ActivityNode, ...ActivityNode[]];

/** What an event without a call's id says: that a call of this kind begins, or that one ends. */
export interface PairSign {
  kind: string;
  isBegin: boolean;
}

/**
 * Groups a run's tool events by call, keyed by the call's first event. Calls without an id end in the order
 * in which they began; an event without a sign is a call by itself.
 */
export function groupToolCalls(
  events: Iterable<ActivityNode>,
  readSign: (event: ActivityNode) => PairSign | null,
): Map<ActivityNode, CallEvents> {
  const calls = new Map<ActivityNode, CallEvents>();
  const byId = new Map<string, CallEvents>();
  const open = new Map<string, CallEvents[]>();
  for (const event of events) {
    const { toolCallId } = event;
    const sign = toolCallId ? null : readSign(event);
    const waiting = (sign && open.get(sign.kind)) ?? [];
    const begun = toolCallId ? byId.get(toolCallId) : !sign?.isBegin && waiting.shift();
    if (begun) {
      begun.push(event);
      continue;
    }
    const call: CallEvents = [event];
    calls.set(event, call);
    if (toolCallId) byId.set(toolCallId, call);
    if (sign?.isBegin) {
      waiting.push(call);
      open.set(sign.kind, waiting);
    }
  }
  return calls;
}
