import { randomUUID } from 'node:crypto';
import { basename, join, relative, sep } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { inParallel } from '#api/in-parallel.ts';
import { isReviewImagePath } from '#api/reviewed-files.ts';
import type { ArtifactManifest } from '#api/run-stream.ts';
import { isInside } from '#disk/inside.ts';
import { statsOf } from '../read-folders.ts';
import { CLEANING_MS } from '../running-programs.ts';
import { findIgnored } from '../versions/ignored-files.ts';
import { applyDifference } from './apply-difference.ts';
import { correctByCommits, type Difference } from './brought-files.ts';
import type { FileState, FolderCopies, FolderState } from './folder-copies.ts';
import { findHeadLogs, type HeadLog, type HeadMoves, readHeadMoves } from './head-logs.ts';
import {
  isSame,
  type KeptChange,
  type KeptChanges,
  type KeptFile,
  type OpenCalls,
} from './kept-changes.ts';

/** How long a first command waits for the copies. Other files are copied while it runs. */
const COPYING_MS = 5000;
/** A call that was stopped may take a moment to end. */
const ENDING_MS = CLEANING_MS + 2000;
/** Neither a user nor a model acts on the result of a call any sooner. */
const REACTION_MS = 150;

/** A file's times can be this much older than its change. */
const CLOCK_STEP_MS = 10;

const FILES_AT_ONCE = 16;

const UNKNOWN: KeptFile = {
  size: null,
  modifiedAt: 0,
  digest: null,
  isText: false,
  hasCopy: false,
};

const { compare } = new Intl.Collator();

interface Place {
  runId: string;
  folder: string;
  copies: FolderCopies;
  kept: KeptChanges;
}

interface Call {
  before: FolderState;
  began: number;
  /** The only file that it can have changed. */
  only: string | undefined;
  isCommand: boolean;
  /** As they were before a command. */
  headLogs: HeadLog[];
}

/**
 * Finds out what a run changes in its folder. Only what changes during its calls counts, and not
 * what others do in between. Failures cost the review, but never the work.
 */
export class RunChanges {
  private readonly changes: Map<string, KeptChange>;
  /** When the last call that has changed a file had ended. */
  private readonly changedAt = new Map<string, number>();
  private readonly calls = new Set<Promise<unknown>>();
  /** Those whose changes aren't kept yet. */
  private openCalls: OpenCalls = { atWorkSince: null };
  private keeping: Promise<unknown>;
  private isCut = false;

  constructor(
    private readonly place: Place,
    /** Call this when the run has ended. */
    readonly end: () => void,
  ) {
    const { kept, copies } = place;
    const { changes = new Map(), atWorkSince = null, until } = kept.read() ?? {};
    const names = atWorkSince === null ? null : kept.readNames();
    this.changes = changes;
    this.keeping = attempt(async () => {
      kept.create();
      this.noteCalls({ atWorkSince, until });
      if (atWorkSince === null) return;
      const { state, read } = await copies.look();
      await read;
      await this.keepLost(state, names, atWorkSince, until);
      if (this.calls.size === 0) this.noteEnd();
    });
  }

  /**
   * Call this when the model gets its task: then the folder is copied while the model thinks. Any
   * earlier, the task would wait for thousands of files.
   */
  copyAhead(): void {
    void attempt(() => this.place.copies.look());
  }

  /** Carries out a call. `target` is the only file that it changes, if that is known. */
  async during<Result>(
    act: () => Promise<Result>,
    target?: string,
    { isCommand = false } = {},
  ): Promise<Result> {
    const { runId, folder, copies, kept } = this.place;
    if (target !== undefined && !isInside(folder, target)) return act();
    const only = target && relative(folder, target).replaceAll(sep, '/');
    const before = await attempt(() => this.lookBefore(only));
    if (!before) return act();
    const findLogs = () => (isCommand ? findHeadLogs(folder, before.repositories) : []);
    const headLogs = (await attempt(findLogs)) ?? [];
    const call = { before, only, isCommand, headLogs, began: Date.now() };
    // Not awaited: the end of an earlier call would be noted over it.
    if (this.calls.size === 0) void attempt(() => this.noteBegin(call));
    const work = act();
    this.calls.add(work);
    try {
      return await work;
    } finally {
      this.calls.delete(work);
      const looking = copies.look(only, runId);
      const earlier = this.keeping;
      this.keeping = attempt(async () => {
        const headMoves = readHeadMoves(headLogs);
        const { state, read } = await looking;
        const ended = Date.now();
        await Promise.all([earlier, read]);
        if (kept.isWanted) await this.keepDifference(call, { state, headMoves, ended });
      });
      // What changes from now on is somebody else's. For a large folder, a busy computer takes longer
      // than anybody needs to change something. The model doesn't wait for that.
      const enough = copies.isLarge ? [patience(REACTION_MS)] : [];
      await Promise.race([looking.catch(() => {}), ...enough]);
    }
  }

  /** Call this when the program ends, and the run's calls with it. */
  interrupt(): void {
    const { atWorkSince, until = Date.now() } = this.openCalls;
    if (atWorkSince !== null) void attempt(() => this.noteCalls({ atWorkSince, until }));
  }

  /** Returns the files that the run has created or changed, except for those that are gone. */
  async manifest(): Promise<ArtifactManifest> {
    await Promise.race([Promise.allSettled(this.calls), patience(ENDING_MS)]);
    await this.keeping;
    const { folder } = this.place;
    const changes = [...this.changes.values()];
    const artifacts = changes.flatMap(({ path, before, after, isByproduct }) => {
      if (!after || isByproduct || isSame(before, after)) return [];
      return {
        artifact_id: `art-${randomUUID()}`,
        path: join(folder, path),
        filename: basename(path),
        relativePath: path,
        changeType: before ? 'modified' : 'generated',
        size: after.size ?? 0,
        modifiedAt: after.modifiedAt,
        uploadPolicy: 'agent_generated',
        localPathAvailable: true,
      };
    });
    const deleted_count = countDeleted(changes);
    return { artifacts, deleted_count, scan_status: 'complete', truncated: this.isCut };
  }

  private noteBegin({ before, began }: Call): void {
    const { kept } = this.place;
    const { atWorkSince } = this.openCalls;
    if (atWorkSince !== null) {
      // What an earlier call has changed isn't kept yet, and the program may end before it is.
      this.noteCalls({ atWorkSince });
      return;
    }
    if (before.isCut) kept.forgetNames();
    else kept.keepNames(before.files.keys());
    this.noteCalls({ atWorkSince: began - CLOCK_STEP_MS });
  }

  private noteEnd(): void {
    this.noteCalls({ atWorkSince: null });
    this.place.kept.forgetNames();
  }

  private noteCalls(calls: OpenCalls): void {
    this.openCalls = calls;
    const { kept, folder } = this.place;
    kept.add({ ...calls, folder });
  }

  private async lookBefore(only: string | undefined): Promise<FolderState> {
    const { copies } = this.place;
    const { state, read } = await copies.look(only);
    await (only === undefined ? Promise.race([copies.copied, patience(COPYING_MS)]) : read);
    return state;
  }

  private async keepDifference(
    call: Call,
    { state, headMoves, ended }: { state: FolderState; headMoves: HeadMoves[]; ended: number },
  ): Promise<void> {
    const { before, only } = call;
    const { runId, folder, copies } = this.place;
    const hasVanished = call.isCommand && state.isMissing && !before.isMissing;
    const isDeleted = hasVanished && (await copies.isDeleted());
    const after = isDeleted ? { ...state, files: new Map<string, FileState>() } : state;
    const isCut = before.isCut || after.isCut;
    this.isCut ||= isCut;
    const differences = new Map<string, Difference>();
    for (const path of only === undefined ? pathsOfChanged(before, after) : [only]) {
      const old = before.files.get(path) ?? null;
      const now = after.files.get(path) ?? null;
      if (isSame(old, now)) continue;
      if (now?.writer && now.writer !== runId) continue;
      // In a list that is cut, a file can be missing though it exists.
      const wasThere = isCut && !old && now && now.changedAt < call.began;
      const isThere = isCut && !now && (await statsOf(join(folder, path)));
      if (wasThere || isThere) continue;
      differences.set(path, [old, now]);
    }
    for (const moves of headMoves) {
      const place = { folder, copies, before: before.files };
      await attempt(() => correctByCommits(differences, moves, place));
    }
    const found: KeptChange[] = [];
    await inParallel(differences, FILES_AT_ONCE, async ([path, difference]) => {
      found.push(await this.changeOf(path, difference, call));
      this.changedAt.set(path, ended);
    });
    // The disk names them in any order, but users read the list.
    found.sort((one, other) => compare(one.path, other.path));
    this.put(call.isCommand ? await this.markByproducts(found) : found);
    if (this.calls.size === 0) this.noteEnd();
  }

  private async changeOf(
    path: string,
    [old, now]: Difference,
    { began, only }: Call,
  ): Promise<KeptChange> {
    const known = this.changes.get(path);
    const isOwn = known && (began < (this.changedAt.get(path) ?? 0) || isSame(known.after, old));
    const before = isOwn
      ? known.before
      : await this.withoutOthers(known, await this.keepFile(path, old));
    const isByTool = only !== undefined || known?.isByTool;
    return { path, before, after: await this.keepFile(path, now), isByTool };
  }

  /** Tests and builds leave many files that nobody wants to review. */
  private async markByproducts(changes: KeptChange[]): Promise<KeptChange[]> {
    const isNew = ({ path, before }: KeptChange) => !before && !this.changes.has(path);
    const made = changes.filter(isNew).map(({ path }) => path);
    const ignored = await findIgnored(this.place.folder, made);
    return changes.map((change) => {
      const known = this.changes.get(change.path);
      const isByproduct = known ? known.isByproduct : ignored.has(change.path);
      return isByproduct ? { ...change, isByproduct } : change;
    });
  }

  private put(changes: KeptChange[]): void {
    for (const change of changes) this.changes.set(change.path, change);
    this.place.kept.add(...changes);
  }

  /**
   * Returns the original of a file that the run changes again after somebody else did. Their part is
   * added to it, and so isn't shown as the run's.
   */
  private async withoutOthers(
    known: KeptChange | undefined,
    found: KeptFile | null,
  ): Promise<KeptFile | null> {
    if (!known?.after || !found) return found;
    if (!known.before) return null;
    const { kept } = this.place;
    const [original, left, changed] = await Promise.all(
      [known.before, known.after, found].map((file) => (file.isText ? kept.readCopy(file) : null)),
    );
    if (!original || !left || !changed) return found;
    const merged = await applyDifference([left, changed], original);
    // They have changed the same lines, or very many.
    if (!merged) return known.before;
    return kept.keepFile({ ...found, size: merged.length }, merged);
  }

  private async keepFile(path: string, file: Difference[number]): Promise<KeptFile | null> {
    if (!file) return null;
    const { size, modifiedAt, digest, isText } = file;
    const isShown = digest !== null && (isText || isReviewImagePath(path));
    const read = () => ('bytes' in file ? file.bytes : this.place.copies.read(path, file));
    const bytes = isShown ? await read() : null;
    return this.place.kept.keepFile({ size, modifiedAt, digest, isText }, bytes);
  }

  /**
   * The program ended during a call. What has changed from then on counts as the call's, if need be
   * until now. `names` are the files that were there before.
   */
  private async keepLost(
    { files, isCut }: FolderState,
    names: ReadonlySet<string> | null,
    since: number,
    until = Number.POSITIVE_INFINITY,
  ): Promise<void> {
    const found: KeptChange[] = [];
    const originalOf = (path: string, wasThere: boolean) => {
      const known = this.changes.get(path);
      return known ? known.before : wasThere ? UNKNOWN : null;
    };
    for (const [path, now] of files) {
      const known = this.changes.get(path);
      if (now.changedAt < since || now.changedAt > until) continue;
      if (known && isSame(known.after, now)) continue;
      const before = originalOf(path, names?.has(path) ?? now.createdAt < since);
      const after = await this.keepFile(path, now);
      found.push({ path, before, after, isByTool: known?.isByTool });
    }
    // Whoever has deleted a file of the run, it isn't its result any more.
    const own = [...this.changes.values()].filter(({ before, after }) => !before && after);
    for (const path of new Set([...(names ?? []), ...own.map((change) => change.path)])) {
      if (isCut || files.has(path)) continue;
      // It may only have become one that isn't listed.
      if (await statsOf(join(this.place.folder, path))) continue;
      found.push({ path, before: originalOf(path, true), after: null });
    }
    this.put(await this.markByproducts(found));
  }
}

/** What hasn't changed is the same object in both. */
function pathsOfChanged({ files: before }: FolderState, { files: after }: FolderState): string[] {
  const paths: string[] = [];
  for (const path of before.keys()) if (!after.has(path)) paths.push(path);
  for (const [path, file] of after) if (before.get(path) !== file) paths.push(path);
  return paths;
}

/** A file that was only moved or renamed is among the new ones already. */
function countDeleted(changes: KeptChange[]): number {
  /** By size, because a command can move thousands of files. */
  const arrived = new Map<number | null, KeptFile[]>();
  for (const { before, after, isByproduct } of changes) {
    if (before || !after || isByproduct) continue;
    const alike = arrived.get(after.size);
    if (alike) alike.push(after);
    else arrived.set(after.size, [after]);
  }
  return changes.filter(({ before, after }) => {
    if (!before || after) return false;
    const alike = arrived.get(before.size) ?? [];
    const place = alike.findIndex((one) => isSame(before, one));
    if (place >= 0) alike.splice(place, 1);
    return place < 0;
  }).length;
}

const patience = (ms: number) => wait(ms, undefined, { ref: false });

async function attempt<Result>(work: () => Promise<Result> | Result): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    console.error("A task's changes can't be kept completely:", error);
  }
}
