import type { RunRecord } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { asRecord } from '#page/foundation/json-value.ts';
import { inSlices } from '#page/foundation/next-task.ts';
import { localEventStream, type StreamMessage } from '#page/foundation/requests/event-stream.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { getProjectEventStore } from './project-event-store.ts';
import { type CanonicalRunEvent, normalizeLocalRunEvent } from './run-event.ts';
import { RunEventIngress } from './run-event-ingress.ts';
import {
  announceJournal,
  completeJournal,
  journalAfter,
  keepEvent,
  lastReadSequence,
} from './run-journals.ts';
import { runProjectionStore } from './run-projection-store.ts';

class RunEventStreamError extends Error {
  override readonly name = 'RunEventStreamError';

  constructor(readonly status: number) {
    super(`Run event stream returned HTTP ${status}`);
  }
}

/** A missing run may not have reached the journal yet. */
const MAX_MISSING = 5;

/** More would overrun the queue of the view, which loads longer histories itself. */
const MAX_KNOWN_EVENTS = 400;

const ATTEMPT_CREATED = 'run.attempt_created';
const ENDS = new Set(['run.completed', 'run.failed', 'run.deadline_reached', 'run.cancelled']);
const INTERRUPTIONS = new Set(['run.interrupted', 'runtime.interrupted']);

interface FollowOptions {
  signal: AbortSignal;
  /** Whether the run's first events happened before now. */
  isReconnection: boolean;
  /**
   * The run as listed. Its journal is read up to the listed version before the stream is opened.
   */
  listed?: RunRecord;
  /** Called when the run is cut off: only the list of runs tells whether it can be resumed. */
  onInterrupted(): void;
}

/** Passes the events of a run's journal to everything that shows runs, until the run is over. */
export async function followRun(
  projectId: string,
  runId: string,
  { signal, isReconnection, listed, onInterrupted }: FollowOptions,
): Promise<void> {
  // If this fails, the stream delivers the events.
  if (listed) await completeJournal(projectId, listed).catch(() => {});
  if (signal.aborted) return;

  const ingress = new RunEventIngress(projectId, runId);
  const view = getProjectEventStore(projectId);
  let isCatchingUp = isReconnection || lastReadSequence(runId) > 0;
  // An interruption isn't an end, because the run may be resumed at any moment.
  let isOver = ENDS.has(lastTurnOf(runId) ?? '');
  const retryPause = new GrowingPause(500, 15_000);
  /** Sequence of the last event that was passed on. */
  let passed = Math.min(
    runProjectionStore.getRun(projectId, runId)?.lastSequence ?? 0,
    view.getSnapshot().view.runs.get(runId)?.lastSequence ?? 0,
  );

  function pass(event: CanonicalRunEvent, isForView = true): void {
    const { eventType, runSequence } = event;
    if (INTERRUPTIONS.has(eventType)) onInterrupted();
    ingress.ingest(event, isCatchingUp ? 'reconnect_catch_up' : 'live');
    if (isForView) view.enqueue(event);
    passed = Math.max(passed, runSequence);
    if (eventType === ATTEMPT_CREATED) isOver = false;
    else if (ENDS.has(eventType) || INTERRUPTIONS.has(eventType)) isOver = true;
  }

  function take({ event: name, data }: StreamMessage): void {
    if (name === 'replay_caught_up') {
      isCatchingUp = false;
      runProjectionStore.completeResync(projectId);
      announceJournal(runId, true);
    }
    if (name !== 'run_event') return;
    const raw: unknown = readJson(data);
    try {
      pass(normalizeLocalRunEvent(raw, projectId));
    } finally {
      // Keep even a broken event: with a gap, the journal would refuse all later ones.
      if (asRecord(raw).run_id === runId) keepEvent(projectId, raw as RunEvent);
    }
    retryPause.reset();
    if (!isCatchingUp) announceJournal(runId, true);
  }

  /** Failing would only make the stream repeat the event. If it mattered, the stores notice the gap. */
  function dropIfBroken(handle: () => void): void {
    try {
      handle();
    } catch (error) {
      console.warn('[RunEventIngressRegistry] event dropped', { projectId, runId, error });
    }
  }

  /** Passes on events that another reader of the journal has already fetched. */
  async function passKnown(): Promise<void> {
    while (passed < lastReadSequence(runId)) {
      const known = journalAfter(runId, passed);
      const firstForView = known.length - MAX_KNOWN_EVENTS;
      passed += known.length;
      await inSlices(known.entries(), ([index, event]) =>
        dropIfBroken(() => pass(normalizeLocalRunEvent(event, projectId), index >= firstForView)),
      );
    }
  }

  while (!signal.aborted) {
    await passKnown();
    await readStream(runId, signal, (message) => dropIfBroken(() => take(message))).catch(
      (error) => {
        const isMissing = error instanceof RunEventStreamError && error.status === 404;
        if (isMissing && retryPause.failures >= MAX_MISSING) throw error;
      },
    );
    if (isOver || signal.aborted) return;
    // The stream broke, or it was closed although the run isn't over.
    isCatchingUp = true;
    await retryPause.wait();
  }
}

/** The last event read so far that began, cut off or ended the run. */
function lastTurnOf(runId: string): string | undefined {
  return journalAfter(runId, 0).findLast(
    ({ event_type: type }) => type === ATTEMPT_CREATED || ENDS.has(type) || INTERRUPTIONS.has(type),
  )?.event_type;
}

/** Whether the run was cut off according to the events read so far. */
export function isCutOff(runId: string): boolean {
  return INTERRUPTIONS.has(lastTurnOf(runId) ?? '');
}

/** Reads what follows the events read so far, until the stream ends or breaks. */
function readStream(
  runId: string,
  signal: AbortSignal,
  onmessage: (message: StreamMessage) => void,
): Promise<void> {
  return localEventStream({
    url: at('/runs/{runId}/stream', { runId }, { after_sequence: lastReadSequence(runId) }),
    method: 'GET',
    signal,
    onopen(response) {
      const type = response.headers.get('content-type') ?? '';
      if (!response.ok || !type.startsWith('text/event-stream')) {
        throw new RunEventStreamError(response.status);
      }
    },
    onmessage,
    onerror(error) {
      throw error;
    },
  });
}
