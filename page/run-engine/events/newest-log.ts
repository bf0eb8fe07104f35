export interface LogLimits {
  count: number;
  bytes: number;
}

/** A place in the log; its entry may be exchanged. */
export interface Slot<Entry> {
  entry: Entry;
  readonly bytes: number;
}

/** Entries in their order, of which the newest are kept as far as they fit. */
export class NewestLog<Entry, Place extends Slot<Entry> = Slot<Entry>> {
  private readonly slots: Place[] = [];
  private bytes = 0;
  private published: readonly Entry[] | null = null;

  /** The same list until something changes. */
  get entries(): readonly Entry[] {
    this.published ??= this.slots.map(({ entry }) => entry);
    return this.published;
  }

  add(slot: Place): void {
    this.slots.push(slot);
    this.bytes += slot.bytes;
    this.published = null;
  }

  exchange(slot: Place, entry: Entry): void {
    slot.entry = entry;
    this.published = null;
  }

  remove(slot: Place): void {
    this.slots.splice(this.slots.indexOf(slot), 1);
    this.bytes -= slot.bytes;
    this.published = null;
  }

  /** Drops the oldest until the others fit, and returns what it dropped. */
  trim(limits: LogLimits): Place[] {
    let surplus = 0;
    for (const { bytes } of this.slots) {
      if (this.slots.length - surplus <= limits.count && this.bytes <= limits.bytes) break;
      this.bytes -= bytes;
      surplus += 1;
    }
    if (surplus > 0) this.published = null;
    return this.slots.splice(0, surplus);
  }
}
