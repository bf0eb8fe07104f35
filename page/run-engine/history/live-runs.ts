/*
 * Keeps event streams open for a project's most urgent active runs and passes their events to its
 * store. With each snapshot, `update` stops the streams that are no longer wanted and starts
 * missing ones; each then reconnects in its own loop until it is stopped. A cursor per stream
 * records how far its run has been received, which lets a new connection continue there and
 * reveals repeated or missing events.
 */
import { localEventStream, type StreamMessage } from '#page/foundation/requests/event-stream.ts';
import { at } from '#page/foundation/requests/paths.ts';
import type { RunStatus } from '../events/event-types.ts';
import type { ProjectEventSnapshot, ProjectEventStore } from '../events/project-event-store.ts';
import { normalizeLocalRunEvent } from '../events/run-event.ts';
import { runEventIngressRegistry } from '../events/run-event-streams.ts';
import type { RunSummary } from '../events/run-view.ts';
import { findEventFault } from './journal-checks.ts';

/** The page can open only a few connections to the backend. */
const MAX_RUN_STREAMS = 4;
/**
 * The delay doubles with each further attempt that brings no event, up to the maximum.
 */
const RECONNECT_MS = 1000;
const MAX_RECONNECT_MS = 30_000;

/** Statuses of active runs, most urgent first. */
const RUN_STREAM_PRIORITY: RunSummary['status'][] = [
  'waiting_for_user',
  'cancelling',
  'running',
  'pending',
] satisfies RunStatus[];

/**
 * After one of these events the run's stream is stopped without waiting for the next snapshot.
 */
const TERMINAL_RUN_EVENT_TYPES = new Set([
  'run.completed',
  'run.failed',
  'run.deadline_reached',
  'run.cancelled',
  'run.interrupted',
  'runtime.interrupted',
]);

/** Returns none until the store has its history, because it would drop the events. */
export function selectRunsForLiveStreams(snapshot: ProjectEventSnapshot): RunSummary[] {
  const { hasHydratedSnapshot, overflowed, view } = snapshot;
  if (!hasHydratedSnapshot || overflowed || view.needsResync) return [];
  // At equal urgency the run updated last comes first, and an unreadable date counts as the
  // oldest. Comparing the ids at the end keeps the choice the same from one snapshot to the next,
  // so streams aren't swapped without need.
  return [...view.runs.values()]
    .filter(
      ({ origin, resumeBlockedReason, status }) =>
        origin === 'local' && resumeBlockedReason === null && RUN_STREAM_PRIORITY.includes(status),
    )
    .sort(
      (a, b) =>
        RUN_STREAM_PRIORITY.indexOf(a.status) - RUN_STREAM_PRIORITY.indexOf(b.status) ||
        (Date.parse(b.updatedAt) || 0) - (Date.parse(a.updatedAt) || 0) ||
        b.lastSequence - a.lastSequence ||
        (a.runId < b.runId ? -1 : 1),
    )
    .slice(0, MAX_RUN_STREAMS);
}

interface RunStream {
  runId: string;
  /** Sequence of the last event received. Never decreases. */
  cursor: number;
  /**
   * Ends the connection as well as the wait before the next one.
   */
  stopping: AbortController;
}

/** Follows a project's active runs, except those that a chat already follows. */
export class LiveRuns {
  /**
   * Keyed by run id. A stream is in here from `follow` until `stop`.
   */
  private readonly streams = new Map<string, RunStream>();

  constructor(private readonly store: ProjectEventStore) {}

  update(snapshot: ProjectEventSnapshot): void {
    const runs = selectRunsForLiveStreams(snapshot).filter(
      ({ runId }) => !runEventIngressRegistry.has(runId),
    );
    const wanted = new Set(runs.map(({ runId }) => runId));
    // Stops before it starts others, so the limit on open streams holds.
    for (const stream of this.streams.values()) if (!wanted.has(stream.runId)) this.stop(stream);
    for (const { runId, lastSequence } of runs) {
      const stream = this.streams.get(runId);
      // The store may have received events by another way. The open connection goes on, and the
      // next one starts from the raised cursor.
      if (stream) stream.cursor = Math.max(stream.cursor, lastSequence);
      else void this.follow({ runId, cursor: lastSequence, stopping: new AbortController() });
    }
  }

  end(): void {
    for (const stream of this.streams.values()) this.stop(stream);
  }

  private stop(stream: RunStream): void {
    // Removed at once, so a later `update` can start a new stream for this run while the old loop
    // is still ending.
    this.streams.delete(stream.runId);
    stream.stopping.abort();
  }

  private async follow(stream: RunStream): Promise<void> {
    this.streams.set(stream.runId, stream);
    const { signal } = stream.stopping;
    let attempts = 0;
    while (!signal.aborted) {
      const { cursor } = stream;
      // A refusal, a broken connection and a normal end are treated alike: the loop waits and
      // connects again.
      await this.connect(stream).catch(() => {});
      // Any progress resets the count. Without it the delays are 1, 2, 4, 8 and 16 seconds, and
      // the sixth, 32, is cut to 30.
      attempts = stream.cursor > cursor ? 0 : attempts + 1;
      const delay = RECONNECT_MS * 2 ** Math.max(0, attempts - 1);
      await sleep(Math.min(delay, MAX_RECONNECT_MS), signal);
    }
  }

  /** Resolves or rejects when the connection ends. */
  private async connect(stream: RunStream): Promise<void> {
    const { runId, cursor, stopping } = stream;
    await localEventStream({
      url: at('/runs/{runId}/stream', { runId }, { after_sequence: cursor }),
      method: 'GET',
      signal: stopping.signal,
      // A successful answer of another type, such as an HTML page, would contain no events, so it
      // counts as a failure.
      onopen({ ok, headers }) {
        const isStream = headers.get('content-type')?.startsWith('text/event-stream');
        if (!ok || !isStream) throw new Error('Canonical Run stream was unavailable');
      },
      onmessage: (message) => this.take(message, stream),
      // Passes the error on, which leaves the reconnecting to `follow`.
      onerror(error) {
        throw error;
      },
    });
  }

  /**
   * Hands one message to the store and moves the cursor only if the store accepts the event and it
   * directly follows the last one.
   */
  private take({ event: name, data }: StreamMessage, stream: RunStream): void {
    if (name !== 'run_event' || stream.stopping.signal.aborted) return;
    const raw = parse(data);
    // If the dropped event mattered, the next one reveals the gap.
    if (findEventFault(raw, stream.runId)) return;
    const event = normalizeLocalRunEvent(raw, this.store.projectId);
    // The store may be ahead of this stream. With the cursor at 5 and the store at 7, events 6 and
    // 7 are skipped as known, and 8 is the next.
    const known = this.store.getSnapshot().view.runs.get(stream.runId)?.lastSequence ?? 0;
    stream.cursor = Math.max(stream.cursor, known);
    if (event.runSequence <= stream.cursor) return;

    const isNext = event.runSequence === stream.cursor + 1;
    // An event after a gap is handed over too, since that is how the store learns of the gap.
    const isTaken = this.store.enqueue(event);
    if (isTaken && isNext) stream.cursor = event.runSequence;
    const isOver = TERMINAL_RUN_EVENT_TYPES.has(event.eventType) || event.legacyStep === 'end';
    // After a refusal or a gap, the store has its history reloaded.
    if (!isTaken || !isNext || isOver) this.stop(stream);
  }
}

/**
 * Returns null for malformed JSON, which then fails the event check and is dropped like any other
 * invalid event.
 */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Resolves on an abort as well, and never rejects, so the loop in `follow` ends through its own
 * condition.
 */
function sleep(milliseconds: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    // A signal that is already aborted fires no further event, so without this the full delay
    // would pass.
    if (signal.aborted) return resolve();
    const done = () => {
      clearTimeout(timer);
      // The same signal serves every wait of a stream, so listeners left behind would pile up with
      // each reconnection.
      signal.removeEventListener('abort', done);
      resolve();
    };
    const timer = setTimeout(done, milliseconds);
    signal.addEventListener('abort', done);
  });
}
