import type { ChatRunRequest, NextMessage } from '#api/backend.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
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
  /** The request of the newest run. The next message only brings a new text. */
  request: ChatRunRequest;
  /** The newest run, which may have ended. */
  run: Run;
  /** All runs in this stream. A page that reconnects asks for the one that started it. */
  runIds: Set<string>;
  isBusy: boolean;
  /** Resolves when no run is in progress. */
  lastWork: Promise<void>;
}

/** Keeps one stream for each session, and carries out its tasks one after the other. */
export class Conductor {
  private readonly sessions = new Map<string, OpenSession>();

  constructor(
    private readonly runs: RunStore,
    private readonly work: Work,
  ) {}

  /** Starts a run, or returns the existing stream if the page has reconnected. */
  open(request: ChatRunRequest, authorization: string | null): Session {
    const known = this.runs.get(request.run_id);
    const current = this.sessions.get(request.project_id);
    if (current?.runIds.has(request.run_id)) return current.session;
    if (known && !request.resume_request_id) {
      throw new Refused(409, {
        code: 'continuation_resume_required',
        message: say('This task was interrupted. Resume it to go on.'),
        interaction_type: 'continuation_clarification',
      });
    }

    if (current) this.end(request.project_id);
    this.forgetUnread();
    const session = new Session();
    this.sessions.set(
      request.project_id,
      this.beginRun(session, { request, authorization }, new Set()),
    );
    return session;
  }

  /** Adds the next task to a session whose stream is open. */
  next(
    projectId: string,
    { question, task_id, attaches = [], project_context }: NextMessage,
  ): void {
    const open = this.sessions.get(projectId);
    if (!open) throw new Refused(404, say('This session has no open task'));
    if (this.runs.get(task_id)) return;
    const request: ChatRunRequest = {
      ...open.request,
      question,
      task_id,
      run_id: task_id,
      attaches,
      project_context,
      resume_request_id: undefined,
    };
    const next = this.beginRun(
      open.session,
      { request, authorization: open.run.authorization },
      open.runIds,
      open.lastWork,
    );
    this.sessions.set(projectId, next);
  }

  /** Returns the session's current or last run, or null if no stream is open. */
  runOf(projectId: string): Run | null {
    return this.sessions.get(projectId)?.run ?? null;
  }

  runById(runId: string): Run | null {
    for (const { run } of this.sessions.values()) if (run.id === runId) return run;
    return null;
  }

  isBusy(projectId: string): boolean {
    return this.sessions.get(projectId)?.isBusy ?? false;
  }

  /** Forgets the session, and cancels its current task. */
  end(projectId: string): void {
    const open = this.sessions.get(projectId);
    if (!open) return;
    this.sessions.delete(projectId);
    open.run.stop('cancelled');
    open.session.end();
  }

  endAll(): void {
    for (const projectId of [...this.sessions.keys()]) this.end(projectId);
  }

  /**
   * Frees the memory of streams that no page reads any more. Their steps are also in the journals.
   */
  private forgetUnread(): void {
    for (const [projectId, { session, isBusy }] of this.sessions) {
      if (!isBusy && session.unreadFor() > FORGOTTEN_AFTER_MS) this.end(projectId);
    }
  }

  private beginRun(
    session: Session,
    { request, authorization }: Pick<Run, 'request' | 'authorization'>,
    runIds: Set<string>,
    after?: Promise<void>,
  ): OpenSession {
    if (!this.runs.get(request.run_id)) this.runs.begin(request);
    const run = new Run(request, this.runs, session, authorization);
    const open: OpenSession = {
      session,
      request,
      run,
      runIds: runIds.add(run.id),
      isBusy: true,
      lastWork: this.carryOut(run, after)
        // For example because the disk is full. Other runs continue.
        .catch((error) => console.error(`The end of run ${run.id} was not written down:`, error))
        .then(() => {
          open.isBusy = false;
        }),
    };
    return open;
  }

  private async carryOut(run: Run, after?: Promise<void>): Promise<void> {
    // Waiting also lets the request that started the run be answered first.
    await after;
    try {
      run.signal.throwIfAborted();
      run.begin();
      if (after) run.step('new_task_state', { task_id: run.id, content: run.request.question });
      await this.work(run);
      run.finish('completed');
    } catch (error) {
      // A test has reset the backend in the meantime.
      if (!this.runs.get(run.id)) return;
      if (!(error instanceof Stopped)) {
        console.error(`Run ${run.id} failed:`, error);
        const { message, settings } = error as Error & { settings?: 'models' };
        run.step('error', { message, retryable: true, settings });
      } else if (error.why === 'skipped') {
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
