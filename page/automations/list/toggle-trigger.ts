/*
 * Switches an automation from the list: the expected state is announced first, then the request is
 * sent, and its result or the former state is shown at the end.
 */
import type { CloudTrigger } from '#api/automations.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { expectTrigger, showTrigger } from '../trigger-queries.ts';
import { switchTrigger, tellSwitchFailure } from '../trigger-switch.ts';

/** Switches the automation on or off, and tells the user whether that worked. */
export async function toggleTrigger(trigger: CloudTrigger): Promise<void> {
  // Each status other than active counts as off.
  const isActivation = trigger.status !== 'active';
  expectTrigger({ ...trigger, status: isActivation ? 'active' : 'inactive' });
  try {
    const { result, isLast } = await switchTrigger(trigger);
    // An answer that isn't the last one, or is empty, is dropped without a message.
    if (!isLast || !result) return;
    showTrigger(result);
    toast.success(translate(`triggers.${isActivation ? 'activated' : 'deactivated'}`));
  } catch (error) {
    showTrigger(trigger);
    tellSwitchFailure(error);
  }
}
