/*
 * Keeps one project's event store filled and reports progress through onChange. Store changes,
 * retry timers and the two actions handed out with each state all lead to loadIfNeeded, which
 * starts a load if none is running or pending and the store lacks something. A failed load either
 * waits and tries again or stops until the store's incarnation changes or the user retries. The
 * abort signal silences everything once end has been called.
 */
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { isNotFound } from '#page/foundation/requests/service-response.ts';
import { getProjectEventStore } from '../events/project-event-store.ts';
import { hydrateProjectEvents } from './hydrate-project-events.ts';
import { HydrationError, type HydrationErrorCode } from './hydration-error.ts';

export interface HydrationState {
  status: 'idle' | 'loading' | 'ready' | 'retrying' | 'error';
  errorCode: HydrationErrorCode | 'unsupported' | 'request_failed' | null;
  /** The oldest events were dropped. */
  eventsTruncated: boolean;
  retry(): void;
  /** At first, only the newest runs are loaded. */
  loadAll(): void;
}

/**
 * Doubles as the base of each state that show sends, so a field left out of a change falls back to
 * its value here.
 */
export const IDLE_HYDRATION: HydrationState = {
  status: 'idle',
  errorCode: null,
  eventsTruncated: false,
  retry() {},
  loadAll() {},
};

/** Loads a project's history, and reloads it whenever its store has missed events. */
export class ProjectHydration {
  private readonly store;
  private readonly ending = new AbortController();
  private readonly unsubscribe: () => void;
  private isLoading = false;
  private isAllWanted = false;
  /**
   * Set after a load that asked for everything, even if the view is still truncated then. Without
   * it, needsHydration would stay true for such a project and loads would repeat endlessly.
   */
  private hasAll = false;
  private readonly retryPause = new GrowingPause(1000, 30_000);
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Retrying is pointless until the store is reset. */
  private failedIncarnation: number | null = null;

  constructor(
    private readonly projectId: string,
    private readonly onChange: (state: HydrationState) => void,
  ) {
    this.store = getProjectEventStore(projectId);
    this.unsubscribe = this.store.subscribe(() => this.loadIfNeeded());
    if (!this.needsHydration()) this.showReady();
    this.loadIfNeeded();
  }

  end(): void {
    this.unsubscribe();
    clearTimeout(this.timer);
    this.ending.abort();
  }

  private retry(): void {
    clearTimeout(this.timer);
    // Clearing the timeout does not empty the field, and loadIfNeeded takes a defined timer as a
    // sign that a retry is still pending.
    this.timer = undefined;
    this.retryPause.reset();
    this.failedIncarnation = null;
    this.loadIfNeeded();
  }

  private loadAll(): void {
    this.isAllWanted = true;
    this.loadIfNeeded();
  }

  private needsHydration(): boolean {
    const { hasHydratedSnapshot, overflowed, view } = this.store.getSnapshot();
    const lacksOlder = this.isAllWanted && !this.hasAll && view.eventsTruncated;
    return !hasHydratedSnapshot || overflowed || view.needsResync || lacksOlder;
  }

  /**
   * May be called at any time and as often as wanted, because it does nothing while a load runs, a
   * retry is pending or the current incarnation has failed for good.
   */
  private loadIfNeeded(): void {
    const isWaiting = this.isLoading || this.timer !== undefined;
    const isHopeless = this.failedIncarnation === this.store.getIncarnation();
    if (this.ending.signal.aborted || isWaiting || isHopeless || !this.needsHydration()) return;
    void this.load();
  }

  private async load(): Promise<void> {
    const incarnation = this.store.getIncarnation();
    // Remembers what this load was asked for. If loadAll is called while it runs, hasAll stays
    // false and the loadIfNeeded at the end starts a second, full load when the view is truncated.
    const { isAllWanted } = this;
    // Set before show, since onChange may call an action straight away and that must not start a
    // second load.
    this.isLoading = true;
    this.show({ status: 'loading' });
    try {
      await hydrateProjectEvents(this.projectId, this.ending.signal, this.store, isAllWanted);
      this.hasAll = isAllWanted;
      this.retryPause.reset();
      this.showReady();
    } catch (error) {
      // If the store was reset meanwhile, it is simply loaded again.
      if (incarnation === this.store.getIncarnation()) this.fail(error, incarnation);
    }
    this.isLoading = false;
    // Catches up on whatever was blocked during the load. After a failure it does nothing, as
    // either the timer or failedIncarnation holds it back.
    this.loadIfNeeded();
  }

  private fail(error: unknown, incarnation: number): void {
    if (this.ending.signal.aborted) return;
    const fatal = fatalCode(error);
    if (fatal) {
      this.failedIncarnation = incarnation;
      this.show({ status: 'error', errorCode: fatal });
      return;
    }
    const errorCode = error instanceof HydrationError ? error.code : 'request_failed';
    this.show({ status: 'retrying', errorCode });
    this.timer = setTimeout(() => {
      // Must come first, or loadIfNeeded would think the retry is still pending and return.
      this.timer = undefined;
      // It may have been loaded elsewhere.
      if (this.needsHydration()) this.loadIfNeeded();
      else this.showReady();
    }, this.retryPause.next());
  }

  private showReady(): void {
    const { eventsTruncated } = this.store.getSnapshot().view;
    this.show({ status: 'ready', eventsTruncated });
  }

  private show(change: Partial<HydrationState>): void {
    if (this.ending.signal.aborted) return;
    const actions = { retry: () => this.retry(), loadAll: () => this.loadAll() };
    this.onChange({ ...IDLE_HYDRATION, ...actions, ...change });
  }
}

/**
 * Returns the code of an error that another attempt would not cure, or null if a retry makes
 * sense. Not found means "unsupported"; other request errors are retried as "request_failed".
 */
function fatalCode(error: unknown): HydrationState['errorCode'] {
  if (error instanceof HydrationError) {
    const isFatal = error.code === 'invalid_response' || error.code === 'limit_exceeded';
    return isFatal ? error.code : null;
  }
  return isNotFound(error) ? 'unsupported' : null;
}
