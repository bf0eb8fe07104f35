import type { ConfigEntry, NewConfigEntry } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { queryClient, UNTIL_ANSWERED } from '#page/foundation/query-client.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import {
  ignoreGone,
  listOf,
  type RequestError,
} from '#page/foundation/requests/service-response.ts';
import { requireSuccess } from '../require-success.ts';
import { isOfConnector } from './built-in-connectors.ts';

/** The user's values for connectors. Every screen that knows them shares this query. */
export function configEntriesQuery(email: string | null) {
  return {
    queryKey: ['connectors', email, 'settings'],
    queryFn: async () => listOf<ConfigEntry>(await cloudGet('/api/v1/configs')),
    retry: false,
    ...UNTIL_ANSWERED,
  } as const;
}

function readConfigEntries(): Promise<ConfigEntry[]> {
  return queryClient.fetchQuery(configEntriesQuery(getAuthStore().email));
}

/** Stores one value of a connector where the agents find it. */
export async function saveEnvAndConfig(group: string, name: string, value: string): Promise<void> {
  const { email } = getAuthStore();
  await saveConfigEntry({ config_group: group, config_name: name, config_value: value });
  if (email) await getHost().desktopApi?.envWrite(email, { key: name, value });
}

/** Creates the value, or changes the one of that name: a user has each name only once, in any group. */
export async function saveConfigEntry(entry: NewConfigEntry): Promise<void> {
  if (await changeExisting(entry)) return;
  try {
    requireSuccess(await cloudPost('/api/v1/configs', entry));
  } catch (error) {
    // Another page has created it first.
    const { status, message } = error as RequestError;
    const isTaken = status === 409 || /already exists/i.test(message);
    if (!isTaken || !(await changeExisting(entry))) throw error;
  }
}

async function changeExisting(entry: NewConfigEntry): Promise<boolean> {
  const known = (await readConfigEntries()).find(
    ({ config_name }) => config_name === entry.config_name,
  );
  if (!known) return false;
  requireSuccess(await cloudPut(at('/api/v1/configs/{configId}', { configId: known.id }), entry));
  return true;
}

export async function deleteConfigEntry({ id: configId }: ConfigEntry): Promise<void> {
  const path = at('/api/v1/configs/{configId}', { configId });
  await cloudDelete(path).then(requireSuccess).catch(ignoreGone);
}

export async function configEntriesOf(key: string): Promise<ConfigEntry[]> {
  return (await readConfigEntries()).filter((entry) => isOfConnector(entry, key));
}
