/*
 * Joins the saved values of one entry with what the settings store holds under the same id: the
 * draft, the field errors and the step under way. Edits go back into that store, so the hook
 * itself keeps no form state. The caller has to attach `panel`, since `submit` passes its element
 * on to `saveOrFocusFault`.
 */
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { saveOrFocusFault } from '#page/kit/focus-first-fault.ts';
import { type FieldErrors, useModelSettings } from './model-settings.ts';
import { type ProviderForm, withChange } from './provider-form.ts';

/** The form of a catalogue entry: its saved values with the user's unsaved changes. */
export function useProviderForm(entryId: string, saved: ProviderForm) {
  const { t } = useTranslation();
  const draft = useModelSettings(({ drafts }) => drafts[entryId]);
  const errors = useModelSettings(({ fieldErrors }) => fieldErrors[entryId]);
  const step = useModelSettings(({ saving }) => saving[entryId]);
  const edit = useModelSettings((state) => state.edit);
  // An error is either a text key, translated on each render so that it follows the language, or
  // an object whose `reason` is shown as it is.
  const texts = Object.entries<FieldErrors[keyof FieldErrors]>(errors ?? {}).map(
    ([field, error]) => [field, typeof error === 'string' ? t(error) : error?.reason],
  );
  const panel = useRef<HTMLDivElement>(null);

  /** Returns whether it was saved. */
  async function submit(save: () => Promise<boolean>): Promise<boolean> {
    // While a step is under way this gives false without calling `save`, so a second click starts
    // nothing.
    return !step && saveOrFocusFault(panel.current, save);
  }

  return {
    panel,
    form: withChange(saved, draft),
    errors: Object.fromEntries(texts) as Partial<Record<keyof ProviderForm, string>>,
    step,
    submit,
    change: (change: Partial<ProviderForm>) => edit(entryId, change),
  };
}
