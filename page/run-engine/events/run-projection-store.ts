import type { RunRecord } from '#api/backend.ts';
import { isSameJson } from '#page/foundation/json-value.ts';
import { isRunOrigin, type RunStatus } from './event-types.ts';
import { type CanonicalRunEvent, toIsoTime } from './run-event.ts';
import type { RunSummary, RunView } from './run-view.ts';
import { type Outcome, RunViewDraft } from './run-view-draft.ts';

/** Runs with these statuses continue only if they are resumed. */
const ENDED: readonly unknown[] = ['completed', 'failed', 'cancelled'];

/** The state of all projects' runs, from their journals and the backend's run lists. */
export class RunProjectionStore {
  private readonly projects = new Map<string, RunViewDraft>();
  private readonly subscribers = new Set<{ projectId: string; listener: () => void }>();

  getProject(projectId: string): RunView | null {
    return this.projects.get(projectId)?.publish() ?? null;
  }

  getRun(projectId: string, runId: string): RunSummary | null {
    return this.projects.get(projectId)?.run(runId) ?? null;
  }

  /** Returns the run that changed last. */
  getLatestRun(
    projectId: string,
    accepts: (run: RunSummary) => boolean = () => true,
  ): RunSummary | null {
    const runs = [...(this.getProject(projectId)?.runs.values() ?? [])].filter(accepts);
    return runs.reduce<RunSummary | null>(
      (latest, run) => (latest && latest.updatedAt >= run.updatedAt ? latest : run),
      null,
    );
  }

  apply(event: CanonicalRunEvent): Outcome {
    const outcome = this.project(event.projectId).apply(event);
    if (outcome !== 'ignored') this.notify(event.projectId);
    return outcome;
  }

  upsertRunSummaries(projectId: string, records: readonly RunRecord[]): void {
    const project = this.project(projectId);
    let hasChanged = false;
    for (const record of records) {
      if (record.project_id !== projectId) continue;
      const known = project.run(record.run_id);
      const run = listedSummary(record, known);
      if (isSameJson(run, known)) continue;
      project.setRun(run);
      hasChanged = true;
    }
    if (hasChanged) this.notify(projectId);
  }

  /**
   * Call this after asking the backend to change a run's status, so that lists made before don't undo it.
   * Returns a function that restores the earlier status, unless the run has changed since.
   */
  expectStatus(projectId: string, runId: string, status: RunStatus): () => void {
    const project = this.project(projectId);
    const before = project.run(runId);
    if (!before) return () => {};
    const expected = { ...before, status, runVersion: before.runVersion + 1 };
    const change = (run: RunSummary) => {
      project.setRun(run);
      this.notify(projectId);
    };
    change(expected);
    return () => {
      if (project.run(runId) === expected) change(before);
    };
  }

  /** Call this after a stream has sent all missing events. */
  completeResync(projectId: string): void {
    if (this.projects.get(projectId)?.completeGapResync()) this.notify(projectId);
  }

  subscribeProject(projectId: string, listener: () => void): () => void {
    const subscriber = { projectId, listener };
    this.subscribers.add(subscriber);
    return () => this.subscribers.delete(subscriber);
  }

  private project(projectId: string): RunViewDraft {
    let project = this.projects.get(projectId);
    if (!project) {
      project = new RunViewDraft(projectId, 'live');
      this.projects.set(projectId, project);
    }
    return project;
  }

  private notify(projectId: string): void {
    const interested = [...this.subscribers].filter((one) => one.projectId === projectId);
    for (const { listener } of interested) {
      try {
        listener();
      } catch (error) {
        console.error('[RunProjectionStore] subscriber failed', error);
      }
    }
  }
}

function listedSummary(record: RunRecord, known: RunSummary | undefined): RunSummary {
  const { latest_attempt: attempt, origin } = record;
  // The backend was asked to resume the run, but waits for a page to open its stream. To the user,
  // it is still interrupted.
  const isLeft = record.status === 'pending' && (attempt?.attempt_number ?? 1) > 1;
  const listed = isLeft ? 'interrupted' : record.status;
  const isOver = listed === 'interrupted' || ENDED.includes(listed);
  // The list may be older than events received since.
  const isStale = known !== undefined && record.version < known.runVersion;
  const hasEnded = !isOver && ENDED.includes(known?.status);
  return {
    resumeBlockedReason: record.resume_blocked_reason ?? null,
    runId: record.run_id,
    status: known && (hasEnded || isStale) ? known.status : isOver ? listed : 'running',
    lastSequence: known?.lastSequence ?? 0,
    runVersion: Math.max(known?.runVersion ?? 0, record.version),
    updatedAt: toIsoTime(record.updated_at),
    origin: isRunOrigin(origin) ? origin : (known?.origin ?? null),
    latestAttempt: attempt
      ? { attemptNumber: attempt.attempt_number, status: attempt.status }
      : null,
    totalAttemptElapsedMs: record.total_attempt_elapsed_ms ?? null,
  };
}

export const runProjectionStore = new RunProjectionStore();
