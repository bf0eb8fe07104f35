/*
 * Adds MCP servers, either from a JSON document or as a single remote address, to the user's
 * records in the cloud and to the agents' local backend. As no transaction spans the two,
 * `addAllOrNone` notes the state of both first and restores it step by step when something fails.
 * Both ways of adding write to the cloud first and install locally afterwards. Names are compared
 * without regard to case throughout.
 */
import type { McpServer } from '#api/backend.ts';
import type { UserConnector } from '#api/cloud.ts';
import { cloudPost } from '#page/foundation/requests/cloud.ts';
import { isLostConnection, untilAnswered } from '#page/foundation/requests/repeat-lost-request.ts';
import { beginSaving, type Send } from '#page/foundation/requests/saving.ts';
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
  /**
   * Other top-level keys are kept, as the whole document is sent to the cloud.
   */
  [more: string]: unknown;
}

/** Throws an error in the user's language if the document is invalid. */
function parseServersDocument(text: string): ServersDocument {
  const document = parseJson(text);
  // `Object` turns null into an empty object, so the valid JSON text "null" ends in the message
  // below and not in a TypeError.
  const { mcpServers } = Object(document) as Partial<ServersDocument>;
  // Arrays need their own check, since their `typeof` is 'object' too.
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
  await addAllOrNone(names, async (send, install) => {
    await addOnce(send, names, () => cloudPost('/api/v1/mcp/import/local', document));
    const switchedOff: string[] = [];
    for (const [name, server] of Object.entries(document.mcpServers)) {
      // Only a literal `true` counts. Given { a: {}, b: { disabled: true } }, a is installed for
      // the agents, while b exists only in the cloud and is switched off there. `Object` keeps a
      // null entry from throwing here.
      if (Object(server).disabled === true) switchedOff.push(name);
      else await install(name, server);
    }
    await switchOff(send, switchedOff);
  });
  return names;
}

/** Not every cloud does so by itself. */
async function switchOff(send: Send, names: string[]): Promise<void> {
  // Skips the request when there is nothing to switch off.
  const records = names.length > 0 ? await send(fetchRecords) : [];
  for (const record of records) {
    const isMeant = isConnectorEnabled(record) && names.some((name) => isNamed(record, name));
    if (isMeant) await send(() => changeRecord(record.id, { status: DISABLED }));
  }
}

export async function addRemoteServer(givenName: string, givenAddress: string): Promise<string> {
  const name = givenName.trim();
  const url = givenAddress.trim();
  if (!name) throw new Error(translate('connectors.name-required'));
  if (!URL.canParse(url)) throw new Error(translate('connectors.invalid-remote-url'));
  // An ftp address can be parsed as well, so the protocol is checked separately.
  if (!/^https?:$/.test(new URL(url).protocol)) {
    throw new Error(translate('connectors.remote-url-protocol'));
  }
  await addAllOrNone([name], async (send, install) => {
    const body = { server_name: name, server_url: url };
    const answer = await addOnce(send, [name], () => cloudPost('/api/v1/mcp/import/remote', body));
    // Without an answer the record is already there, so its id is looked up by name.
    const record = answer
      ? answer.mcp_user
      : (await send(fetchRecords)).find((one) => isNamed(one, name));
    // A missing record gives NaN and a null id gives 0; both are refused. The error is thrown
    // inside `addAllOrNone`, so the record just added is removed again.
    const id = Number(record?.id);
    if (!Number.isInteger(id) || id <= 0)
      throw new Error(translate('connectors.remote-missing-id'));
    await send(() => changeRecord(id, { mcp_key: name, mcp_desc: name }));
    await install(name, { url });
  });
  return name;
}

/** Returns nothing if only the answer was lost: the servers are there. */
async function addOnce<Answer>(
  send: Send,
  names: string[],
  add: () => Promise<Answer>,
): Promise<Answer | undefined> {
  try {
    return requireSuccess(await send(add));
  } catch (error) {
    // A refusal by the cloud is final. Only after a lost connection is it unclear whether the
    // servers were added.
    if (!isLostConnection(error)) throw error;
    const records = await send(() => untilAnswered(fetchRecords));
    // All names must be there. If only one of two is found, the original error goes on to
    // `addAllOrNone`, which undoes the half-finished import.
    if (names.every((name) => records.some((record) => isNamed(record, name)))) return undefined;
    throw error;
  }
}

type Install = (name: string, server: McpServer) => Promise<void>;

/** When `add` fails, its changes are undone. */
async function addAllOrNone(
  names: string[],
  add: (send: Send, install: Install) => Promise<void>,
): Promise<void> {
  const send = beginSaving();
  // Both snapshots must be taken before the first change, because the undo steps compare with
  // them. They are outside the `try`: if a name is taken, nothing has changed yet and nothing is
  // undone.
  const recordsBefore = await refuseTaken(names);
  const serversBefore = await send(fetchMcpServers);
  const touched: string[] = [];
  try {
    await add(send, (name, server) =>
      send(() => {
        // Noted before the answer: if that gets lost, the server may still have been installed.
        touched.push(name);
        return installMcpServer(name, server);
      }),
    );
  } catch (error) {
    // A failing undo step is ignored, so that the remaining ones still run and the caller gets the
    // original error.
    const undo = (step: () => Promise<unknown>) => send(step).catch(() => {});
    for (const name of touched) {
      // The agents may already have had a server of this name that the cloud didn't know. Its
      // earlier settings are put back instead of removing it.
      const before = serversBefore[name];
      await undo(() => (before ? installMcpServer(name, before) : removeMcpServer(name)));
    }
    await undo(() => removeNewRecords(names, recordsBefore));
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
  // A record must match by name and also be absent from the snapshot. The name alone spares
  // servers that were added elsewhere in the meantime; the id spares those that existed before.
  const added = (await fetchRecords()).filter(
    (record) =>
      names.some((name) => isNamed(record, name)) && !before.some(({ id }) => id === record.id),
  );
  await Promise.allSettled(added.map(({ id }) => deleteRecord(id)));
}

/**
 * "Tea" and "tea" count as the same server. A record without a name matches none.
 */
function isNamed({ mcp_name }: UserConnector, name: string): boolean {
  return mcp_name?.toLowerCase() === name.toLowerCase();
}
