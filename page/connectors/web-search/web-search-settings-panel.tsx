/*
 * Shows the form for the web search and saves it as separate configuration entries. What is
 * displayed is the stored value overlaid with the user's unsaved changes, and only those changes
 * are kept as state. Saving doesn't rely on the displayed values: it reads the entries again,
 * overlays the changes and then writes or deletes entry by entry. After that the query is reloaded
 * and the changes are dropped, so that the form shows what is stored.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { type FormEvent, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ConfigEntry } from '#api/cloud.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { hasFailed } from '#page/foundation/query-client.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { Button } from '#page/kit/components/button.tsx';
import { SecretInput } from '#page/kit/components/secret-input.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSection,
} from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { isQueritEnabled } from '#page/run-engine/search-settings.ts';
import { SEARCH_KEY } from '../built-in/built-in-connectors.ts';
import {
  configEntriesOf,
  configEntriesQuery,
  deleteConfigEntry,
  saveConfigEntry,
} from '../built-in/config-entries.ts';
import { useNeedsOwnSearchKeys } from '../built-in/use-built-in-connectors.ts';
import { WebsiteLink } from '../display/website-link.tsx';

const QUERIT_KEY_PAGE = 'https://www.querit.ai';
const NONE: ConfigEntry[] = [];

interface WebSearchSettingsPanelProps {
  onConfigured: () => void;
}

/** Which service agents use to search the web, and whose keys. */
export function WebSearchSettingsPanel({ onConfigured }: WebSearchSettingsPanelProps) {
  const { t } = useTranslation();
  const email = useAuthStore((state) => state.email);
  const client = useQueryClient();
  const query = useQuery(configEntriesQuery(email));
  const { data, isFetched } = query;
  const isUnknown = hasFailed(query);
  // Empty while loading and also after a failed first load. The form can be used in the latter
  // case, because saving reads the entries anew.
  const entries = data ?? NONE;
  const needsKeys = useNeedsOwnSearchKeys();
  /** What the user has changed since the last save; the rest is as it was stored. */
  const [changes, setChanges] = useState<Record<string, string>>({});
  const [isSaving, setIsSaving] = useState(false);
  // An emptied field is a change to '' and must stay empty; only a missing change falls back to
  // the stored value.
  const textOf = (name: string) => changes[name] ?? storedValue(entries, name);
  // The changes hold text, so 'false' is a change like any other and switches the display off.
  // Only without a change do the stored entries decide.
  const isQuerit = changes.QUERIT_ENABLED
    ? changes.QUERIT_ENABLED === 'true'
    : isQueritEnabled(entries);

  useEffect(() => {
    if (isUnknown) toast.error(t('connectors.search-config-load-failed'));
  }, [isUnknown, t]);

  async function save(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and reload the page.
    event.preventDefault();
    setIsSaving(true);
    try {
      await saveSearchValues(changes, needsKeys);
      // Awaited before the changes are dropped, or else the fields would briefly jump back to the
      // old stored values.
      await client.invalidateQueries({ queryKey: configEntriesQuery(email).queryKey });
      setChanges({});
      onConfigured();
      toast.success(t('setting.configuration-saved-successfully'));
    } catch (error) {
      // The changes are still there after a failed save, so the user can try again without typing
      // them anew.
      tellFailure(error, t('setting.failed-to-save-configuration'));
    } finally {
      setIsSaving(false);
    }
  }

  // Read-only while saving, because a text typed during that time would be lost when the changes
  // are dropped. The switch is disabled then for the same reason.
  const field = (name: string) => ({
    value: textOf(name),
    disabled: !isFetched,
    readOnly: isSaving,
    onChange: (event: { target: { value: string } }) =>
      setChanges({ ...changes, [name]: event.target.value }),
  });
  return (
    <form className="flex flex-col gap-ds-16" onSubmit={(event) => void save(event)}>
      <SettingsRowGroup>
        <SettingsRow
          title={t('connectors.querit-configuration-title')}
          description={t('connectors.querit-search-toggle-desc')}
          action={
            <Switch
              checked={isQuerit}
              disabled={isSaving}
              aria-label={t('connectors.querit-search-toggle-title')}
              onCheckedChange={(isOn) => setChanges({ ...changes, QUERIT_ENABLED: String(isOn) })}
            />
          }
        >
          <div className="flex flex-col gap-ds-12">
            <SecretInput
              title={t('connectors.querit-api-key')}
              optional
              placeholder={t('connectors.querit-api-key-placeholder')}
              note={t('connectors.querit-api-key-note')}
              {...field('QUERIT_API_KEY')}
            />
            <WebsiteLink address={QUERIT_KEY_PAGE} label={t('connectors.querit-get-api-key')} />
          </div>
        </SettingsRow>
      </SettingsRowGroup>
      <SettingsSection
        title={t('connectors.google-fallback-title')}
        description={t('connectors.google-fallback-desc')}
        boxClassName="gap-ds-16"
      >
        {needsKeys ? (
          <>
            <SecretInput
              title={t('connectors.google-api-key')}
              placeholder={t('connectors.google-api-key-placeholder')}
              note={t('connectors.google-api-key-note')}
              {...field('GOOGLE_API_KEY')}
            />
            <SecretInput
              title={t('connectors.search-engine-id')}
              placeholder={t('connectors.search-engine-id-placeholder')}
              {...field('SEARCH_ENGINE_ID')}
            />
          </>
        ) : (
          <p className="text-ds-ink-default-default text-ds-text-base">
            {t('connectors.google-search-default-desc')}
          </p>
        )}
      </SettingsSection>
      <Button type="submit" disabled={!isFetched} isBusy={isSaving} className="self-end">
        {t(isSaving ? 'setting.saving' : 'setting.save-changes')}
      </Button>
    </form>
  );
}

function storedValue(entries: ConfigEntry[], name: string): string {
  // An entry that doesn't exist and one with an empty value look the same to the form.
  return entries.find(({ config_name }) => config_name === name)?.config_value ?? '';
}

/** What the user hasn't changed stays as another tab may have saved it. An empty value is removed. */
function saveSearchValues(changes: Record<string, string>, needsKeys: boolean): Promise<void> {
  // Obtained once for the whole save and used for the reading as well as for every write.
  const send = beginSaving();
  // Reading and writing share one turn, since what is written depends on what was read.
  return inTurn('quelix:search-settings', async () => {
    // If this fails, the save ends before anything has been written.
    const stored = await send(() => configEntriesOf(SEARCH_KEY));
    // Trimmed before the check for emptiness: ' abc ' is saved as 'abc', and a value of mere
    // spaces counts as empty and removes the entry.
    const textOf = (name: string) => (changes[name] ?? storedValue(stored, name)).trim();
    // QUERIT_ENABLED is 'true' or 'false' and thus never empty, so it is written at every save.
    // Without needsKeys the two Google values are left out entirely, which leaves their stored
    // entries alone instead of deleting them.
    const values = {
      QUERIT_ENABLED: changes.QUERIT_ENABLED ?? String(isQueritEnabled(stored)),
      QUERIT_API_KEY: textOf('QUERIT_API_KEY'),
      ...(needsKeys && {
        GOOGLE_API_KEY: textOf('GOOGLE_API_KEY'),
        SEARCH_ENGINE_ID: textOf('SEARCH_ENGINE_ID'),
      }),
    };
    // One after another. If one request fails, the rest are not sent, but the earlier ones remain
    // saved.
    for (const [config_name, config_value] of Object.entries(values)) {
      const known = stored.find((entry) => entry.config_name === config_name);
      const entry = { config_group: SEARCH_KEY, config_name, config_value };
      // An empty value without a stored entry needs no request at all.
      if (config_value) await saveConfigEntry(entry, send);
      else if (known) await deleteConfigEntry(known, send);
    }
  });
}
