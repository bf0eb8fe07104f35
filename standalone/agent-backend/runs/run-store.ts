import { existsSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatRunRequest, FollowUpRequest, RunListQuery, RunRecord } from '#api/backend.ts';
import type { ArtifactManifest, RunEvent, RunStatus } from '#api/run-stream.ts';
import type { AccountId } from '#api/user.ts';
import { removeWithDamagedCopies } from '#disk/damaged-copy.ts';
import { accountFolderName, safeId } from '#disk/folder-names.ts';
import type { Records } from '#disk/records.ts';
import { accountOf } from '../account.ts';
import { KeptChanges } from '../changes/kept-changes.ts';
import { type Follower, Journal } from './journal.ts';

const UNFINISHED = new Set<RunStatus>(['pending', 'running', 'waiting_for_user']);

const NO_FILES: ArtifactManifest = { artifacts: [], scan_status: 'complete', truncated: false };

/** What the user sent to start a run. */
export interface UserMessage {
  question: string;
  /** The paths of the user's attachments. */
  attaches?: string[];
}

/** A run as it is stored, without any secrets. */
export interface StoredRun extends RunRecord, UserMessage {
  space_id?: string;
  /** Missing in runs from before accounts were told apart. */
  account?: AccountId;
  /** Only in older records. */
  answer?: string;
}

export class RunStore {
  private readonly journals = new Map<string, Journal>();
  private readonly followers = new Set<Follower>();
  private readonly table;
  private readonly manifests;

  constructor(
    records: Records,
    private readonly folder: string,
  ) {
    this.table = records.table<StoredRun>('runs');
    this.manifests = records.table<ArtifactManifest>('manifests');
    for (const run of this.table.all()) if (UNFINISHED.has(run.status)) this.endCutOff(run);
  }

  /** Notes how a run stands that was in progress when the program ended. */
  private endCutOff(run: StoredRun): void {
    const lastSign = statSync(this.journalOf(run.run_id), { throwIfNoEntry: false })?.mtimeMs;
    const journal = this.readableJournal(run);
    if (!journal) {
      this.update(run.run_id, { status: 'interrupted' });
      return;
    }
    const { status, workedMs, endedAt } = lastAttempt(journal, (lastSign ?? 0) / 1000);
    if (status === 'interrupted') {
      const payload = { reason: 'The application was closed', interrupted_at: endedAt };
      journal.note({ event_type: 'run.interrupted', payload });
    } else {
      if (status === 'completed') journal.note({ event_type: 'run.completed', payload: {} });
      rmSync(this.workLogOf(run.run_id), { force: true });
    }
    journal.close();
    const total_attempt_elapsed_ms = (run.total_attempt_elapsed_ms ?? 0) + workedMs;
    this.update(run.run_id, { status, total_attempt_elapsed_ms });
  }

  get(runId: string): StoredRun | undefined {
    return this.table.get(runId);
  }

  isUnfinished(runId: string): boolean {
    const run = this.table.get(runId);
    return run !== undefined && UNFINISHED.has(run.status);
  }

  /** Stores only part of the request, because it contains keys. */
  begin(request: ChatRunRequest) {
    const { run_id, space_id, project_id, question, attaches } = request;
    const now = Date.now() / 1000;
    this.table.put(run_id, {
      run_id,
      space_id,
      project_id,
      account: accountOf(request),
      question,
      attaches,
      version: 0,
      status: 'pending',
      created_at: now,
      updated_at: now,
      origin: 'local',
      resume_blocked_reason: null,
      latest_attempt: { attempt_number: 1, status: 'pending' },
      total_attempt_elapsed_ms: 0,
    });
  }

  /** Nothing is lost if a full disk gets this later: the journal tells how the run stands. */
  update(runId: string, change: Partial<StoredRun>): StoredRun {
    const run = this.table.get(runId);
    if (!run) throw new Error(`There is no run ${runId}`);
    const version = this.version(run);
    const updated = { ...run, ...change, version, updated_at: Date.now() / 1000 };
    if (change.status && updated.latest_attempt) {
      updated.latest_attempt = { ...updated.latest_attempt, status: change.status };
    }
    return this.table.note(runId, updated);
  }

  /** The files that the run created or changed. */
  manifest(runId: string): ArtifactManifest {
    return this.manifests.get(runId) ?? NO_FILES;
  }

  keepManifest(runId: string, manifest: ArtifactManifest): void {
    this.manifests.note(runId, manifest);
  }

  journal({ run_id, project_id }: Pick<StoredRun, 'run_id' | 'project_id'>): Journal {
    let journal = this.journals.get(run_id);
    if (!journal) {
      journal = new Journal(this.journalOf(run_id), { run_id, project_id });
      journal.follow((event, line) => {
        for (const follow of this.followers) follow(event, line);
      });
      this.journals.set(run_id, journal);
    }
    return journal;
  }

  /** Returns null if the system refuses to read it. Everything else works without it. */
  readableJournal(run: Pick<StoredRun, 'run_id' | 'project_id'>): Journal | null {
    try {
      return this.journal(run);
    } catch (error) {
      console.error(`The journal of run ${run.run_id} could not be opened:`, error);
      return null;
    }
  }

  /** Ends an interrupted run that won't be resumed. */
  cancel(run: StoredRun): void {
    const journal = this.readableJournal(run);
    journal?.note({ event_type: 'run.cancelled', payload: {} });
    journal?.close();
    rmSync(this.workLogOf(run.run_id), { force: true });
    this.update(run.run_id, { status: 'cancelled' });
  }

  /**
   * Tells the device that sent a message that it won't become a task. Devices follow the session's journals, and
   * the latest one will do.
   */
  tellWithdrawn({ project_id, source_command_id: command_id }: FollowUpRequest): void {
    const last = this.table.all().findLast((run) => run.project_id === project_id);
    if (!command_id || !last) return;
    const event = { event_type: 'admission.withdrawn', payload: { command_id } };
    this.readableJournal(last)?.note(event);
  }

  /** Reports every event of every run from now on. Returns a function that stops this. */
  follow(follower: Follower): () => void {
    this.followers.add(follower);
    return () => void this.followers.delete(follower);
  }

  /** Without an account, the host asks for the runs of all. */
  list({ project_id, status = [], limit = 100 }: RunListQuery, account: AccountId = null) {
    const found = this.table
      .all()
      .filter((run) => account === null || (run.account ?? account) === account)
      .filter((run) => !project_id || run.project_id === project_id)
      .filter((run) => status.length === 0 || status.includes(run.status))
      .sort((a, b) => b.updated_at - a.updated_at);
    const runs = found
      .slice(0, limit)
      .map(
        ({
          space_id: _space,
          account: _account,
          question: _question,
          answer: _answer,
          attaches: _files,
          ...run
        }) => ({
          ...run,
          version: this.version(run),
        }),
      );
    return { runs, has_more: found.length > limit };
  }

  /** What the agents of a run said to their models, so that an interrupted run can go on. */
  workLogOf(runId: string): string {
    return join(this.folder, `${runId}.work.jsonl`);
  }

  /** The folder for what a run has changed, with copies of the files. */
  changesOf(runId: string): string {
    return join(this.folder, `${runId}.changes`);
  }

  /** Those folders of all runs, newest first. */
  allChanges(): string[] {
    const newestFirst = this.table.all().sort((a, b) => b.updated_at - a.updated_at);
    return newestFirst.map(({ run_id }) => this.changesOf(run_id));
  }

  /** The pictures and long texts that tools have returned to a session's agents. */
  resultsOf(projectId: string, account: AccountId): string {
    return join(this.folder, 'pictures', accountFolderName(account), safeId(projectId));
  }

  /** The work logs of a session's runs that can still be resumed. */
  openWorkLogs(projectId: string): string[] {
    const runs = this.table.all().filter(({ project_id }) => project_id === projectId);
    return runs.map(({ run_id }) => this.workLogOf(run_id)).filter((file) => existsSync(file));
  }

  /** What a session's agent remembers from one run to the next. */
  sessionLogOf(projectId: string, account: AccountId): string {
    return join(this.folder, `${accountFolderName(account)}.${safeId(projectId)}.session.jsonl`);
  }

  /** The sessions of one Space, or of all. */
  sessions(spaceId?: string): string[] {
    const runs = this.table.all().filter(({ space_id }) => !spaceId || space_id === spaceId);
    return [...new Set(runs.map(({ project_id }) => project_id))];
  }

  /** The session's runs from before this one, newest first. */
  earlierRuns(projectId: string, runId: string): StoredRun[] {
    const all = this.table.all().filter(({ project_id }) => project_id === projectId);
    const index = all.findIndex(({ run_id }) => run_id === runId);
    return all.slice(0, Math.max(0, index)).reverse();
  }

  /** What the user has sent, in one session or in all of them. */
  messages(projectId?: string): UserMessage[] {
    return this.table.all().filter((run) => !projectId || run.project_id === projectId);
  }

  /** The paths of everything that the user attached, in one session or in all of them. */
  attachments(projectId?: string): string[] {
    return this.messages(projectId).flatMap(({ attaches = [] }) => attaches);
  }

  /** Deletes everything about the session's runs. None of them may be in progress. */
  removeSession(projectId: string): void {
    for (const { run_id, project_id, account = null } of this.table.all()) {
      if (project_id !== projectId) continue;
      rmSync(this.resultsOf(project_id, account), { recursive: true, force: true });
      removeWithDamagedCopies(this.sessionLogOf(project_id, account));
      this.remove(run_id);
    }
  }

  /** Deletes everything about a run that isn't in progress, but not what its session remembers. */
  remove(runId: string): void {
    this.journals.get(runId)?.discard();
    this.journals.delete(runId);
    removeWithDamagedCopies(this.journalOf(runId));
    removeWithDamagedCopies(this.workLogOf(runId));
    new KeptChanges(this.changesOf(runId)).remove();
    this.manifests.remove(runId);
    this.table.remove(runId);
  }

  /** Deletes the journals. The records are deleted elsewhere. */
  forget(): void {
    for (const journal of this.journals.values()) journal.discard();
    this.journals.clear();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private journalOf(runId: string): string {
    const account = this.table.get(runId)?.account;
    // The desktop window exports an account's journals from its folder.
    const folder = account ? join(this.folder, accountFolderName(account)) : this.folder;
    return join(folder, `${runId}.jsonl`);
  }

  /** The stored version is out of date while the journal is open. */
  private version({ run_id, version }: RunRecord): number {
    return this.journals.get(run_id)?.lastSequence ?? version;
  }
}

/**
 * Describes an attempt during which the program ended. If the user already had its result, the run
 * must not be resumed, because that would repeat its work. Times are in seconds.
 */
function lastAttempt(
  journal: Journal,
  lastSign: number,
): { status: RunStatus; workedMs: number; endedAt: number } {
  const events = journal.linesAfter(0).map((line) => JSON.parse(line) as RunEvent);
  const start = events.findLastIndex(({ event_type }) => event_type === 'run.attempt_started');
  // Without a start, the run never began or its journal was damaged.
  const attempt = events.slice(Math.max(0, start));
  const hasFailed = attempt.some(({ event_type }) => event_type === 'run.failed');
  const hasEnded = attempt.some(({ legacy_step }) =>
    /^(end|wait_confirm)$/.test(legacy_step ?? ''),
  );
  const [first, last] = [attempt[0]?.created_at ?? 0, attempt.at(-1)?.created_at ?? 0];
  const isOver = hasFailed || hasEnded || attempt.length === 0;
  const endedAt = isOver ? last : Math.max(last, lastSign);
  return {
    status: hasFailed ? 'failed' : hasEnded ? 'completed' : 'interrupted',
    workedMs: Math.round((endedAt - first) * 1000),
    endedAt,
  };
}
