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

const BY_STATUS = new Map<ActivityStatus, ActivityPhase>([
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['timed_out', 'failed'],
  ['cancelled', 'cancelled'],
]);

/** Which moment of a step or an activity the event tells. */
export function phaseOf(base: NodeBase, status: ActivityStatus): ActivityPhase {
  const { semantic, legacyStep, eventType } = base;
  // An envelope has none but known phases.
  if (semantic) return semantic.lifecycle.phase as ActivityPhase;
  if (legacyStep === 'activate_toolkit') return 'started';
  if (legacyStep === 'deactivate_toolkit') return 'completed';
  const told = eventType.slice(eventType.lastIndexOf('.') + 1).toLowerCase();
  return BY_EVENT.get(told) ?? BY_STATUS.get(status) ?? 'unknown';
}
