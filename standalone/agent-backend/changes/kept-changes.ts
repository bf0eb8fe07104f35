import { closeSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LineCounts } from '#api/line-counts.ts';
import { appendLine, openLines, readWholeLines } from '#disk/append-line.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { digestOf, RunCopies } from './run-copies.ts';

/** A file before or after a run's work. */
export interface KeptFile {
  /** Null if it is unknown. */
  size: number | null;
  modifiedAt: number;
  /** Null if nobody has read it. */
  digest: string | null;
  isText: boolean;
  hasCopy: boolean;
}

/** Null where there is no such file. */
export interface KeptChange {
  path: string;
  before: KeptFile | null;
  after: KeptFile | null;
  /** Whether Git ignores the file, and only commands have made it. Users don't review those. */
  isByproduct?: boolean;
  /**
   * Whether a tool has changed exactly this file. While a command runs, the user may change any file, and that
   * counts as the command's work.
   */
  isByTool?: boolean;
}

/** Since when calls have been changing files. What a call does is only known once it has ended. */
export interface OpenCalls {
  atWorkSince: number | null;
  /** When they ended with the program. Unknown if it was killed. */
  until?: number;
  /** Missing in older lines. */
  folder?: string;
}

type Line = KeptChange | OpenCalls;

/** By path. Null where they can't be counted. */
export type CountedLines = Record<string, LineCounts | null>;

interface KeptCounts {
  /** Identifies the changes whose lines were counted. */
  of: string;
  lines: CountedLines;
}

/** For the copies of one run. */
const MOST_BYTES = 500_000_000;

/** What a run has changed, with copies of what the review shows, in a folder of its own. */
export class KeptChanges {
  private size = 0;
  private readonly copies;

  constructor(private readonly folder: string) {
    this.copies = new RunCopies(folder);
  }

  /** Call this before anything is added. */
  create(): void {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    this.copies.create();
  }

  remove(): void {
    this.copies.remove();
    rmSync(this.folder, { recursive: true, force: true });
  }

  /** False if the session was deleted. */
  get isWanted(): boolean {
    return existsSync(this.folder);
  }

  /** Returns null if nothing was kept of the run. */
  read(): ({ changes: Map<string, KeptChange> } & OpenCalls) | null {
    if (!existsSync(this.list)) return null;
    const changes = new Map<string, KeptChange>();
    let open: OpenCalls = { atWorkSince: null };
    for (const json of readWholeLines(this.list)) {
      const line = readLine(json);
      if (!line) continue;
      if ('atWorkSince' in line) open = line;
      else changes.set(line.path, line);
    }
    return { changes, ...open };
  }

  /** Later changes replace earlier ones of the same file. */
  add(...lines: Line[]): void {
    if (lines.length === 0) return;
    const descriptor = openLines(this.list);
    try {
      appendLine(descriptor, lines.map((line) => JSON.stringify(line)).join('\n'));
    } finally {
      closeSync(descriptor);
    }
  }

  /**
   * Keeps which files there are before a call. If the program ends during it, nothing else tells
   * edited files from new ones, or what was deleted.
   */
  keepNames(paths: Iterable<string>): void {
    writeFileSync(this.names, JSON.stringify([...paths]), { mode: 0o600 });
  }

  forgetNames(): void {
    rmSync(this.names, { force: true });
  }

  /** Returns null if they are unknown. */
  readNames(): Set<string> | null {
    try {
      return new Set(JSON.parse(readFileSync(this.names, 'utf8')));
    } catch {
      return null;
    }
  }

  /** Keeps a copy if it is given and there is room for it. */
  async keepFile(file: Omit<KeptFile, 'hasCopy'>, bytes: Buffer | null): Promise<KeptFile> {
    if (!bytes || this.size + bytes.length > MOST_BYTES) return { ...file, hasCopy: false };
    const digest = digestOf(bytes);
    this.size += bytes.length;
    const hasCopy = await this.copies.add(digest, bytes).then(
      () => true,
      // For example because the disk is full.
      () => false,
    );
    return { ...file, digest, hasCopy };
  }

  /** Returns null without a copy, or if it is no longer kept. */
  async readCopy(file: KeptFile | null): Promise<Buffer | null> {
    return file?.hasCopy && file.digest ? this.copies.read(file.digest) : null;
  }

  /** The copies may go before the list does. Never rejects, because lines can be counted again. */
  async keepCounts(of: string, lines: CountedLines): Promise<void> {
    if (!this.isWanted) return;
    await writeWholeFile(this.counts, JSON.stringify({ of, lines })).catch((error) =>
      console.warn(`The counted lines of a review could not be kept: ${error.message}`),
    );
  }

  /** Returns null if these changes weren't counted yet. */
  readCounts(of: string): CountedLines | null {
    try {
      const counts: KeptCounts = JSON.parse(readFileSync(this.counts, 'utf8'));
      return counts.of === of ? counts.lines : null;
    } catch {
      return null;
    }
  }

  private get list(): string {
    return join(this.folder, 'changes.jsonl');
  }

  private get names(): string {
    return join(this.folder, 'names.json');
  }

  private get counts(): string {
    return join(this.folder, 'counts.json');
  }
}

/** A power cut can damage lines. */
function readLine(json: string): Line | null {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

/** Whether nothing has changed between the two. */
export function isSame(
  one: Omit<KeptFile, 'hasCopy' | 'isText'> | null,
  other: Omit<KeptFile, 'hasCopy' | 'isText'> | null,
): boolean {
  if (!one || !other) return one === other;
  if (one.digest && other.digest) return one.digest === other.digest;
  return one.size === other.size && one.modifiedAt === other.modifiedAt;
}
