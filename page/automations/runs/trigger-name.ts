import { translate } from '#page/foundation/texts/translation.ts';
import { findTrigger } from '../trigger-queries.ts';

/** For the user, also when the cloud can't say. */
export async function triggerNameOf(triggerId: number): Promise<string> {
  const trigger = await findTrigger(triggerId);
  return trigger?.name || translate('triggers.automation-fallback-name', { id: triggerId });
}
