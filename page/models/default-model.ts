import type { ModelProvider } from '#api/cloud.ts';
import type { AuthRecord } from '#page/foundation/account/auth-record.ts';
import { getAuthStore, noticeLeaving, useAuthStore } from '#page/foundation/account/auth-store.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { listOf, requireAccepted } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { tellFailure, toast, untilGone } from '#page/kit/components/toaster.tsx';
import { isWebSearchConfigured } from '#page/run-engine/search-settings.ts';
import {
  isLocal,
  reloadModelProviders,
  reloadProvidersInOtherTabs,
  showPreferred,
} from './provider-records.ts';

export interface Choice {
  number: number;
  /** What the account had then. */
  modelType: AuthRecord['modelType'];
}

/** The notice that a model works. */
export const VERIFIED = 'model-verified';

let choices = 0;
/**
 * The latest that takes effect, with what the account has since. Earlier ones, whose models are still being
 * tried, no longer will.
 */
let latest: Choice = { number: 0, modelType: 'cloud' };

/** Call this when the user chooses a model, also by saving one. */
export function beginChoice(): Choice {
  choices += 1;
  return { number: choices, modelType: getAuthStore().modelType };
}

function isOvertaken({ number, modelType }: Choice): boolean {
  const now = getAuthStore().modelType;
  // Subscriptions and other tabs change only the type.
  return number < latest.number || (now !== modelType && now !== latest.modelType);
}

/**
 * Makes new sessions use this provider, unless the user has chosen another model since. Returns false if that
 * failed, after telling the user.
 */
export async function makeDefault(
  provider: ModelProvider,
  choice = beginChoice(),
): Promise<boolean> {
  if (isOvertaken(choice)) return true;
  latest = { ...choice, modelType: getAuthStore().modelType };
  void warnIfWebSearchMissing(choice);
  const send = beginSaving();
  try {
    await inTurn('quelix:default-model', async () => {
      if (isOvertaken(choice)) return;
      const body = { provider_id: provider.id };
      requireAccepted(await send(() => cloudPost('/api/v1/provider/prefer', body)));
    });
  } catch (error) {
    if (isOvertaken(choice)) return true;
    console.error('Error switching model:', error);
    tellFailure(error, translate('setting.failed-to-save-configuration'));
    // It may be the one that was chosen just before.
    await send(reloadModelProviders).catch(() => {});
    return false;
  }
  if (isOvertaken(choice)) return true;
  showPreferred(provider.id);
  reloadProvidersInOtherTabs();
  const { setModelType, setHasModelConfigured } = getAuthStore();
  latest = { ...choice, modelType: isLocal(provider) ? 'local' : 'custom' };
  setModelType(latest.modelType);
  setHasModelConfigured(true);
  return true;
}

/** The cloud's own models search the web without a key; the user's don't. */
async function warnIfWebSearchMissing(choice: Choice): Promise<void> {
  const hasLeft = noticeLeaving();
  await untilGone(VERIFIED);
  const entries = await cloudGet('/api/v1/configs').catch(() => null);
  if (!entries || isWebSearchConfigured(listOf(entries))) return;
  if (hasLeft() || isOvertaken(choice)) return;
  toast(translate('setting.warning-google-search-not-configured'), {
    description: translate('setting.search-functionality-may-be-limited-without-google-api'),
  });
}

/** Keeps the previous cloud model unless one is given. */
export function makeCloudDefault(modelId?: string): void {
  latest = { ...beginChoice(), modelType: 'cloud' };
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
