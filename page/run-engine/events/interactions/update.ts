/*
 * Translates a run event into what it says about an interaction: its new status, the id and type
 * as far as they can be told, and the details. The event's type decides the status first, then the
 * name of its chat step; if neither is known, the result is null and the payload isn't read.
 */
import type { CanonicalRunEvent } from '../run-event.ts';
import { readIn } from '../timeline/text.ts';
import { placesOf, readDetails } from './details.ts';
import type { InteractionDetails, InteractionStatus } from './record.ts';

/** What one event says about an interaction. */
export interface InteractionUpdate {
  event: CanonicalRunEvent;
  status: InteractionStatus;
  /** A reply may not say which question it answers. */
  interactionId?: string;
  interactionType?: string;
  details: InteractionDetails;
}

/**
 * Lists both spellings of "cancelled", which lead to the same status.
 */
const STATUS_BY_TYPE = new Map<string, InteractionStatus>([
  ['interaction.requested', 'requested'],
  ['approval.requested', 'requested'],
  ['interaction.resolved', 'resolved'],
  ['approval.decided', 'resolved'],
  ['interaction.expired', 'expired'],
  ['approval.expired', 'expired'],
  ['approval.expired_rejected', 'expired'],
  ['interaction.cancelled', 'cancelled'],
  ['interaction.canceled', 'cancelled'],
  ['approval.cancelled', 'cancelled'],
  ['approval.canceled', 'cancelled'],
]);

const STATUS_BY_STEP = new Map<string, InteractionStatus>([
  ['ask', 'requested'],
  ['human_reply', 'resolved'],
]);

/** Returns null for an event that isn't about an interaction. */
export function toInteractionUpdate(event: CanonicalRunEvent): InteractionUpdate | null {
  const { eventType, legacyStep, runId, eventId } = event;
  // Without a step name, the type minus its "legacy." prefix is used, so "legacy.human_reply"
  // counts as "human_reply".
  const step = legacyStep || eventType.replace(/^legacy\./, '');
  const status = STATUS_BY_TYPE.get(eventType) ?? STATUS_BY_STEP.get(step);
  if (!status) return null;

  const places = placesOf(event.payload);
  const details = readDetails(places);
  const isApproval = eventType.startsWith('approval.') || details.approvalId !== undefined;
  const isRequest = status === 'requested';
  // An approval id doubles as the interaction's id. Only a request gets a generated id; for other
  // events it stays undefined, as they refer to something asked before.
  return {
    event,
    status,
    interactionId:
      readIn(places, 'interaction_id', 'interactionId') ??
      details.approvalId ??
      (isRequest ? `legacy:${runId}:${eventId}` : undefined),
    interactionType:
      readIn(places, 'interaction_type', 'interactionType') ??
      (isApproval ? 'approval' : isRequest ? 'question' : undefined),
    details,
  };
}
