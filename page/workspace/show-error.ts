/*
 * Shows an error as a toast whose text is also its id, and adds a button that leads to the models
 * settings if the error is for want of a model.
 */
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { isForWantOfModel } from '#page/run-engine/chat/index.ts';

export function showError(error: unknown, otherwise: string): void {
  const onClick = () => openSettingsSection('models');
  const reason = reasonOf(error, otherwise);
  toast.error(reason, {
    // Another try that fails in the same way needs no second notice.
    id: reason,
    action: isForWantOfModel(error) && { label: translate('layout.select-model-cta'), onClick },
  });
}
