/** The events of one call, the first of them first. */
export type CallEvents<Event> = [Event, ...Event[]];

/** What an event without a call's id says: that a call of this kind begins, or that one ends. */
export interface PairSign {
  kind: string;
  isBegin: boolean;
}

/** Pairs the begin of each tool call with its end. */
export class ToolCalls<Event> {
  private readonly byId = new Map<string, CallEvents<Event>>();
  private readonly open = new Map<string, CallEvents<Event>[]>();

  /**
   * Takes the call's id, if there is one. Without ids, the oldest call of a kind ends first. Returns the events
   * of the call so far; without a sign, only this.
   */
  add(event: Event, sign: string | PairSign | null): CallEvents<Event> {
    const begun = this.findBegun(sign);
    if (begun) {
      begun.push(event);
      return begun;
    }
    const call: CallEvents<Event> = [event];
    if (typeof sign === 'string') this.byId.set(sign, call);
    else if (sign?.isBegin) {
      const open = this.open.get(sign.kind);
      if (open) open.push(call);
      else this.open.set(sign.kind, [call]);
    }
    return call;
  }

  private findBegun(sign: string | PairSign | null): CallEvents<Event> | undefined {
    if (typeof sign === 'string') return this.byId.get(sign);
    if (!sign || sign.isBegin) return undefined;
    return this.open.get(sign.kind)?.shift();
  }
}
