/**
 * An immutable list of event ids in order of arrival. Lists derived from one another share a table, so that
 * adding an id copies nothing.
 */
export class EventIds implements Iterable<string> {
  /** `positions` may also contain ids outside of the range from `first` to `end`. */
  private constructor(
    private readonly positions: Map<string, number>,
    private readonly first: number,
    private readonly end: number,
  ) {}

  static of(ids: Iterable<string> = []): EventIds {
    const positions = new Map<string, number>();
    for (const id of ids) if (!positions.has(id)) positions.set(id, positions.size);
    return new EventIds(positions, 0, positions.size);
  }

  get size(): number {
    return this.end - this.first;
  }

  has(id: string): boolean {
    const position = this.positions.get(id);
    return position !== undefined && position >= this.first && position < this.end;
  }

  add(id: string): EventIds {
    if (this.has(id)) return this;
    const isNewest = this.end === this.positions.size;
    // Another list has already extended the table, or the id was dropped before: start a table of our
    // own.
    if (!isNewest || this.positions.has(id)) return EventIds.of([...this, id]);
    this.positions.set(id, this.end);
    return new EventIds(this.positions, this.first, this.end + 1);
  }

  newest(count: number): EventIds {
    if (this.size <= count) return this;
    const shorter = new EventIds(this.positions, this.end - count, this.end);
    // Copy now and then, so that dropped ids don't stay in memory.
    return shorter.first > count ? EventIds.of(shorter) : shorter;
  }

  *[Symbol.iterator](): Iterator<string> {
    for (const [id, position] of this.positions) {
      if (position >= this.end) return;
      if (position >= this.first) yield id;
    }
  }
}
