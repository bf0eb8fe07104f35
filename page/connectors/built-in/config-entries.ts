/*
 * Reads, saves and deletes the user's config entries in the cloud. Saves and deletes of one
 * config_name pass through inTurn under the same turn name, and a save looks the name up in the
 * list before it either creates or updates. Reads outside React go through the query that the
 * screens use, keyed by the email of the account. Saving for the agents has a second step, which
 * writes the value to the desktop host's environment.
 */
import type { ConfigEntry, NewConfigEntry } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { getHost } from '#page/foundation/host.tsx';
import { inTurn } from '#page/foundation/in-turn.ts';
import { queryClient, UNTIL_ANSWERED } from '#page/foundation/query-client.ts';
import { cloudDelete, cloudGet, cloudPost, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving, createOrUpdate } from '#page/foundation/requests/saving.ts';
import { ignoreGone, listOf } from '#page/foundation/requests/service-response.ts';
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

/**
 * The result lands in the cache under the same key as the screens' query, so they show what was
 * read here.
 */
function readConfigEntries(): Promise<ConfigEntry[]> {
  return queryClient.fetchQuery(configEntriesQuery(getAuthStore().email));
}

/** Stores one value of a connector where the agents find it. */
export async function saveEnvAndConfig(
  group: string,
  name: string,
  value: string,
  send = beginSaving(),
): Promise<void> {
  // Read before the save is awaited, so the environment write goes to the account that began it,
  // even if the user changes meanwhile.
  const { email } = getAuthStore();
  await saveConfigEntry({ config_group: group, config_name: name, config_value: value }, send);
  // Reached only if the cloud accepted the value. Without an email or a desktop host, the value is
  // in the cloud only.
  if (email) await getHost().desktopApi?.envWrite(email, { key: name, value });
}

/** Creates the value, or changes the one of that name: a user has each name only once, in any group. */
export async function saveConfigEntry(entry: NewConfigEntry, send = beginSaving()): Promise<void> {
  await inTurn(turnOf(entry), () =>
    createOrUpdate(send, {
      // The lookup belongs inside the turn, next to the write that depends on it. Done earlier, it
      // could miss an entry created by the save before.
      find: async () =>
        (await readConfigEntries()).find(({ config_name }) => config_name === entry.config_name),
      create: async () => requireSuccess(await cloudPost('/api/v1/configs', entry)),
      update: async ({ id: configId }) =>
        requireSuccess(await cloudPut(at('/api/v1/configs/{configId}', { configId }), entry)),
    }),
  );
}

export function deleteConfigEntry(entry: ConfigEntry, send = beginSaving()): Promise<unknown> {
  const path = at('/api/v1/configs/{configId}', { configId: entry.id });
  // ignoreGone stands last so that it receives failures of the request as well as those that
  // requireSuccess throws.
  return inTurn(turnOf(entry), () =>
    send(() => cloudDelete(path).then(requireSuccess).catch(ignoreGone)),
  );
}

function turnOf({ config_name }: NewConfigEntry): string {
  // Leaves out the group because entries are matched by name alone, so equal names in two groups
  // must share a turn.
  return `quelix:config:${config_name}`;
}

export async function configEntriesOf(key: string): Promise<ConfigEntry[]> {
  return (await readConfigEntries()).filter((entry) => isOfConnector(entry, key));
}
