/*
 * Sorts a copy of the automations by creation or last run, leaving the given array as it is.
 */
import type { CloudTrigger } from '#api/automations.ts';

export type TriggerSortKey = 'createdAt' | 'lastExecutionTime';

/** The newest first. */
export function sortTriggers(
  triggers: readonly CloudTrigger[],
  key: TriggerSortKey,
): CloudTrigger[] {
  // A missing or unreadable time becomes 0, as NaN would make the comparison meaningless.
  const timeOf = ({ created_at, last_executed_at }: CloudTrigger) =>
    Date.parse((key === 'lastExecutionTime' ? last_executed_at : created_at) || '') || 0;
  return [...triggers].sort((one, other) => timeOf(other) - timeOf(one));
}
