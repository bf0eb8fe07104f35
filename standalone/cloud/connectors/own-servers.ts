/*
 * Keeps the MCP servers that an account has added itself, and answers the routes that list,
 * change, remove and import them. Both imports take the same path: refuseTaken compares the names
 * with those of the caller's servers, toRecord turns each description into a row, and the table
 * adds it. The caller is passed to the table with each call.
 */
import type { McpServer } from '#api/backend.ts';
import type { CloudRequests, UserConnector } from '#api/cloud.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { Account } from '../accounts.ts';
import { ownTable } from '../own-table.ts';

const ENABLED = 1;
const DISABLED = 2;
const LOCAL = 1;
const REMOTE = 2;

/** The MCP servers that users have added, available on all their computers. */
export function ownServerRoutes(records: Records): Routes<CloudRequests, Account> {
  const servers = ownTable<UserConnector>(records, 'connectors');

  // Upper and lower case count as the same, so "Files" is refused with a 409 if the caller already
  // has "files". Servers of other accounts don't matter.
  function refuseTaken(caller: Account, names: string[]): void {
    const isTaken = (name: string) =>
      servers.of(caller).some(({ mcp_name }) => mcp_name.toLowerCase() === name.toLowerCase());
    const taken = names.find(isTaken);
    if (taken !== undefined) throw new Refused(409, say('{name} already exists', { name: taken }));
  }

  return {
    'GET /api/v1/mcp/users': ({ caller }) => ({ items: servers.of(caller) }),
    'PUT /api/v1/mcp/users/{connectorId}': ({ caller, parameters, body }) =>
      servers.change(caller, parameters.connectorId, body),
    'DELETE /api/v1/mcp/users/{connectorId}': ({ caller, parameters }) =>
      servers.remove(caller, parameters.connectorId),
    'POST /api/v1/mcp/import/local': ({ caller, body }) => {
      // Object() makes an empty object of a missing or null value, so that it ends in the 422
      // below.
      const given = Object.entries(Object(body.mcpServers) as Record<string, McpServer>);
      if (given.length === 0) throw new Refused(422, 'mcpServers is missing');
      // All names are checked before the first server is added, so one taken name refuses the
      // whole import with nothing stored.
      refuseTaken(
        caller,
        given.map(([name]) => name),
      );
      for (const [name, server] of given) servers.add(caller, toRecord(name, server));
      return {};
    },
    'POST /api/v1/mcp/import/remote': ({ caller, body }) => {
      const name = requiredText(body, 'server_name').trim();
      refuseTaken(caller, [name]);
      const url = requiredText(body, 'server_url').trim();
      return { mcp_user: servers.add(caller, toRecord(name, { url })) };
    },
  };
}

function toRecord(name: string, server: McpServer): Omit<UserConnector, 'id'> {
  // Fields that have no column of their own are gathered in "more", so they aren't lost.
  const { command, args, env, url, description, disabled, ...more } = Object(server) as McpServer;
  const list = normalizeConnectorArgs(args);
  return {
    mcp_name: name,
    mcp_key: name,
    mcp_desc: description ?? '',
    command,
    args: list.length > 0 ? JSON.stringify(list) : '',
    env,
    server_url: url,
    more,
    // A server with a command runs on the user's computer, even if it also has an address.
    type: url && !command ? REMOTE : LOCAL,
    status: disabled === true ? DISABLED : ENABLED,
  };
}
