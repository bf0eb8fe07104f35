import type { ModelProvider } from '#api/cloud.ts';
import { getAuthStore, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { listOf, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { isWebSearchConfigured } from '#page/run-engine/search-settings.ts';
import { isLocal, showPreferred } from './provider-records.ts';

/** How often the user has chosen a model. */
let choices = 0;

/** Returns a function that says whether the user has chosen another model since. */
export function noticeChoice(): () => boolean {
  const choice = choices;
  const { modelType } = getAuthStore();
  return () => choices !== choice || getAuthStore().modelType !== modelType;
}

/** Makes new sessions use this provider. Returns whether they will; the user has been told if not. */
export async function makeDefault(provider: ModelProvider): Promise<boolean> {
  choices += 1;
  void warnIfWebSearchMissing();
  try {
    requireAccepted(await cloudPost('/api/v1/provider/prefer', { provider_id: provider.id }));
  } catch (error) {
    console.error('Error switching model:', error);
    toast.error(translate('setting.failed-to-save-configuration'));
    return false;
  }
  showPreferred(provider.id);
  const { setModelType, setHasModelConfigured } = getAuthStore();
  setModelType(isLocal(provider) ? 'local' : 'custom');
  setHasModelConfigured(true);
  return true;
}

/** The cloud's own models search the web without a key; the user's don't. */
async function warnIfWebSearchMissing(): Promise<void> {
  const entries = await cloudGet('/api/v1/configs').catch(() => null);
  if (!entries || isWebSearchConfigured(listOf(entries))) return;
  toast(translate('setting.warning-google-search-not-configured'), {
    description: translate('setting.search-functionality-may-be-limited-without-google-api'),
  });
}

/** Keeps the previous cloud model unless one is given. */
export function makeCloudDefault(modelId?: string): void {
  choices += 1;
  const { setModelType, setCloudModelType } = getAuthStore();
  setModelType('cloud');
  if (modelId) setCloudModelType(modelId);
}

/** Runs take the preferred record, unless the cloud's models or a subscription are chosen. */
export function useIsDefault(record: ModelProvider | undefined): boolean {
  const takesRecord = useAuthStore(({ modelType }) => isOwnModel(modelType));
  return takesRecord && record?.prefer === true;
}

export function isOwnModel(modelType: string): boolean {
  return modelType !== 'cloud' && modelType !== 'codex_subscription';
}
