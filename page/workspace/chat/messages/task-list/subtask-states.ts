/*
 * Sorts each subtask into exactly one filter group and tallies the groups.
 */
import type { Subtask } from '#page/run-engine/chat/index.ts';

export type TaskFilterState = 'all' | 'done' | 'reassigned' | 'ongoing' | 'failed' | 'pending';

/**
 * The filter that a subtask belongs to. One taken over by another agent only counts as reassigned.
 */
export function subtaskState({ status, reAssignTo }: Subtask): Exclude<TaskFilterState, 'all'> {
  if (reAssignTo) return 'reassigned';
  switch (status) {
    case 'completed':
      return 'done';
    case 'failed':
      return 'failed';
    case 'skipped':
    case 'waiting':
    case '':
    case undefined:
      return 'pending';
    // Running and blocked subtasks land here, and so does a status this switch doesn't name.
    default:
      return 'ongoing';
  }
}

export function countSubtaskStates(subtasks: Subtask[]): Record<TaskFilterState, number> {
  const counts = { all: 0, done: 0, reassigned: 0, ongoing: 0, failed: 0, pending: 0 };
  for (const subtask of subtasks) {
    // Each subtask counts twice, here and in its own state, so `all` equals the sum of the other
    // five.
    counts.all += 1;
    counts[subtaskState(subtask)] += 1;
  }
  return counts;
}
