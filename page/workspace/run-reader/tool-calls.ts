/** The events of one call, the first of them first. */
export type CallEvents<Event> = [Event, ...Event[]];

/** What an event without a call's id says: that a call of this kind begins, or that one ends. */
export interface PairSign {
  kind: string;
  isBegin: boolean;
}

/**
 * Groups events by call, keyed by the call's first event. A sign is the call's id, if there is one. Without ids,
 * the oldest call of a kind ends first. An event without a sign stands alone.
 */
export function groupByCall<Event>(
  events: Iterable<Event>,
  readSign: (event: Event) => string | PairSign | null,
): Map<Event, CallEvents<Event>> {
  const calls = new Map<Event, CallEvents<Event>>();
  const byId = new Map<string, CallEvents<Event>>();
  const open = new Map<string, CallEvents<Event>[]>();
  for (const event of events) {
    const sign = readSign(event);
    let begun: CallEvents<Event> | undefined;
    if (typeof sign === 'string') begun = byId.get(sign);
    else if (sign && !sign.isBegin) begun = open.get(sign.kind)?.shift();
    if (begun) {
      begun.push(event);
      continue;
    }
    const call: CallEvents<Event> = [event];
    calls.set(event, call);
    if (typeof sign === 'string') byId.set(sign, call);
    else if (sign?.isBegin) {
      const others = open.get(sign.kind);
      if (others) others.push(call);
      else open.set(sign.kind, [call]);
    }
  }
  return calls;
}

/** Keeps the indentation of the first line, which matters in tables and code. */
export function trimBlankLines(text: string): string {
  return text.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd();
}
