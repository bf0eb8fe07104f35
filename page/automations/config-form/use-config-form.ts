/*
 * Connects a schema to the cloud: it loads the saved credentials of the schema's groups, then the
 * option lists of its fields, and saves new credentials. Options are requested once all
 * credentials are there. Saving a credential reloads the entries, from which the saved map and
 * hasCredentials are worked out again, and that can set the option requests going.
 */
import { useQueries, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { ConfigOption, TriggerConfigSchema } from '#api/automations.ts';
import type { ConfigEntry } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import { configEntriesQuery, saveConfigEntry } from '#page/connectors/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { isCredential } from './config-checks.ts';

/**
 * One shared array, because a new [] on each render would rebuild the saved map and set off the
 * effects that depend on it.
 */
const NONE: ConfigEntry[] = [];

/** The user's saved credentials for the fields of a schema, and the options that the cloud offers. */
export function useConfigForm(schema: TriggerConfigSchema) {
  const { t } = useTranslation();
  const client = useQueryClient();
  const properties = useMemo(() => Object.entries(schema.properties), [schema]);
  // Each group once, without the fields that have none: two fields of 'slack' and one without a
  // group give ['slack'].
  const groups = useMemo(
    () => [...new Set(properties.flatMap(([, { config_group }]) => config_group ?? []))],
    [properties],
  );
  const email = useAuthStore((state) => state.email);
  const entriesQuery = configEntriesQuery(email);
  // A schema without groups needs no request for entries.
  const { data: entries = NONE } = useQuery({ ...entriesQuery, enabled: groups.length > 0 });
  const saved = useMemo(() => {
    const own = entries.filter(({ config_group }) => groups.includes(config_group));
    return new Map(own.map((entry) => [entry.config_name, entry]));
  }, [entries, groups]);
  // True for a schema without credentials. With some, it stays false until the entries have
  // loaded.
  const hasCredentials = properties.every(([name, one]) => !isCredential(one) || saved.has(name));

  const withOptions = properties.filter(([, one]) => one['api:GET'] && !one.config_group);
  const options = useQueries({
    queries: withOptions.map(([, property]) => ({
      queryKey: ['trigger-options', property['api:GET']],
      queryFn: () => fetchOptions(property['api:GET'] ?? ''),
      enabled: hasCredentials,
    })),
    // Results come in the order of the queries, so the index leads back to the field's name. The
    // data is undefined until an answer is there.
    combine: (results) => new Map(withOptions.map(([name], index) => [name, results[index]?.data])),
  });

  /** Tells the user about a failure, then throws it. */
  async function saveCredential(name: string, text: string): Promise<void> {
    const group = schema.properties[name]?.config_group ?? 'default';
    const isKnown = saved.has(name);
    try {
      await saveConfigEntry({ config_group: group, config_name: name, config_value: text });
    } catch (error) {
      console.error('Failed to save config:', error);
      tellFailure(error, t('triggers.dynamic.config-save-error'));
      // CredentialField needs the error to know that it must keep the typed text.
      throw error;
    }
    toast.success(t(`triggers.dynamic.config-${isKnown ? 'updated' : 'saved'}`));
    // Awaited, so the caller continues after the reload and sees the new entry.
    await client.invalidateQueries({ queryKey: entriesQuery.queryKey });
  }

  return { saved, hasCredentials, options, saveCredential };
}

export interface LoadedOptions {
  options: ConfigOption[];
  /** Why there are no options. */
  refusal?: string;
}

/**
 * Accepts three shapes of answer. { channels: [{ id: 'C1', name: 'general' }] } gives the value
 * 'C1' with the label '#general', a textual detail becomes the refusal, and the rest is read as a
 * list, where { id: '7', name: 'Ann' } gives '7' with the label 'Ann'.
 */
async function fetchOptions(path: string): Promise<LoadedOptions> {
  // The path comes from the schema at run time, so the cast to a known path just satisfies the
  // types.
  const answer: unknown = await cloudGet(`/api/v1/${path}` as '/api/v1/user/me');
  if (isRecord(answer) && Array.isArray(answer.channels)) {
    return {
      options: answer.channels.map(({ id, name }) => ({ value: id, label: `#${name}` })),
    };
  }
  if (isRecord(answer) && typeof answer.detail === 'string') {
    return { options: [], refusal: answer.detail };
  }
  const items = listOf<{ id?: string; value?: string; name?: string; label?: string }>(answer);
  return {
    options: items.map(({ id, value, name, label }) => ({
      value: id ?? value ?? '',
      label: name ?? label ?? id ?? '',
    })),
  };
}
