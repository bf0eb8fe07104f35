/*
 * Finds the phase from the most explicit source available: the envelope, then the two toolkit
 * steps, then the last word of the event type, and finally the status.
 */
import { lastWordOf } from '../event-types.ts';
import type { ActivityPhase, ActivityStatus, NodeBase } from './node.ts';

const BY_EVENT = new Map<string, ActivityPhase>([
  ['requested', 'requested'],
  ['started', 'started'],
  ['active', 'started'],
  ['running', 'started'],
  ['progress', 'progress'],
  ['delta', 'progress'],
  ['updated', 'progress'],
  ['completed', 'completed'],
  ['complete', 'completed'],
  ['succeeded', 'completed'],
  ['failed', 'failed'],
  ['error', 'failed'],
  ['timed_out', 'failed'],
  ['cancelled', 'cancelled'],
  ['canceled', 'cancelled'],
]);

/**
 * Lists only statuses that mark an end. Other statuses don't tell which phase was reported: if the
 * event's word isn't known either, 'timed_out' gives 'failed', but 'running' gives 'unknown'.
 */
const BY_STATUS = new Map<ActivityStatus, ActivityPhase>([
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['timed_out', 'failed'],
  ['cancelled', 'cancelled'],
]);

/** The phase of a step or activity that the event reports. */
export function phaseOf(base: NodeBase, status: ActivityStatus): ActivityPhase {
  const { semantic, legacyStep, eventType } = base;
  // Envelopes contain only known phases.
  if (semantic) return semantic.lifecycle.phase as ActivityPhase;
  if (legacyStep === 'activate_toolkit') return 'started';
  if (legacyStep === 'deactivate_toolkit') return 'completed';
  return BY_EVENT.get(lastWordOf(eventType).toLowerCase()) ?? BY_STATUS.get(status) ?? 'unknown';
}
