import { closeSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { appendLine } from './append-line.ts';

/** Records of one kind, by id. */
export interface Table<Item> {
  get(id: string | number): Item | undefined;
  all(): Item[];
  /** The record is on disk when this returns. */
  put(id: string | number, item: Item): Item;
  remove(id: string | number): void;
}

/** A change to one record. Without an item, the record was removed. */
type Change = [table: string, id: string, item?: unknown];

const COUNTERS = 'counters';
/** Changes that the file may hold beyond the records themselves before it is written anew. */
const SPARE_CHANGES = 10_000;

/**
 * Keeps records in memory, and every change as one line of a file. Acknowledged changes survive a
 * crash at any moment; an incomplete last line is ignored.
 */
export class Records {
  private readonly tables = new Map<string, Map<string, unknown>>();
  private descriptor: number;
  private spareChanges = 0;

  constructor(private readonly file: string) {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    for (const [name, id, item] of readChanges(file)) this.change(name, id, item);
    this.descriptor = this.writeAnew();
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
      remove: (id) => {
        if (items.has(String(id))) this.store([name, String(id)]);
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
      const numbers = items.map(({ id }) => Number(id)).filter(Number.isInteger);
      this.change(COUNTERS, name, Math.max(0, ...numbers));
    }
    closeSync(this.descriptor);
    this.descriptor = this.writeAnew();
  }

  close(): void {
    closeSync(this.descriptor);
  }

  private itemsOf(name: string): Map<string, unknown> {
    let items = this.tables.get(name);
    if (!items) {
      items = new Map();
      this.tables.set(name, items);
    }
    return items;
  }

  private change(name: string, id: string, item: unknown): void {
    if (item === undefined) this.itemsOf(name).delete(id);
    else this.itemsOf(name).set(id, item);
  }

  private store(change: Change): void {
    appendLine(this.descriptor, JSON.stringify(change));
    this.change(...(change as [string, string, unknown]));
    this.spareChanges += 1;
    if (this.spareChanges < SPARE_CHANGES + this.size()) return;
    closeSync(this.descriptor);
    this.descriptor = this.writeAnew();
  }

  private size(): number {
    let size = 0;
    for (const items of this.tables.values()) size += items.size;
    return size;
  }

  /** Puts the records as they are in place of their history, and opens the file for the next change. */
  private writeAnew(): number {
    const lines: string[] = [];
    for (const [name, items] of this.tables) {
      for (const [id, item] of items) lines.push(`${JSON.stringify([name, id, item])}\n`);
    }
    // Flushed, because a power cut right after the renaming could leave an empty file.
    writeFileSync(`${this.file}.new`, lines.join(''), { mode: 0o600, flush: true });
    renameSync(`${this.file}.new`, this.file);
    this.spareChanges = 0;
    return openSync(this.file, 'a', 0o600);
  }
}

function readChanges(file: string): Change[] {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
  const lines = text.split('\n');
  // The last part is empty, or an incomplete line from when the program was killed.
  lines.pop();
  return lines.map((line) => JSON.parse(line) as Change);
}
