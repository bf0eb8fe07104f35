/*
 * Follows runs over server-sent events, with a reconnecting loop for each run. The registry
 * decides which streams exist: it opens them for unfinished runs in the backend's list, or when a
 * caller asks for one. The loop first replays what the page's journal already holds, then connects
 * from the journal's end. It hands each event to the ingress and the project's event store before
 * keeping it in the journal, whose length is the position for the next connection. An interruption
 * in the stream leads back to the registry, which asks for the list again.
 */
import type { RunEvent } from '#api/run-stream.ts';
import { localEventStream, type StreamMessage } from '#page/foundation/requests/event-stream.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { isUnfinishedRun } from './event-types.ts';
import { getProjectEventStore } from './project-event-store.ts';
import { type CanonicalRunEvent, normalizeLocalRunEvent } from './run-event.ts';
import type { DeliveryMode } from './run-event-hub.ts';
import { RunEventIngress } from './run-event-ingress.ts';
import { announceJournal, journalAfter, keepEvent, lastReadSequence } from './run-journals.ts';
import { runProjectionStore } from './run-projection-store.ts';

/**
 * The controller's signal is what stops the loop. The promise doesn't reject, because ensureLocal
 * turns a failure into a warning.
 */
export interface ActiveRunStream {
  readonly projectId: string;
  readonly runId: string;
  readonly controller: AbortController;
  readonly ingress: RunEventIngress;
  /** Settles when the stream has ended and won't reconnect. */
  readonly promise: Promise<void>;
}

/**
 * Carries the status so that the loop can tell a missing run (404) from other failures. The status
 * may be 200 if the answer wasn't an event stream.
 */
class RunEventStreamError extends Error {
  override readonly name = 'RunEventStreamError';

  constructor(readonly status: number) {
    super(`Run event stream returned HTTP ${status}`);
  }
}

const MAX_RECONNECT_MS = 15_000;
const INTERRUPTIONS = new Set(['run.interrupted', 'runtime.interrupted']);
const TERMINAL_EVENT_TYPES = new Set([
  ...INTERRUPTIONS,
  'run.completed',
  'run.failed',
  'run.deadline_reached',
  'run.cancelled',
]);

/** A missing run may not have reached the journal yet. */
const MAX_MISSING = 5;

/** Follows the journals of active runs, with one stream for each. */
export class RunEventIngressRegistry {
  /**
   * Keyed by run id alone, so opening a run under another project replaces its stream.
   */
  private readonly streams = new Map<string, ActiveRunStream>();
  private readonly reconciliations = new Map<string, Promise<void>>();

  /** Opens the run's stream unless it is already open. */
  ensureLocal(
    projectId: string,
    runId: string,
    { reconnect = false }: { reconnect?: boolean } = {},
  ): ActiveRunStream {
    const open = this.streams.get(runId);
    // An open stream is returned as it is, and `reconnect` has no effect on it.
    if (open?.projectId === projectId) return open;
    this.disconnect(runId);

    const controller = new AbortController();
    const ingress = new RunEventIngress(projectId, runId);
    const promise = follow(projectId, runId, ingress, controller.signal, reconnect)
      .catch((error) => {
        if (controller.signal.aborted) return;
        const details = { projectId, runId, error };
        console.warn('[RunEventIngressRegistry] stream stopped', details);
      })
      .finally(() => {
        // A replaced stream may settle after its successor was stored, and must not remove that
        // one. Promise callbacks run after the current code, so `stream` is assigned by then.
        if (this.streams.get(runId) === stream) this.streams.delete(runId);
      });
    const stream: ActiveRunStream = { projectId, runId, controller, ingress, promise };
    this.streams.set(runId, stream);
    return stream;
  }

  /** Accepts an event from elsewhere. Throws if it is malformed or belongs to another run. */
  ingest(
    projectId: string,
    runId: string,
    raw: unknown,
    deliveryMode: DeliveryMode,
  ): { applied: boolean; gapDetected: boolean } {
    const open = this.streams.get(runId);
    const ingress =
      open?.projectId === projectId ? open.ingress : new RunEventIngress(projectId, runId);
    return ingress.ingest(normalizeLocalRunEvent(raw, projectId), deliveryMode);
  }

  disconnect(runId: string): void {
    const stream = this.streams.get(runId);
    // Removed at once, without waiting for the loop to stop, so that ensureLocal can open a new
    // stream right after this.
    this.streams.delete(runId);
    stream?.controller.abort();
  }

  has(runId: string): boolean {
    return this.streams.has(runId);
  }

  /** Asks the backend for the project's runs and follows the active ones. */
  reconcileProject(projectId: string): Promise<void> {
    let running = this.reconciliations.get(projectId);
    if (!running) {
      // Callers that come while a request runs share it. The entry goes when it settles, even by
      // failing, so the next call asks again.
      running = this.reconcile(projectId).finally(() => this.reconciliations.delete(projectId));
      this.reconciliations.set(projectId, running);
    }
    return running;
  }

  /** Reopens the stream to receive the run's last events. */
  replayRun(projectId: string, runId: string): Promise<void> {
    // Without this, ensureLocal would return the open stream instead of starting over.
    this.disconnect(runId);
    return this.ensureLocal(projectId, runId, { reconnect: true }).promise;
  }

  private async reconcile(projectId: string): Promise<void> {
    const answer = await localGet('/runs', { project_id: projectId, limit: 100 });
    const runs = Array.isArray(answer.runs) ? answer.runs : [];
    runProjectionStore.upsertRunSummaries(projectId, runs);
    for (const { run_id, status, version } of runs) {
      // Ended runs that this page never read are left alone. If one was read up to 7 and is listed
      // with version 9, its stream is reopened for the events 8 and 9.
      const isFollowed = this.has(run_id) || lastReadSequence(run_id) > 0;
      // A lost stream waits before it asks again, but there is an end to be told.
      if (!isUnfinishedRun(status) && isFollowed && lastReadSequence(run_id) < version) {
        this.disconnect(run_id);
        this.ensureLocal(projectId, run_id, { reconnect: true });
      }
      if (isUnfinishedRun(status)) this.ensureLocal(projectId, run_id, { reconnect: true });
    }
  }
}

/** Gives every event to whoever shows runs, until the run is over. */
async function follow(
  projectId: string,
  runId: string,
  ingress: RunEventIngress,
  signal: AbortSignal,
  isReconnection: boolean,
): Promise<void> {
  const view = getProjectEventStore(projectId);
  // Chooses the delivery mode and holds back announcements until the backend sends
  // `replay_caught_up`. Each reconnection sets it again.
  let isCatchingUp = isReconnection || lastReadSequence(runId) > 0;
  let isOver = false;
  let failures = 0;

  const pass = (event: CanonicalRunEvent) => {
    // Only the list of runs tells whether it can be resumed.
    if (INTERRUPTIONS.has(event.eventType))
      void runEventIngressRegistry.reconcileProject(projectId);
    ingress.ingest(event, isCatchingUp ? 'reconnect_catch_up' : 'live');
    view.enqueue(event);
    // After a terminal event, only a new attempt reopens the run. An artifact that arrives after
    // `run.completed` leaves it over.
    isOver = isOver
      ? event.eventType !== 'run.attempt_created'
      : TERMINAL_EVENT_TYPES.has(event.eventType);
  };
  const take = ({ event: name, data }: StreamMessage) => {
    if (name === 'replay_caught_up') {
      isCatchingUp = false;
      runProjectionStore.completeResync(projectId);
      announceJournal(runId, true);
    }
    if (name !== 'run_event') return;
    const raw: unknown = readJson(data);
    const event = normalizeLocalRunEvent(raw, projectId);
    // Must come before keepEvent. If it throws, the journal doesn't grow and accepts no later
    // event either, so the next connection asks again from this one.
    pass(event);
    keepEvent(projectId, raw as RunEvent);
    // Reset by a processed event, not by a mere connection, so a stream that opens and closes
    // without events keeps waiting longer.
    failures = 0;
    if (!isCatchingUp) announceJournal(runId, true);
  };

  // What was read elsewhere isn't read again.
  const known = Math.min(
    runProjectionStore.getRun(projectId, runId)?.lastSequence ?? 0,
    view.getSnapshot().view.runs.get(runId)?.lastSequence ?? 0,
  );
  // The store that knows less sets the start: with 12 and 8, both get the events from 9 on.
  for (const event of journalAfter(runId, known)) {
    try {
      pass(normalizeLocalRunEvent(event, projectId));
    } catch (error) {
      console.warn('[RunEventIngressRegistry] event dropped', { projectId, runId, error });
    }
  }

  while (!signal.aborted) {
    await localEventStream({
      url: at('/runs/{runId}/stream', { runId }, { after_sequence: lastReadSequence(runId) }),
      method: 'GET',
      signal: AbortSignal.any([signal]),
      openWhenHidden: true,
      onopen(response) {
        // A successful answer of another type counts as a failure too, but not as a missing run.
        const type = response.headers.get('content-type') ?? '';
        if (!response.ok || !type.startsWith('text/event-stream')) {
          throw new RunEventStreamError(response.status);
        }
      },
      onmessage(message) {
        try {
          take(message);
        } catch (error) {
          // Failing would only make the stream repeat it. If it mattered, the stores notice the gap.
          console.warn('[RunEventIngressRegistry] event dropped', { projectId, runId, error });
        }
      },
      onerror(error) {
        throw error;
      },
    }).catch((error) => {
      const isMissing = error instanceof RunEventStreamError && error.status === 404;
      // Other errors end here and lead to another try. A run that is missing from the start is
      // given up at the sixth request.
      if (isMissing && failures + 1 > MAX_MISSING) throw error;
    });
    if (isOver || signal.aborted) return;
    // Only a finished run ends its stream for good.
    isCatchingUp = true;
    failures += 1;
    // Waits 0.5 s after the first failure, then 1, 2, 4 and 8 s. The sixth would give 16 s, which
    // the maximum cuts to 15 s. An abort during the wait takes effect when the timer fires.
    const wait = Math.min(MAX_RECONNECT_MS, 250 * 2 ** Math.min(failures, 6));
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
}

export const runEventIngressRegistry = new RunEventIngressRegistry();
