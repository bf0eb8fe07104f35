/*
 * Reads and saves whether the user helps to improve the application. Choices go through a shared
 * helper under one id, and the stored value comes from the cloud. A choice that the helper still
 * knows takes precedence over the stored answer.
 */
import { queryClient } from '#page/foundation/query-client.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { cloudGet, cloudPut } from '#page/foundation/requests/cloud.ts';
import { requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

const ID = 'help_improve';

const choices = openChoices<boolean, boolean>('privacy', {
  read: readStored,
  valueOf: (isOn) => isOn,
  async save(_id, isOn) {
    requireAccepted(await cloudPut('/api/v1/user/privacy', { help_improve: isOn }));
    return isOn;
  },
  // Queries are matched by the start of their key, so this also refetches those whose key goes on
  // with an account's address.
  onResumed(_id, error) {
    if (error) toast.error(translate('setting.save-failed'));
    void queryClient.invalidateQueries({ queryKey: ['privacy'] });
  },
});

async function readStored(): Promise<boolean> {
  const answer = await cloudGet('/api/v1/user/privacy');
  // Only a true from the service counts as consent. A missing answer or field means off.
  return answer?.help_improve === true;
}

/** Whether the user lets the application report how it is used. */
export async function readHelpImprove(): Promise<boolean> {
  // The choices are looked up after the request, not before, so one made while it was running
  // isn't missed.
  const stored = await readStored();
  return choices.find(ID) ?? stored;
}

/** Fails if the user's last choice can't be saved. Then `findSavedHelpImprove` returns what counts. */
export const chooseHelpImprove = (isOn: boolean) => choices.choose(ID, isOn, !isOn);

export const findSavedHelpImprove = () => choices.findSaved(ID);
