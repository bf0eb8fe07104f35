import type { CloudTrigger } from '#api/automations.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { invalidateTriggers, showTrigger } from '../trigger-queries.ts';
import { activateTrigger, deactivateTrigger } from '../triggers-api.ts';

const AT_LIMIT = /Maximum number of (concurrent )?active triggers|active trigger limit/;

/** Switches the automation on or off, and says whether that worked. */
export async function toggleTrigger({ id, status }: CloudTrigger): Promise<void> {
  const isActivation = status !== 'active';
  const outcome = isActivation ? 'activated' : 'deactivated';
  try {
    showTrigger(await (isActivation ? activateTrigger(id) : deactivateTrigger(id)));
    toast.success(translate(`triggers.${outcome}`));
  } catch (error) {
    // Perhaps only the answer got lost.
    void invalidateTriggers();
    const reason = reasonOf(error, '');
    if (isActivation && AT_LIMIT.test(reason)) {
      toast.error(translate('triggers.activation-limit-reached'));
    } else toast.error(translate('triggers.failed-to-toggle'), { description: reason });
  }
}
