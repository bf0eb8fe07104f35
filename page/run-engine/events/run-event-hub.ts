import type { RunEventCategory, RunOrigin } from './event-types.ts';
import { redactRunPayload } from './redaction.ts';
import type { CanonicalRunEvent } from './run-event.ts';

/** How an event reached the page: as it happened, or later for one of several reasons. */
export type DeliveryMode = 'live' | 'reconnect_catch_up' | 'historical_rehydrate' | 'cloud_restore';

export interface IngestedRunEvent extends CanonicalRunEvent {
  readonly schemaVersion: 1;
  readonly deliveryMode: DeliveryMode;
  readonly origin: RunOrigin;
  readonly category: RunEventCategory;
}

/** What is absent lets every event pass; an empty list lets none. */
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

/** Tells whoever wants to know of the events of all runs; their secrets stay here. */
export class RunDomainEventHub {
  private readonly subscriptions = new Set<Subscription>();

  subscribe(filter: RunEventFilter, listener: Subscription['listener']): () => void {
    const subscription = { filter, listener };
    this.subscriptions.add(subscription);
    return () => this.subscriptions.delete(subscription);
  }

  publish(event: IngestedRunEvent): void {
    const interested = [...this.subscriptions].filter(({ filter }) => passes(event, filter));
    if (interested.length === 0) return;
    const payload = redactRunPayload(event.payload) as IngestedRunEvent['payload'];
    const told = { ...event, payload };
    for (const { listener } of interested) {
      try {
        listener(told);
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
