import { useTranslation } from 'react-i18next';
import { type FieldErrors, useModelSettings } from './model-settings.ts';
import type { ProviderForm } from './provider-form.ts';

/** The form of a catalogue entry: its saved values with the user's unsaved changes. */
export function useProviderForm(entryId: string, saved: ProviderForm) {
  const { t } = useTranslation();
  const draft = useModelSettings(({ drafts }) => drafts[entryId]);
  const errors = useModelSettings(({ fieldErrors }) => fieldErrors[entryId]);
  const isSaving = useModelSettings(({ saving }) => saving[entryId] === true);
  const edit = useModelSettings((state) => state.edit);
  const texts = Object.entries<FieldErrors[keyof FieldErrors]>(errors ?? {}).map(
    ([field, error]) => [field, typeof error === 'string' ? t(error) : error?.reason],
  );
  return {
    form: { ...saved, ...draft },
    errors: Object.fromEntries(texts) as Partial<Record<keyof ProviderForm, string>>,
    isSaving,
    change: (change: Partial<ProviderForm>) => edit(entryId, change),
  };
}
