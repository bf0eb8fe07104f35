import type { CloudTrigger } from '#api/automations.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { expectTrigger, showTrigger } from '../trigger-queries.ts';
import { activateTrigger, deactivateTrigger } from '../triggers-api.ts';

const AT_LIMIT = /Maximum number of (concurrent )?active triggers|active trigger limit/;

/** Switches the automation on or off, and tells the user whether that worked. */
export async function toggleTrigger(trigger: CloudTrigger): Promise<void> {
  const { id, status } = trigger;
  const isActivation = status !== 'active';
  const outcome = isActivation ? 'activated' : 'deactivated';
  expectTrigger({ ...trigger, status: isActivation ? 'active' : 'inactive' });
  try {
    showTrigger(await (isActivation ? activateTrigger(id) : deactivateTrigger(id)));
    toast.success(translate(`triggers.${outcome}`));
  } catch (error) {
    // Only the answer may have been lost. The list is loaded again, and shows what the cloud has.
    showTrigger(trigger);
    const reason = reasonOf(error, '');
    if (isActivation && AT_LIMIT.test(reason)) {
      toast.error(translate('triggers.activation-limit-reached'));
    } else toast.error(translate('triggers.failed-to-toggle'), { description: reason });
  }
}
