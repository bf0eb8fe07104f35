/*
 * Delivers run events to subscribers whose filter matches. `publish` picks the interested ones
 * first, redacts the payload once and hands the same object to each of them in turn, before it
 * returns. One shared instance is exported for the page.
 */
import type { RunEventCategory, RunOrigin } from './event-types.ts';
import type { CanonicalRunEvent } from './run-event.ts';
import { redactRunPayload } from './secrets-in-events.ts';

/** How an event reached the page. */
export type DeliveryMode = 'live' | 'reconnect_catch_up' | 'historical_rehydrate' | 'cloud_restore';

export interface IngestedRunEvent extends CanonicalRunEvent {
  readonly schemaVersion: 1;
  readonly deliveryMode: DeliveryMode;
  readonly origin: RunOrigin;
  readonly category: RunEventCategory;
}

/** An absent field matches every event; an empty list matches none. */
export interface RunEventFilter {
  projectId?: string;
  runId?: string;
  eventTypes?: readonly string[];
  categories?: readonly RunEventCategory[];
  deliveryModes?: readonly DeliveryMode[];
}

interface Subscription {
  filter: RunEventFilter;
  listener(event: IngestedRunEvent): void;
}

/** Publishes the events of all runs, without their secrets. */
export class RunDomainEventHub {
  private readonly subscriptions = new Set<Subscription>();

  subscribe(filter: RunEventFilter, listener: Subscription['listener']): () => void {
    // A new object for each call, so a listener that subscribes twice is called twice, and each
    // returned function ends just its own subscription.
    const subscription = { filter, listener };
    this.subscriptions.add(subscription);
    return () => this.subscriptions.delete(subscription);
  }

  publish(event: IngestedRunEvent): void {
    // The list is fixed before the first call, so a listener that subscribes or unsubscribes
    // during delivery changes only later events.
    const interested = [...this.subscriptions].filter(({ filter }) => passes(event, filter));
    if (interested.length === 0) return;
    // Listeners share this copy, so one that changed it would change what the next one sees.
    const payload = redactRunPayload(event.payload) as IngestedRunEvent['payload'];
    const redacted = { ...event, payload };
    for (const { listener } of interested) {
      // A listener that throws must not keep the event from the others or fail the publisher.
      try {
        listener(redacted);
      } catch (error) {
        console.error('[RunDomainEventHub] listener failed', error);
      }
    }
  }
}

function passes(event: IngestedRunEvent, filter: RunEventFilter): boolean {
  const { projectId, runId, eventTypes, categories, deliveryModes } = filter;
  return (
    (!projectId || projectId === event.projectId) &&
    (!runId || runId === event.runId) &&
    (eventTypes?.includes(event.eventType) ?? true) &&
    (categories?.includes(event.category) ?? true) &&
    (deliveryModes?.includes(event.deliveryMode) ?? true)
  );
}

export const runDomainEventHub = new RunDomainEventHub();
