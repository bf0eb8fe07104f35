/*
 * Takes the events of a single run, applies each to the projection store and tells the hub about
 * the result. The store comes first, so listeners that read it find the event already applied. An
 * event out of step is announced as a gap instead, and other outcomes are only returned to the
 * caller.
 */
import { runEventCategory } from './event-types.ts';
import type { CanonicalRunEvent } from './run-event.ts';
import {
  type DeliveryMode,
  type IngestedRunEvent,
  type RunDomainEventHub,
  runDomainEventHub,
} from './run-event-hub.ts';
import { type RunProjectionStore, runProjectionStore } from './run-projection-store.ts';
import type { Outcome } from './run-view-draft.ts';

/** Passes the events of one run to its project's view and to listeners. */
export class RunEventIngress {
  private lastGapReason: string | null = null;

  constructor(
    private readonly projectId: string,
    private readonly runId: string,
    private readonly store: RunProjectionStore = runProjectionStore,
    private readonly hub: RunDomainEventHub = runDomainEventHub,
  ) {}

  ingest(event: CanonicalRunEvent, deliveryMode: DeliveryMode = 'live'): Outcome {
    // Throws before the store is touched, so an event of another run leaves no trace.
    this.assertScope(event);
    const isRestored = deliveryMode === 'cloud_restore';
    const ingested: IngestedRunEvent = {
      ...event,
      schemaVersion: 1,
      deliveryMode,
      origin: isRestored ? 'cloud_restore' : (event.origin ?? 'local'),
      category: runEventCategory(event.eventType),
    };
    const outcome = this.store.apply(ingested);
    if (outcome === 'applied') {
      // Once an event fits again, a later gap with the same reason counts as new and is announced.
      this.lastGapReason = null;
      this.hub.publish(ingested);
    } else if (outcome === 'out-of-step') this.announceGap(ingested);
    return outcome;
  }

  private assertScope({ projectId, runId }: CanonicalRunEvent): void {
    if (projectId === this.projectId && runId === this.runId) return;
    throw new Error(
      `Run event scope mismatch: expected ${this.projectId}/${this.runId}, received ${projectId}/${runId}`,
    );
  }

  /** Announces a gap only once, although every event behind it reveals it again. */
  private announceGap(event: IngestedRunEvent): void {
    const reason = this.store.getProject(this.projectId)?.resyncReason ?? 'unknown_gap';
    if (reason === this.lastGapReason) return;
    this.lastGapReason = reason;
    // Goes to the hub alone and is never applied to the store. It keeps the blocked event's other
    // fields, including its sequence, but has an id of its own, so the two can be told apart.
    this.hub.publish({
      ...event,
      eventId: `sync-gap:${event.eventId}:${reason}`,
      eventType: 'run.sync.gap_detected',
      category: 'sync',
      payload: { reason, blocked_event_id: event.eventId },
    });
  }
}
