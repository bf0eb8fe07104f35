import { closeSync, mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { appendLine, openLines, readWholeLines, replaceLines } from './append-line.ts';
import { keepDamagedCopy } from './damaged-copy.ts';

/** Records of one kind, by id. */
export interface Table<Item> {
  get(id: string | number): Item | undefined;
  all(): Item[];
  /** The record is on disk when this returns. If the disk refuses it, this throws and nothing has changed. */
  put(id: string | number, item: Item): Item;
  /** The same for what has happened in any case: a full disk gets it with the next record that fits. */
  note(id: string | number, item: Item): Item;
  remove(id: string | number): void;
  removeWhere(matches: (item: Item) => boolean): void;
}

/** A change to one record. Without an item, the record was removed. */
type Change = [table: string, id: string, item?: unknown];

const COUNTERS = 'counters';
/** How many outdated changes the file may contain before it is compacted. */
const MAXIMUM_OUTDATED = 10_000;
/** Users often delete several things in a row. */
const ERASED_AFTER_MS = 1000;

/**
 * Keeps records in memory, and every change as one line of a file. Acknowledged changes survive a
 * crash at any moment; an incomplete last line is ignored.
 */
export class Records {
  private readonly tables = new Map<string, Map<string, unknown>>();
  private descriptor: number | null = null;
  private outdated = 0;
  /** Lines for which the disk had no room. */
  private unwritten: string[] = [];
  private erasing: NodeJS.Timeout | undefined;
  private readonly copy: Records | null;

  constructor(
    private readonly file: string,
    /**
     * Tables on whose records others depend. They are kept in a second file too, because a damaged line
     * would otherwise cost all that belongs to its record.
     */
    private readonly copied: readonly string[] = [],
  ) {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    let isCut = false;
    const noteCut = () => {
      isCut = true;
    };
    const lines = [...readWholeLines(file, noteCut)];
    const changes = lines.map(parseChange).filter((change) => change !== null);
    for (const change of changes) this.change(...change);
    const hasDamage = changes.length < lines.length;
    this.copy = copied.length > 0 ? new Records(`${file}-copy`) : null;
    // A whole file is always right: an earlier version may have deleted records without the copy.
    if (hasDamage || isCut || lines.length === 0) this.restoreFromCopy();
    // A counter may be among what was lost. Counting from 1 again would replace other records.
    if (hasDamage || isCut) for (const name of [...this.tables.keys()]) this.countOn(name);
    // Deleted records don't stay on the disk.
    const isOutdated = this.unwritten.length > 0 || lines.length > this.size();
    if (hasDamage || isOutdated) this.tryToCompact({ hasDamage });
    this.descriptor ??= openLines(file);
    this.renewCopy();
  }

  /** The same name always returns the same table. */
  table<Item>(name: string): Table<Item> {
    const items = this.itemsOf(name) as Map<string, Item>;
    return {
      get: (id) => items.get(String(id)),
      all: () => [...items.values()],
      put: (id, item) => {
        this.store([name, String(id), item]);
        return item;
      },
      note: (id, item) => {
        this.storeOrRemember([name, String(id), item]);
        return item;
      },
      remove: (id) => {
        if (items.has(String(id))) this.store([name, String(id)]);
      },
      removeWhere: (matches) => {
        for (const [id, item] of items) if (matches(item)) this.store([name, id]);
      },
    };
  }

  /** Returns a number that no record in this table has ever had. */
  nextId(name: string): number {
    const counters = this.table<number>(COUNTERS);
    return counters.put(name, (counters.get(name) ?? 0) + 1);
  }

  /** Deletes everything and starts with these records, listed by table. */
  reset(seed: Record<string, { id: string | number }[]> = {}): void {
    for (const items of this.tables.values()) items.clear();
    for (const [name, items] of Object.entries(seed)) {
      for (const item of items) this.change(name, String(item.id), item);
      this.countOn(name);
    }
    this.compact();
    this.renewCopy();
  }

  /**
   * Call this when the user has deleted something, because the file still has the lines in which it was
   * stored. If the program ends before they are gone, the next start removes them.
   */
  eraseRemoved(): void {
    clearTimeout(this.erasing);
    this.erasing = setTimeout(() => this.tryToCompact(), ERASED_AFTER_MS).unref();
    this.copy?.eraseRemoved();
  }

  close(): void {
    clearTimeout(this.erasing);
    this.copy?.close();
    if (this.descriptor !== null) closeSync(this.descriptor);
    this.descriptor = null;
  }

  private itemsOf(name: string): Map<string, unknown> {
    let items = this.tables.get(name);
    if (!items) {
      items = new Map();
      this.tables.set(name, items);
    }
    return items;
  }

  private change(name: string, id: string, item?: unknown): void {
    if (item === undefined) this.itemsOf(name).delete(id);
    else this.itemsOf(name).set(id, item);
  }

  /** Makes the next number of a table higher than those of its records. */
  private countOn(name: string): void {
    if (name === COUNTERS) return;
    let highest = this.table<number>(COUNTERS).get(name) ?? 0;
    for (const id of this.itemsOf(name).keys()) {
      if (Number.isInteger(Number(id))) highest = Math.max(highest, Number(id));
    }
    this.change(COUNTERS, name, highest);
  }

  private store(change: Change): void {
    if (this.descriptor === null) throw new Error('The records are closed');
    appendLine(this.descriptor, [...this.unwritten, JSON.stringify(change)].join('\n'));
    this.unwritten = [];
    this.change(...change);
    if (this.copied.includes(change[0])) this.copy?.storeOrRemember(change);
    this.outdated += 1;
    if (this.outdated >= MAXIMUM_OUTDATED + this.size()) this.tryToCompact();
  }

  private storeOrRemember(change: Change): void {
    try {
      this.store(change);
    } catch {
      this.unwritten.push(JSON.stringify(change));
      this.change(...change);
    }
  }

  private restoreFromCopy(): void {
    for (const name of this.copied) {
      for (const [id, item] of this.copy?.itemsOf(name) ?? []) {
        const known = this.itemsOf(name).get(id);
        if (known !== undefined && !isNewer(item, known)) continue;
        this.change(name, id, item);
        // For a disk that has no room for a new file yet.
        this.unwritten.push(JSON.stringify([name, id, item]));
      }
    }
  }

  private renewCopy(): void {
    if (!this.copy) return;
    for (const name of this.copied) this.copy.tables.set(name, new Map(this.itemsOf(name)));
    this.copy.tryToCompact();
  }

  private size(): number {
    let size = 0;
    for (const items of this.tables.values()) size += items.size;
    return size;
  }

  /** A disk without room for a second file keeps the old one, which is still good. */
  private tryToCompact({ hasDamage = false } = {}): void {
    try {
      if (hasDamage) keepDamagedCopy(this.file);
      this.compact();
    } catch {
      // The next attempt comes after as many changes.
      this.outdated = 0;
    }
  }

  /** Replaces the file by one that contains the records, but not their history. */
  private compact(): void {
    const lines: string[] = [];
    for (const [name, items] of this.tables) {
      for (const [id, item] of items) lines.push(JSON.stringify([name, id, item]));
    }
    this.descriptor = replaceLines(this.file, lines, this.descriptor);
    this.unwritten = [];
    this.outdated = 0;
  }
}

/** The damaged line may be that of the latest change. Not all records tell when they were changed. */
function isNewer(item: unknown, known: unknown): boolean {
  const { updated_at: time } = item as { updated_at?: string };
  const { updated_at: knownTime } = known as { updated_at?: string };
  return time !== undefined && knownTime !== undefined && time > knownTime;
}

/** A power cut can damage lines. Without this, one of them would make all records inaccessible. */
function parseChange(line: string): Change | null {
  try {
    const change = JSON.parse(line);
    return Array.isArray(change) ? (change as Change) : null;
  } catch {
    return null;
  }
}
