import { useQueries, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { ConfigOption, TriggerConfigSchema } from '#api/automations.ts';
import type { ConfigEntry } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import { cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { isCredential } from './config-checks.ts';

const entriesKey = (group: string) => ['configs', group];

/** What the cloud has for the fields of a schema: the user's credentials, and options to choose from. */
export function useConfigForm(schema: TriggerConfigSchema) {
  const { t } = useTranslation();
  const client = useQueryClient();
  const properties = useMemo(() => Object.entries(schema.properties), [schema]);
  const groups = useMemo(
    () => [...new Set(properties.flatMap(([, { config_group }]) => config_group ?? []))],
    [properties],
  );
  const entries = useQueries({
    queries: groups.map((group) => ({
      queryKey: entriesKey(group),
      queryFn: async () =>
        listOf<ConfigEntry>(await cloudGet('/api/v1/configs', { config_group: group })),
    })),
    combine: (results) => results.flatMap(({ data = [] }) => data),
  });
  const saved = useMemo(
    () => new Map(entries.map((entry) => [entry.config_name, entry])),
    [entries],
  );
  const hasCredentials = properties.every(([name, one]) => !isCredential(one) || saved.has(name));

  const withOptions = properties.filter(([, one]) => one['api:GET'] && !one.config_group);
  const options = useQueries({
    queries: withOptions.map(([, property]) => ({
      queryKey: ['trigger-options', property['api:GET']],
      queryFn: () => fetchOptions(property['api:GET'] ?? ''),
      enabled: hasCredentials,
    })),
    combine: (results) => new Map(withOptions.map(([name], index) => [name, results[index]?.data])),
  });

  /** Fails after it has told the user. */
  async function saveConfigEntry(name: string, text: string): Promise<void> {
    const group = schema.properties[name]?.config_group ?? 'default';
    const entry = { config_group: group, config_name: name, config_value: text };
    const known = saved.get(name);
    try {
      if (known) await cloudPut(at('/api/v1/configs/{configId}', { configId: known.id }), entry);
      else await cloudPost('/api/v1/configs', entry);
    } catch (error) {
      console.error('Failed to save config:', error);
      toast.error(t('triggers.dynamic.config-save-error'));
      throw error;
    }
    toast.success(t(`triggers.dynamic.config-${known ? 'updated' : 'saved'}`));
    await client.invalidateQueries({ queryKey: entriesKey(group) });
  }

  return { saved, hasCredentials, options, saveConfigEntry };
}

export interface LoadedOptions {
  options: ConfigOption[];
  /** Why the service has none. */
  refusal?: string;
}

async function fetchOptions(path: string): Promise<LoadedOptions> {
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
