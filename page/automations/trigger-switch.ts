import type { CloudTrigger } from '#api/automations.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { isNotFound, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure } from '#page/kit/components/toaster.tsx';
import { activateTrigger, deactivateTrigger, fetchTrigger } from './triggers-api.ts';

const AT_LIMIT = /Maximum number of (concurrent )?active triggers|active trigger limit/;

const switches = openChoices<boolean, CloudTrigger>('automation switch', {
  read: (id) =>
    fetchTrigger(Number(id)).catch((error) => {
      if (isNotFound(error)) return undefined;
      throw error;
    }),
  valueOf: isActive,
  save: (id, isOn) => (isOn ? activateTrigger : deactivateTrigger)(Number(id)),
  onResumed(_id, error) {
    if (error) tellSwitchFailure(error);
    void queryClient.invalidateQueries({ queryKey: ['triggers'] });
  },
});

export function switchTrigger(trigger: CloudTrigger) {
  return switches.choose(String(trigger.id), !isActive(trigger), isActive(trigger));
}

export function tellSwitchFailure(error: unknown): void {
  const reason = reasonOf(error, '');
  if (AT_LIMIT.test(reason)) tellFailure(error, translate('triggers.activation-limit-reached'));
  else tellFailure(error, translate('triggers.failed-to-toggle'), { description: reason });
}

/** As the user has chosen, even if the cloud doesn't know it yet. */
export function withChosenStatus(trigger: CloudTrigger): CloudTrigger {
  const isOn = switches.find(String(trigger.id)) ?? isActive(trigger);
  return isOn === isActive(trigger)
    ? trigger
    : { ...trigger, status: isOn ? 'active' : 'inactive' };
}

function isActive({ status }: CloudTrigger): boolean {
  return status === 'active';
}
