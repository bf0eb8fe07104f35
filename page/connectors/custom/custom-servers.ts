import type { McpServer } from '#api/backend.ts';
import type { UserConnector } from '#api/cloud.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { workersWithServer } from '#page/foundation/account/workers.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { cloudDelete, cloudGet, cloudPut } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { beginSaving } from '#page/foundation/requests/saving.ts';
import { ignoreGone, isNotFound, listOf } from '#page/foundation/requests/service-response.ts';
import { requireSuccess } from '../require-success.ts';
import { parseMcpArgs, serializeMcpArgs } from './mcp-args.ts';
import { installMcpServer, removeMcpServer, updateMcpServer } from './mcp-servers.ts';

const REMOTE = 2;
const ENABLED = 1;
export const DISABLED = 2;

export function isRemoteConnector({ type }: UserConnector): boolean {
  return Number(type) === REMOTE;
}

export function isConnectorEnabled({ status }: UserConnector): boolean {
  return Number(status) === ENABLED;
}

/** The name under which the agents know it. */
export function serverNameOf({ mcp_key, mcp_name }: UserConnector): string {
  return mcp_key || mcp_name;
}

/** Takes effect with the agents' next task. Returns false if the cloud couldn't store it. */
export function setCustomMcpServerEnabled(
  record: UserConnector,
  enabled: boolean,
): Promise<boolean> {
  const send = beginSaving();
  const name = serverNameOf(record);
  const server = enabled ? toMcpServer(record) : null;
  return inTurn(turnOf(record), async () => {
    await send(() => (server ? installMcpServer(name, server) : removeMcpServer(name)));
    await send(async () => giveToWorkers(record, server));
    try {
      await send(() => changeRecord(record.id, { status: enabled ? ENABLED : DISABLED }));
      return true;
    } catch (error) {
      if (!isNotFound(error)) return false;
      // It was deleted on another page.
      await send(() => removeMcpServer(name));
      throw error;
    }
  });
}

function turnOf({ id }: UserConnector): string {
  return `quelix:mcp-server:${id}`;
}

/** What the user can change. */
export interface McpServerEditForm {
  mcp_name: string;
  mcp_desc: string;
  command: string;
  argsArr: string[];
  env: Record<string, string>;
  server_url: string;
}

export function toEditForm(record: UserConnector): McpServerEditForm {
  return {
    mcp_name: record.mcp_name ?? '',
    mcp_desc: record.mcp_desc ?? '',
    command: record.command ?? '',
    argsArr: parseMcpArgs(record.args ?? ''),
    env: { ...record.env },
    server_url: record.server_url ?? '',
  };
}

export async function saveCustomMcpServer(
  form: McpServerEditForm,
  record: UserConnector,
): Promise<void> {
  const send = beginSaving();
  await inTurn(turnOf(record), async () => {
    // Another tab may have changed it since it was shown.
    const now = (await send(fetchRecords)).find(({ id }) => id === record.id) ?? record;
    const merged = mergeChanges(toEditForm(record), form, toEditForm(now)).value;
    const { mcp_name, mcp_desc, command, argsArr, env, server_url } = merged;
    const change = isRemoteConnector(now)
      ? { mcp_name, mcp_desc, server_url }
      : { mcp_name, mcp_desc, command, args: serializeMcpArgs(argsArr), env };
    await send(() => changeRecord(now.id, change));
    // Otherwise a disabled one would be back among the agents' servers.
    if (!isConnectorEnabled(now)) return;
    const server = toMcpServer({ ...now, ...change });
    await send(() => updateMcpServer(serverNameOf(now), server));
    await send(async () => giveToWorkers(now, server));
  });
}

/** Each of the user's workers has a copy of the servers that it uses. */
function giveToWorkers(record: UserConnector, server: McpServer | null): void {
  const { email, workerListData, setWorkerList } = getAuthStore();
  const workers = workerListData[email ?? ''];
  const changed = { id: record.id, name: serverNameOf(record), server };
  if (workers) setWorkerList(workersWithServer(workers, changed));
}

/** It stays listed until the agents no longer have it, so that a deletion that was cut short can be repeated. */
export async function deleteCustomMcpServer(record: UserConnector): Promise<void> {
  const send = beginSaving();
  const name = serverNameOf(record);
  await inTurn(turnOf(record), async () => {
    if (name) await send(() => removeMcpServer(name));
    await send(() => deleteRecord(record.id));
    await send(async () => getAuthStore().checkAgentTool(record.mcp_name));
  });
}

/** The servers that the user added. */
export async function fetchRecords(): Promise<UserConnector[]> {
  return listOf(await cloudGet('/api/v1/mcp/users'));
}

export async function changeRecord(
  connectorId: number,
  change: Partial<Omit<UserConnector, 'id'>>,
): Promise<void> {
  requireSuccess(await cloudPut(at('/api/v1/mcp/users/{connectorId}', { connectorId }), change));
}

export async function deleteRecord(connectorId: number): Promise<void> {
  const path = at('/api/v1/mcp/users/{connectorId}', { connectorId });
  await cloudDelete(path).then(requireSuccess).catch(ignoreGone);
}

function toMcpServer(record: UserConnector): McpServer {
  const { mcp_desc, command, args, env, server_url } = record;
  // It may have been off when it was added.
  const { disabled: _, ...more } = record.more ?? {};
  if (isRemoteConnector(record)) return { ...more, url: server_url ?? '' };
  return {
    ...more,
    description: mcp_desc ?? '',
    command: command ?? '',
    args: parseMcpArgs(args ?? ''),
    ...(env && Object.keys(env).length > 0 && { env }),
  };
}
