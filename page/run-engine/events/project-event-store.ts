import { shallow } from 'zustand/shallow';
import { inSlices, MAX_SLICE_MS, scheduleNextTask } from '#page/foundation/next-task.ts';
import { eventBytes, ProjectProjections, type ProjectRecords } from './project-projections.ts';
import { type CanonicalRunEvent, toCanonicalEvent } from './run-event.ts';
import { forgetJournals } from './run-journals.ts';
import type { ProjectRunSnapshot } from './run-view.ts';

/** Immutable, and replaced only when something changes. */
export interface ProjectEventSnapshot extends ProjectRecords {
  /** The history is loaded, and no run has appeared since whose start is missing. */
  readonly hasHydratedSnapshot: boolean;
  /** Too many events arrived. The store accepts no more until its history is reloaded. */
  readonly overflowed: boolean;
}

/** Held by whoever is reloading the project's history. */
export interface SnapshotReplacementToken {
  /** Too many events have arrived meanwhile. */
  isInvalid: boolean;
}

interface QueuedEvent {
  event: CanonicalRunEvent;
  bytes: number;
}

const KIBIBYTE = 1024;
const MAX_EVENT_BYTES = 256 * KIBIBYTE;
const MAX_QUEUE_EVENTS = 1000;
const MAX_QUEUE_BYTES = 8 * KIBIBYTE * KIBIBYTE;
const MAX_BATCH_EVENTS = 100;

/**
 * Everything that the screens show about a project's runs. Events are queued and applied a few at a
 * time, to keep the page responsive. All memory is bounded: if events don't fit, the store says so, and
 * its history must be reloaded.
 */
export class ProjectEventStore {
  private projections: ProjectProjections;
  private snapshot: ProjectEventSnapshot;
  private incarnation = 0;
  private isDisposed = false;
  private readonly listeners = new Set<() => void>();

  /** Keyed by event id, oldest first. */
  private readonly queue = new Map<string, QueuedEvent>();
  private queuedBytes = 0;
  private cancelFlush: (() => void) | null = null;
  private replacement: SnapshotReplacementToken | null = null;

  constructor(
    readonly projectId: string,
    private readonly scheduleFlush: typeof scheduleNextTask = scheduleNextTask,
  ) {
    if (!projectId) throw new Error('ProjectEventStore requires a project id');
    this.projections = new ProjectProjections(projectId);
    this.snapshot = {
      ...this.projections.publish(),
      hasHydratedSnapshot: false,
      overflowed: false,
    };
  }

  getSnapshot(): ProjectEventSnapshot {
    return this.snapshot;
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Increases with every `reset`. */
  getIncarnation(): number {
    return this.incarnation;
  }

  /** Call this for a project that no service knows. What is known of it must not be replaced. */
  startWithoutHistory(): void {
    this.publish({ hasHydratedSnapshot: true });
  }

  /** Returns false if the event is refused. */
  enqueue(event: CanonicalRunEvent): boolean {
    if (this.isDisposed || this.replacement?.isInvalid) return false;
    // While the history is being reloaded, events are queued.
    if (this.snapshot.overflowed && !this.replacement) return false;
    if (this.queue.has(event.eventId) || this.projections.runs.covers(event)) return true;

    const bytes = eventBytes(event);
    if (bytes > MAX_EVENT_BYTES) return this.overflow('frontend_event_oversize');
    const isFull =
      this.queue.size === MAX_QUEUE_EVENTS || this.queuedBytes + bytes > MAX_QUEUE_BYTES;
    if (isFull) return this.overflow('frontend_queue_overflow');

    this.queue.set(event.eventId, { event, bytes });
    this.queuedBytes += bytes;
    this.flushSoon();
    return true;
  }

  /** Applies the next events, as many as fit into a short time slice. */
  flushNow(): void {
    if (this.replacement || this.snapshot.overflowed) return;
    this.stopFlush();
    // Larger batches keep a long replay from overrunning the queue.
    const batch = Math.max(MAX_BATCH_EVENTS, this.queue.size / 3);
    let count = 0;
    const start = performance.now();
    for (const queued of this.queue.values()) {
      this.drop(queued);
      this.projections.apply(queued.event, queued.bytes);
      count += 1;
      if (count >= batch || performance.now() - start >= MAX_SLICE_MS) break;
    }
    this.publish(this.projections.publish());
    this.flushSoon();
  }

  /** Events are queued while the history is reloaded. Returns null if that is already happening. */
  beginSnapshotReplacement(): SnapshotReplacementToken | null {
    if (this.isDisposed || this.replacement) return null;
    this.stopFlush();
    this.replacement = { isInvalid: false };
    return this.replacement;
  }

  /** Returns false if too many events arrived meanwhile and the history must be loaded again. */
  async commitSnapshotReplacement(
    token: SnapshotReplacementToken,
    snapshot: ProjectRunSnapshot,
  ): Promise<boolean> {
    try {
      if (snapshot.project_id !== this.projectId) {
        throw new Error('Project snapshot does not match event store scope');
      }
      const projections = await this.projectSnapshot(snapshot);
      const isWanted = this.replacement === token && !token.isInvalid;
      if (isWanted) this.replace(projections);
      return isWanted;
    } finally {
      this.cancelSnapshotReplacement(token);
    }
  }

  cancelSnapshotReplacement(token: SnapshotReplacementToken): void {
    if (this.replacement !== token) return;
    this.replacement = null;
    this.flushSoon();
  }

  /** Drops everything, so that the history is loaded again. */
  reset(): void {
    if (this.isDisposed) return;
    this.emptyQueue();
    this.replacement = null;
    this.incarnation += 1;
    this.projections = new ProjectProjections(this.projectId);
    this.publish({ ...this.projections.publish(), hasHydratedSnapshot: false, overflowed: false });
  }

  dispose(): void {
    this.isDisposed = true;
    this.emptyQueue();
    this.replacement = null;
    this.listeners.clear();
  }

  private async projectSnapshot(snapshot: ProjectRunSnapshot): Promise<ProjectProjections> {
    const projections = new ProjectProjections(this.projectId, 'rehydrate');
    await inSlices(
      snapshot.recent_events,
      (event) => projections.apply(toCanonicalEvent(event)),
      this.scheduleFlush,
    );
    projections.runs.adopt(snapshot);
    return projections;
  }

  private replace(projections: ProjectProjections): void {
    this.projections = projections;
    for (const queued of this.queue.values()) {
      if (projections.runs.covers(queued.event)) this.drop(queued);
    }
    this.publish({ ...projections.publish(), hasHydratedSnapshot: true, overflowed: false });
  }

  private drop({ event, bytes }: QueuedEvent): void {
    this.queuedBytes -= bytes;
    this.queue.delete(event.eventId);
  }

  private flushSoon(): void {
    const isPaused = this.replacement || this.snapshot.overflowed;
    if (this.cancelFlush || isPaused || this.queue.size === 0) return;
    this.cancelFlush = this.scheduleFlush(() => this.flushNow());
  }

  private stopFlush(): void {
    this.cancelFlush?.();
    this.cancelFlush = null;
  }

  private emptyQueue(): void {
    this.stopFlush();
    this.queue.clear();
    this.queuedBytes = 0;
  }

  private overflow(resyncReason: string): false {
    if (this.replacement) this.replacement.isInvalid = true;
    this.emptyQueue();
    const { view } = this.snapshot;
    this.publish({
      view: { ...view, needsResync: true, resyncReason, resyncTargetCursor: null },
      overflowed: true,
    });
    return false;
  }

  private publish(change: Partial<ProjectEventSnapshot>): void {
    const next = { ...this.snapshot, ...change };
    if (shallow(next, this.snapshot)) return;
    this.snapshot = next;
    for (const listener of [...this.listeners]) listener();
  }
}

/** Leaves out what the store would refuse. Without the event, there would be a gap in its run. */
export function fitForView(event: CanonicalRunEvent): CanonicalRunEvent {
  return eventBytes(event) > MAX_EVENT_BYTES ? { ...event, payload: {} } : event;
}

const stores = new Map<string, ProjectEventStore>();

/** Creates the store on first use. */
export function getProjectEventStore(projectId: string): ProjectEventStore {
  let store = stores.get(projectId);
  if (!store) {
    store = new ProjectEventStore(projectId);
    stores.set(projectId, store);
  }
  return store;
}

export function disposeProjectEventStore(projectId: string): void {
  stores.get(projectId)?.dispose();
  stores.delete(projectId);
  forgetJournals(projectId);
}
