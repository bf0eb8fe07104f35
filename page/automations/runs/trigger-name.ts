import { translate } from '#page/foundation/texts/translation.ts';
import { findTrigger } from '../trigger-queries.ts';

/** Returns the automation's name, or a general one if the cloud can't be reached. */
export async function triggerNameOf(triggerId: number): Promise<string> {
  const trigger = await findTrigger(triggerId);
  return trigger?.name || translate('triggers.automation-fallback-name', { id: triggerId });
}
