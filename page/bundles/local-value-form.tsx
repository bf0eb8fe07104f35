/*
 * Renders the form for a single value that a bundle needs and hands the typed text to
 * `install.saveLocalValue`. The field is uncontrolled: its text is read from the form on submit,
 * never enters React state, and is cleared after a successful save. Whether the value is
 * configured and available decides between a badge, a warning and the wording of the button.
 */
import { Check } from 'lucide-react';
import type { FormEvent } from 'react';
import { useTranslation } from 'react-i18next';
import type { ValueRequirement } from '#api/bundle-installs.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Input } from '#page/kit/components/input.tsx';
import type { BundleInstall } from './bundle-install.ts';
import { BusyButton } from './install-controls.tsx';

interface LocalValueFormProps {
  install: BundleInstall;
  item: ValueRequirement;
}

/** Saves a value that stays on this computer. The page keeps it nowhere but in the field. */
export function LocalValueForm({ install, item }: LocalValueFormProps) {
  const { t } = useTranslation();
  const { requirement_kind, requirement_key, mcp_id, description, required, configured } = item;
  // There are three cases. Configured and available shows the badge and "replace"; configured but
  // unavailable shows the warning and "save", as the value has to be entered again; not configured
  // shows just "save".
  const isStored = configured && item.available;
  const name = valueRequirementLabel(item);
  const about =
    requirement_kind === 'mcp_secret'
      ? t('layout.workspace-bundle-secret-for', { name: mcp_id || t('setting.mcp-server') })
      : description || t('layout.workspace-bundle-local-environment-value');

  async function save(event: FormEvent<HTMLFormElement>): Promise<void> {
    event.preventDefault();
    // The name has to match that of the input below, since the cast hides a null that would make
    // the next line throw. The form is read before the first await because `currentTarget` is
    // reset once the event has been handled.
    const field = event.currentTarget.elements.namedItem('local-value') as HTMLInputElement;
    const { value } = field;
    // An empty text is never sent. The browser's own check stops it only for required values, so
    // this covers the optional ones. If the save gives false, the text stays in the field for
    // another try.
    const isSaved = value !== '' && (await install.saveLocalValue(item, value));
    // The user may have typed on.
    if (isSaved && field.value === value) field.value = '';
  }
  return (
    <form
      onSubmit={(event) => void save(event)}
      className="flex flex-col gap-ds-8 rounded-field bg-ds-neutral-subtle-default p-ds-12"
    >
      <div className="flex items-start justify-between gap-ds-8">
        <div className="wrap-anywhere min-w-0">
          <p className="font-medium text-ds-ink-default-default">{name}</p>
          <p className="text-ds-text-meta">
            {about} · {t(required ? 'layout.required' : 'layout.optional')}
          </p>
        </div>
        {isStored && (
          <Badge variant="secondary" tone="success" size="sm" className="shrink-0">
            <Check aria-hidden className="size-icon-xs" />
            {t('layout.workspace-bundle-stored-locally')}
          </Badge>
        )}
      </div>
      {configured && !item.available && (
        <p className="text-ds-warning-text">
          {t('layout.workspace-bundle-local-value-unavailable')}
        </p>
      )}
      <div className="flex items-center gap-ds-8">
        <Input
          name="local-value"
          type="password"
          size="sm"
          autoComplete="off"
          required={required}
          aria-label={t('layout.workspace-bundle-local-value-for', { name })}
          placeholder={
            isStored
              ? t('layout.workspace-bundle-enter-replacement-value')
              : item.example || t('layout.workspace-bundle-enter-local-value')
          }
        />
        <BusyButton install={install} busyKey={requirement_key} type="submit" variant="secondary">
          {t(isStored ? 'layout.replace' : 'setting.save')}
        </BusyButton>
      </div>
    </form>
  );
}

/**
 * Prefers the readable name and otherwise cuts one out of the key. `environment:API_URL` gives
 * `API_URL`, and `mcp_secret:search:token` without a slot id gives `token`. A key that ends in a
 * colon has an empty last part, so the whole key is used and the label isn't blank.
 */
function valueRequirementLabel(requirement: ValueRequirement): string {
  const { requirement_kind, requirement_key, name, slot_id } = requirement;
  if (requirement_kind === 'environment') {
    return name || requirement_key.replace(/^environment:/, '');
  }
  return slot_id || requirement_key.split(':').at(-1) || requirement_key;
}
