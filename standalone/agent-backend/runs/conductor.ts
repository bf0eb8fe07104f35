import { type ChatRunRequest, type NextMessage, SESSION_BUSY } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { Refused } from '../../http/routes.ts';
import { sayDiskFailure } from '../../texts/disk-failures.ts';
import { say } from '../../texts/index.ts';
import { accountOf } from '../account.ts';
import { uploadPlayback } from './playback.ts';
import { Run, Stopped } from './run.ts';
import type { RunStore } from './run-store.ts';
import { Session } from './session.ts';

/** Carries out a run that has begun. Resolves if the run succeeded. */
export type Work = (run: Run) => Promise<void>;

/** Much longer than a page takes to reconnect. */
const FORGOTTEN_AFTER_MS = 10 * 60_000;

interface OpenSession {
  session: Session;
  /** In the order of their tasks. */
  runs: Run[];
  unfinishedRuns: number;
}

/** Keeps one stream for each session, and carries out its tasks one after the other. */
export class Conductor {
  private readonly sessions = new Map<string, OpenSession>();
  /** By session, even if it has ended: a run that was stopped takes a moment to end. */
  private readonly lastWork = new Map<string, Promise<void>>();

  constructor(
    private readonly runs: RunStore,
    private readonly work: Work,
  ) {}

  /** Starts a run, or returns the existing stream if the page has reconnected. */
  open(request: ChatRunRequest, authorization: string | null): Session {
    const known = this.runs.get(request.run_id);
    const current = this.sessions.get(request.project_id);
    if (current?.runs.some(({ id }) => id === request.run_id)) return current.session;
    if (known && !request.resume_request_id) {
      throw new Refused(409, {
        code: 'continuation_resume_required',
        message: say('This task was interrupted. Resume it to go on.'),
        interaction_type: 'continuation_clarification',
      });
    }

    // Two pages may have resumed it, and one of them was slow.
    if (known && known.status !== 'interrupted' && known.status !== 'pending') {
      throw new Refused(409, say('This task was not interrupted'));
    }

    // Another page was a moment earlier.
    if (this.isBusy(request.project_id) && current?.runs.some((run) => this.isAtWork(run))) {
      const message = say('Another task is at work in this session');
      throw new Refused(409, { code: SESSION_BUSY, message });
    }
    if (current) this.end(request.project_id);
    this.forgetUnread();
    const open = { session: new Session(), runs: [], unfinishedRuns: 0 };
    this.sessions.set(request.project_id, open);
    this.beginRun(open, request, authorization);
    return open.session;
  }

  /** Adds the next task to a session whose stream is open. */
  next(
    projectId: string,
    { question, task_id, attaches = [], project_context }: NextMessage,
    authorization: string | null,
  ): void {
    const open = this.sessions.get(projectId);
    const last = open?.runs.at(-1);
    if (!open || !last) throw new Refused(404, say('This session has no open task'));
    if (this.runs.get(task_id)) return;
    const request: ChatRunRequest = {
      ...last.request,
      question,
      task_id,
      run_id: task_id,
      attaches,
      project_context,
      resume_request_id: undefined,
    };
    this.beginRun(open, request, authorization ?? last.authorization);
  }

  /** Returns the session's run at work, or else its newest. Null if no stream is open. */
  runOf(projectId: string): Run | null {
    const runs = this.runsOf(projectId);
    return runs.find((run) => this.isAtWork(run)) ?? runs.at(-1) ?? null;
  }

  /** Those of the open stream, in the order of their tasks. Several browsers may have sent one each. */
  runsOf(projectId: string): readonly Run[] {
    return this.sessions.get(projectId)?.runs ?? [];
  }

  runById(runId: string): Run | null {
    for (const { runs } of this.sessions.values()) {
      const run = runs.find(({ id }) => id === runId);
      if (run) return run;
    }
    return null;
  }

  isBusy(projectId: string): boolean {
    return (this.sessions.get(projectId)?.unfinishedRuns ?? 0) > 0;
  }

  /** Resolves when none of the session's tasks is at work. */
  async whenIdle(projectId: string): Promise<void> {
    while (this.lastWork.has(projectId)) await this.lastWork.get(projectId);
  }

  /** One that was stopped or deleted may still take a moment to end. */
  private isAtWork({ id, signal }: Run): boolean {
    return !signal.aborted && this.runs.isUnfinished(id);
  }

  /** Forgets the session, and stops its tasks. */
  end(projectId: string, why: Stopped['why'] = 'cancelled'): void {
    const open = this.sessions.get(projectId);
    if (!open) return;
    this.sessions.delete(projectId);
    for (const run of open.runs) run.stop(why);
    open.session.end();
  }

  endAll(): void {
    for (const projectId of [...this.sessions.keys()]) this.end(projectId);
  }

  /** Stops all work for the account. Its tasks can be resumed, as after a restart. */
  interrupt(account: AccountId): void {
    for (const [projectId, { runs }] of [...this.sessions]) {
      const isOwn = runs.some(({ request }) => accountOf(request) === account);
      if (isOwn) this.end(projectId, 'interrupted');
    }
  }

  /**
   * Frees the memory of streams that no page reads any more. Their steps are also in the journals.
   */
  private forgetUnread(): void {
    for (const [projectId, { session, unfinishedRuns }] of this.sessions) {
      if (unfinishedRuns === 0 && session.unreadFor() > FORGOTTEN_AFTER_MS) this.end(projectId);
    }
  }

  private beginRun(open: OpenSession, request: ChatRunRequest, authorization: string | null): void {
    if (!this.runs.get(request.run_id)) this.runs.begin(request);
    const run = new Run(request, this.runs, open.session, authorization);
    open.runs.push(run);
    open.unfinishedRuns += 1;
    const { project_id } = request;
    const work = this.carryOut(run, open.runs.length > 1, this.lastWork.get(project_id))
      // For example because the disk is full. Other runs continue.
      .catch((error) => console.error(`The end of run ${run.id} was not written down:`, error))
      .then(() => {
        open.unfinishedRuns -= 1;
        if (this.lastWork.get(project_id) === work) this.lastWork.delete(project_id);
      });
    this.lastWork.set(project_id, work);
  }

  private async carryOut(run: Run, isNext: boolean, after?: Promise<void>): Promise<void> {
    // Waiting also lets the request that started the run be answered first.
    await after;
    try {
      run.signal.throwIfAborted();
      run.begin();
      if (isNext) run.step('new_task_state', { task_id: run.id, content: run.request.question });
      await this.work(run);
      run.finish('completed');
    } catch (error) {
      // A test has reset the backend in the meantime.
      if (!this.runs.get(run.id)) return;
      run.isEnding = true;
      if (run.isInterrupted) return run.finish('interrupted');
      if (!(error instanceof Stopped)) {
        console.error(`Run ${run.id} failed:`, error);
        const { message, settings } = error as Error & { settings?: 'models' };
        run.step('error', {
          message: sayDiskFailure(error) ?? message,
          retryable: true,
          settings,
        });
      } else if (error.why === 'skipped') {
        const { text } = run.draft;
        if (text) {
          const said = { content: `${text} …`, is_partial: true, ...run.draft.end() };
          run.step('agent_summary_end', said);
        }
        run.step('end', {
          message: '<summary>Task stopped</summary>The task was stopped by the user.',
        });
      }
      run.finish('cancelled');
    }
    uploadPlayback(run, this.runs).catch((error: Error) =>
      console.error(`The steps of run ${run.id} did not reach the cloud: ${error.message}`),
    );
  }
}
