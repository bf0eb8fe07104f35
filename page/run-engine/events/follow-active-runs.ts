import type { RunRecord } from '#api/backend.ts';
import { once } from '#page/foundation/requests/once.ts';
import { isUnfinishedRun } from './event-types.ts';
import { followRun, isCutOff } from './follow-run.ts';
import { lastReadSequence } from './run-journals.ts';
import { fetchProjectRuns } from './run-list.ts';
import { runProjectionStore } from './run-projection-store.ts';

export interface ActiveRunStream {
  readonly projectId: string;
  readonly controller: AbortController;
  /** Settles when the stream has ended and won't reconnect. */
  readonly promise: Promise<void>;
}

/** Follows the journals of active runs, with one stream for each. */
export class RunEventIngressRegistry {
  private readonly streams = new Map<string, ActiveRunStream>();
  private readonly reconciliations = new Map<string, Promise<void>>();

  /** Opens the run's stream unless it is already open. */
  ensureLocal(
    projectId: string,
    runId: string,
    { reconnect = false, listed }: { reconnect?: boolean; listed?: RunRecord } = {},
  ): ActiveRunStream {
    const open = this.streams.get(runId);
    if (open?.projectId === projectId) return open;
    this.disconnect(runId);

    const controller = new AbortController();
    const promise = followRun(projectId, runId, {
      signal: controller.signal,
      isReconnection: reconnect,
      listed,
      onInterrupted: () => void this.reconcileProject(projectId).catch(() => {}),
    })
      .catch((error) => {
        if (controller.signal.aborted) return;
        const details = { projectId, runId, error };
        console.warn('[RunEventIngressRegistry] stream stopped', details);
      })
      .finally(() => {
        if (this.streams.get(runId) === stream) this.streams.delete(runId);
      });
    const stream: ActiveRunStream = { projectId, controller, promise };
    this.streams.set(runId, stream);
    return stream;
  }

  /** Closes the streams of all its runs, which go on. */
  disconnectProject(projectId: string): void {
    for (const [runId, stream] of this.streams) {
      if (stream.projectId === projectId) this.disconnect(runId);
    }
  }

  has(runId: string): boolean {
    return this.streams.has(runId);
  }

  /** Asks the backend for the project's runs and follows the active ones. */
  reconcileProject(projectId: string): Promise<void> {
    return once(this.reconciliations, projectId, () => this.reconcile(projectId));
  }

  /** Reopens the stream to receive the run's last events. */
  replayRun(projectId: string, runId: string): Promise<void> {
    this.disconnect(runId);
    return this.ensureLocal(projectId, runId, { reconnect: true }).promise;
  }

  private disconnect(runId: string): void {
    const stream = this.streams.get(runId);
    this.streams.delete(runId);
    stream?.controller.abort();
  }

  private async reconcile(projectId: string): Promise<void> {
    const answer = await fetchProjectRuns(projectId);
    const runs = Array.isArray(answer.runs) ? answer.runs : [];
    runProjectionStore.upsertRunSummaries(projectId, runs);
    for (const run of runs) {
      const { run_id, status, version } = run;
      const isUnfinished = isUnfinishedRun(status);
      const isFollowed = this.has(run_id) || lastReadSequence(run_id) > 0;
      const hasNews = isFollowed && lastReadSequence(run_id) < version;
      // The stream of a run that was cut off, or a lost one, would wait before it asks again.
      if (hasNews && (!isUnfinished || isCutOff(run_id))) this.disconnect(run_id);
      if (isUnfinished || hasNews) {
        this.ensureLocal(projectId, run_id, { reconnect: true, listed: run });
      }
    }
  }
}

export const runEventIngressRegistry = new RunEventIngressRegistry();
