import { hideTrigger } from '../trigger-queries.ts';
import { deleteTrigger } from '../triggers-api.ts';
import { withdrawRunsOf } from './withdraw-run.ts';

/** Deletes the automation with its runs that haven't begun yet. */
export async function deleteAutomation(triggerId: number): Promise<void> {
  await deleteTrigger(triggerId);
  hideTrigger(triggerId);
  void withdrawRunsOf(triggerId);
}
