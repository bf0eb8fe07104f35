import type { McpServer } from '#api/backend.ts';
import type { UserConnector } from '#api/cloud.ts';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { requireSuccess } from '../require-success.ts';
import {
  changeRecord,
  DISABLED,
  deleteRecord,
  fetchRecords,
  isConnectorEnabled,
} from './custom-servers.ts';
import { fetchMcpServers, installMcpServer, removeMcpServer } from './mcp-servers.ts';

interface ServersDocument {
  mcpServers: Record<string, McpServer>;
  [more: string]: unknown;
}

/** Throws an error in the user's language if the document is invalid. */
function parseServersDocument(text: string): ServersDocument {
  const document = parseJson(text);
  const { mcpServers } = Object(document) as Partial<ServersDocument>;
  if (!mcpServers || typeof mcpServers !== 'object' || Array.isArray(mcpServers)) {
    throw new Error(translate('connectors.missing-mcp-servers'));
  }
  if (Object.keys(mcpServers).length === 0)
    throw new Error(translate('connectors.add-at-least-one'));
  return document as ServersDocument;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    const message = (error as Error).message || translate('connectors.parse-failed');
    throw new Error(translate('connectors.invalid-json', { message }));
  }
}

/** Adds the servers of the document for the user and for the agents. Returns their names. */
export async function importServers(text: string): Promise<string[]> {
  const document = parseServersDocument(text);
  const names = Object.keys(document.mcpServers);
  await addAllOrNone(names, async (install) => {
    requireSuccess(await cloudPost('/api/v1/mcp/import/local', document));
    const switchedOff: string[] = [];
    for (const [name, server] of Object.entries(document.mcpServers)) {
      if (Object(server).disabled === true) switchedOff.push(name);
      else await install(name, server);
    }
    await switchOff(switchedOff);
  });
  return names;
}

/** Not every cloud does so by itself. */
async function switchOff(names: string[]): Promise<void> {
  const records = names.length > 0 ? await fetchRecords() : [];
  for (const record of records) {
    const isMeant = isConnectorEnabled(record) && names.some((name) => isNamed(record, name));
    if (isMeant) await changeRecord(record.id, { status: DISABLED });
  }
}

export async function addRemoteServer(givenName: string, givenAddress: string): Promise<string> {
  const name = givenName.trim();
  const url = givenAddress.trim();
  if (!name) throw new Error(translate('connectors.name-required'));
  if (!URL.canParse(url)) throw new Error(translate('connectors.invalid-remote-url'));
  if (!/^https?:$/.test(new URL(url).protocol)) {
    throw new Error(translate('connectors.remote-url-protocol'));
  }
  await addAllOrNone([name], async (install) => {
    const body = { server_name: name, server_url: url };
    const answer = requireSuccess(await cloudPost('/api/v1/mcp/import/remote', body));
    const id = Number(answer.mcp_user?.id);
    if (!Number.isInteger(id) || id <= 0)
      throw new Error(translate('connectors.remote-missing-id'));
    await changeRecord(id, { mcp_key: name, mcp_desc: name });
    await install(name, { url });
  });
  return name;
}

type Install = (name: string, server: McpServer) => Promise<void>;

/** When `add` fails, its changes are undone. */
async function addAllOrNone(
  names: string[],
  add: (install: Install) => Promise<void>,
): Promise<void> {
  const hasLeft = noticeLeaving();
  const recordsBefore = await refuseTaken(names);
  const serversBefore = await fetchMcpServers();
  const touched: string[] = [];
  try {
    await add(async (name, server) => {
      // The next user must not get the server, and the keys in it.
      if (hasLeft()) throw new Error('The user has left');
      // Noted before the answer: if that gets lost, the server may still have been installed.
      touched.push(name);
      await installMcpServer(name, server);
    });
  } catch (error) {
    if (hasLeft()) throw error;
    for (const name of touched) {
      const before = serversBefore[name];
      await (before ? installMcpServer(name, before) : removeMcpServer(name)).catch(() => {});
    }
    await removeNewRecords(names, recordsBefore).catch(() => {});
    throw error;
  }
}

/** Returns the user's records as they are now. */
async function refuseTaken(names: string[]): Promise<UserConnector[]> {
  const records = await fetchRecords();
  const taken = names.find((name) => records.some((record) => isNamed(record, name)));
  if (taken) throw new Error(translate('connectors.already-exists', { name: taken }));
  return records;
}

/** Others may have been added meanwhile, on another page. */
async function removeNewRecords(names: string[], before: UserConnector[]): Promise<void> {
  const added = (await fetchRecords()).filter(
    (record) =>
      names.some((name) => isNamed(record, name)) && !before.some(({ id }) => id === record.id),
  );
  await Promise.allSettled(added.map(({ id }) => deleteRecord(id)));
}

function isNamed({ mcp_name }: UserConnector, name: string): boolean {
  return mcp_name?.toLowerCase() === name.toLowerCase();
}
