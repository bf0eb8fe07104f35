export interface LogLimits {
  count: number;
  bytes: number;
}

/** A slot of the log, whose entry can be replaced. */
export interface Slot<Entry> {
  entry: Entry;
  readonly bytes: number;
}

/** An ordered log that keeps only the newest entries within its limits. */
export class NewestLog<Entry> {
  private readonly slots: Slot<Entry>[] = [];
  private bytes = 0;
  private published: readonly Entry[] | null = null;

  /** Returns the same list until something changes. */
  get entries(): readonly Entry[] {
    this.published ??= this.slots.map(({ entry }) => entry);
    return this.published;
  }

  add(slot: Slot<Entry>): void {
    this.slots.push(slot);
    this.bytes += slot.bytes;
    this.published = null;
  }

  get last(): Slot<Entry> | undefined {
    return this.slots.at(-1);
  }

  remove(slot: Slot<Entry>): void {
    this.slots.splice(this.slots.indexOf(slot), 1);
    this.bytes -= slot.bytes;
    this.published = null;
  }

  /** Drops the oldest entries until the rest fits, and returns them. */
  trim(limits: LogLimits): Slot<Entry>[] {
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
