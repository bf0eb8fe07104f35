import type { ModelProvider } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useModelSettings } from './model-settings.ts';
import type { ProviderForm } from './provider-form.ts';

/** The form of a catalogue entry: its saved values with the user's unsaved changes. */
export function useProviderForm(entryId: string, saved: ProviderForm) {
  const draft = useModelSettings(({ drafts }) => drafts[entryId]);
  const errors = useModelSettings(({ fieldErrors }) => fieldErrors[entryId]);
  const isSaving = useModelSettings(({ saving }) => saving[entryId] === true);
  const edit = useModelSettings((state) => state.edit);
  return {
    form: { ...saved, ...draft },
    errors: errors ?? {},
    isSaving,
    change: (change: Partial<ProviderForm>) => edit(entryId, change),
  };
}

/** Runs take the preferred record, unless the cloud's models or a subscription are chosen. */
export function useIsDefault(record: ModelProvider | undefined): boolean {
  const takesRecord = useAuthStore(({ modelType }) => isOwnModel(modelType));
  return takesRecord && record?.prefer === true;
}

export function isOwnModel(modelType: string): boolean {
  return modelType !== 'cloud' && modelType !== 'codex_subscription';
}
