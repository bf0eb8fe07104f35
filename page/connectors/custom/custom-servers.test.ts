/*
 * Runs the custom server functions against two in-memory services: the cloud's list of the user's
 * connectors and the agents' map of servers by name. Handlers set up before each test read and
 * change those two variables, so a test acts through the real functions and then compares both
 * sides. Many tests replace one handler to refuse, to lose an answer or to log the user out
 * midway, which shows whether the two sides still agree afterwards.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { McpServer } from '#api/backend.ts';
import type { UserConnector } from '#api/cloud.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import type { WorkerInfo } from '#page/foundation/account/workers.ts';
import { type RequestName, refusal, type Services, startServices } from '#page/testing/services.ts';
import {
  deleteCustomMcpServer,
  saveCustomMcpServer,
  setCustomMcpServerEnabled,
  toEditForm,
} from './custom-servers.ts';
import { addRemoteServer, importServers } from './import-servers.ts';
import { parseMcpArgs, serializeMcpArgs } from './mcp-args.ts';

/** What the cloud and the agents know. */
let records: Partial<UserConnector>[];
/**
 * Keyed by the name under which the agents know a server; a disabled connector has a record above
 * but no entry here.
 */
let servers: Record<string, McpServer>;
let services: Services;

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  records = [{ id: 1, mcp_name: 'Old', mcp_key: 'Old', status: 1 }];
  // 'unlisted' exists for the agents alone, so an import can overwrite a server that the user's
  // list doesn't show.
  servers = { Old: { command: 'old' }, unlisted: { command: 'mine' } };
  const idIn = (path: string) => Number(path.split('/').at(-1));
  const nameIn = (path: string) => decodeURIComponent(path.split('/').at(-1) ?? '');
  const add = (mcp_name: string) => {
    // One record exists at the start, so the first addition gets id 11 and the next 12, clear of
    // the existing id 1.
    const record = { id: 10 + records.length, mcp_name, status: 1 };
    records.push(record);
    return record;
  };
  services = startServices({
    'GET /api/v1/mcp/users': () => ({ items: records }),
    'POST /api/v1/mcp/import/local': ({ body }) => {
      // The answer below carries no records, unlike that of the remote import, which returns the
      // one it made.
      for (const name of Object.keys(Object(body?.mcpServers))) add(name);
      return {};
    },
    'POST /api/v1/mcp/import/remote': ({ body }) => ({ mcp_user: add(String(body?.server_name)) }),
    'PUT /api/v1/mcp/users/{connectorId}': ({ path, body }) => {
      const record = records.find(({ id }) => id === idIn(path));
      // Changes the record in place; an unknown id gives undefined.
      return record && Object.assign(record, body);
    },
    'DELETE /api/v1/mcp/users/{connectorId}': ({ path }) => {
      const others = records.filter(({ id }) => id !== idIn(path));
      if (others.length === records.length) return undefined;
      records = others;
      return {};
    },
    'GET /mcp/list': () => ({ mcpServers: servers }),
    'POST /mcp/install': ({ body }) => {
      servers = { ...servers, [String(body?.name)]: body?.mcp as McpServer };
      return { success: true };
    },
    'PUT /mcp/{name}': ({ path, body }) => {
      servers = { ...servers, [nameIn(path)]: body as McpServer };
      return { success: true };
    },
    'DELETE /mcp/{name}': ({ path }) => {
      const { [nameIn(path)]: removed, ...others } = servers;
      servers = others;
      return removed && { success: true };
    },
  });
});

/**
 * The timeout is a field beyond the command, there to show that such fields survive the import.
 */
const documentOf = (...names: string[]) =>
  JSON.stringify({
    mcpServers: Object.fromEntries(names.map((name) => [name, { command: 'new', timeout: 5 }])),
  });

test('servers are added for the user and for the agents, as they were written', async () => {
  expect(await importServers(documentOf('a', 'b'))).toEqual(['a', 'b']);
  expect(servers).toMatchObject({ a: { command: 'new', timeout: 5 }, b: {} });
  expect(await addRemoteServer(' far ', ' https://far.test/mcp ')).toBe('far');
  expect(servers.far).toEqual({ url: 'https://far.test/mcp' });
  expect(records.map(({ mcp_name }) => mcp_name)).toEqual(['Old', 'a', 'b', 'far']);
});

test('a server that its document switches off is added, but the agents don’t get it', async () => {
  const off = { command: 'new', disabled: true };
  await importServers(JSON.stringify({ mcpServers: { a: { command: 'new' }, off } }));
  // 'off' is missing here but has status 2 in the cloud, so it is listed as disabled.
  expect(Object.keys(servers)).toEqual(['Old', 'unlisted', 'a']);
  expect(records.map(({ mcp_name, status }) => [mcp_name, status])).toEqual([
    ['Old', 1],
    ['a', 1],
    ['off', 2],
  ]);
});

describe('an import that fails changes nothing:', () => {
  // A deep copy is needed because the handlers push to the list and assign to its records in
  // place; a plain reference would change along with them and the comparison would prove nothing.
  const snapshot = () => structuredClone({ records, servers });

  test.each<[string, string]>([
    ['{', 'Invalid JSON'],
    ['[]', 'must contain an mcpServers object'],
    ['{"mcpServers":{}}', 'Add at least one'],
    [documentOf('new', 'OLD'), 'OLD already exists'],
  ])('%s', async (text, message) => {
    const known = snapshot();
    await expect(importServers(text)).rejects.toThrow(message);
    expect({ records, servers }).toEqual(known);
    // The document is checked as a whole before anything is written. 'OLD' clashes with 'Old'
    // despite the case, and 'new' beside it isn't added either.
    expect(services.names.filter((name) => !name.startsWith('GET'))).toEqual([]);
  });

  test.each<[string, Parameters<Services['answer']>[0]]>([
    ['the cloud takes them and then fails', 'POST /api/v1/mcp/import/local'],
    ['the agents take one and then fail', 'POST /mcp/install'],
  ])('%s', async (_, request) => {
    const known = snapshot();
    const carryOut = services.replyTo(request);
    let answers = 0;
    services.answer(request, async (sent) => {
      answers += 1;
      // The request is carried out before it is refused, so there is something to undo.
      const answer = await carryOut(sent);
      // The cloud fails at its first answer, the agents at their second. By then one server has
      // been accepted, and the rollback has to cover that one, the refused one and the cloud's
      // records.
      const hasFailed = request.endsWith('local') || answers === 2;
      return hasFailed ? refusal('Broken') : (answer as never);
    });
    // One of them replaces a server that the user's list doesn't know.
    await expect(importServers(documentOf('unlisted', 'b', 'c'))).rejects.toThrow('Broken');
    // This includes 'unlisted', which must get its old command 'mine' back rather than be removed.
    expect({ records, servers }).toEqual(known);
  });

  test('a remote server that the agents refuse', async () => {
    const known = snapshot();
    services.answer('POST /mcp/install', () => refusal('The disk is full'));
    await expect(addRemoteServer('far', 'https://far.test')).rejects.toThrow('The disk is full');
    // The cloud had already added 'far' when the agents refused it, so its record must be gone
    // again.
    expect({ records, servers }).toEqual(known);
    await expect(addRemoteServer('far', 'ftp://far.test')).rejects.toThrow('HTTP or HTTPS');
    await expect(addRemoteServer('far', 'far.test')).rejects.toThrow('valid remote MCP URL');
  });
});

test('what a user changes while they log out does not reach the next one', async () => {
  const record = { ...records[0], command: 'changed' } as UserConnector;
  const changes: [RequestName, () => Promise<unknown>][] = [
    ['POST /api/v1/mcp/import/local', () => importServers(documentOf('unlisted', 'b'))],
    ['PUT /api/v1/mcp/users/{connectorId}', () => saveCustomMcpServer(toEditForm(record), record)],
  ];
  const next = structuredClone(servers);
  for (const [request, change] of changes) {
    const carryOut = services.replyTo(request);
    services.answer(request, (sent) => {
      // The logout happens while the cloud is answering, between the cloud's change and the one
      // for the agents.
      authStore.getState().logout();
      return carryOut(sent) as never;
    });
    // Whether the change rejects is left open here; what counts is that the agents' servers stay
    // as they were.
    await change().catch(() => {});
    expect(servers).toEqual(next);
  }
  services.answer('DELETE /mcp/{name}', () => {
    authStore.getState().logout();
    return { success: true };
  });
  await expect(deleteCustomMcpServer(record)).rejects.toThrow();
  // The agents' removal went through, but the record is kept. The other two are 'unlisted' and
  // 'b', which the cloud took from the import above.
  expect(records).toMatchObject([{ id: record.id }, {}, {}]);
});

test('editing a disabled server doesn’t enable it, and keeps its other fields', async () => {
  const record = {
    ...records[0],
    command: 'old',
    args: '["-v"]',
    more: { timeout: 5 },
  } as UserConnector;
  expect(await setCustomMcpServerEnabled(record, false)).toBe(true);
  expect(servers).not.toHaveProperty('Old');

  const disabled = { ...record, status: 2 };
  // The blank argument is dropped on the way to the cloud.
  const form = { ...toEditForm(disabled), argsArr: ['-q', ' ', 'x'] };
  await saveCustomMcpServer(form, disabled);
  expect(records[0]).toMatchObject({ args: '["-q","x"]' });
  expect(servers).not.toHaveProperty('Old');

  services.answer('PUT /api/v1/mcp/users/{connectorId}', () => refusal('Busy'));
  // The agents are served before the cloud is asked, so a refused status gives false although the
  // server is already installed again.
  expect(await setCustomMcpServerEnabled({ ...disabled, args: '["-q","x"]' }, true)).toBe(false);
  expect(servers.Old).toMatchObject({ command: 'old', args: ['-q', 'x'], timeout: 5 });
});

test('workers use a server as it is now', async () => {
  const record = { ...records[0], command: 'old', args: '' } as UserConnector;
  // The worker's copy starts with an outdated command, and 'other' must come through each change
  // untouched.
  const workerInfo = {
    selectedTools: [{ id: 1, key: 'Old', isLocal: false }],
    mcp_tools: { mcpServers: { Old: { command: 'older' }, other: {} } },
  } as unknown as WorkerInfo;
  const workers = [{ agent_id: 'w', name: 'w', type: 'w', workerInfo }];
  authStore.setState({ email: 'jo@example.com', workerListData: { 'jo@example.com': workers } });
  const given = () =>
    authStore.getState().workerListData['jo@example.com']?.[0]?.workerInfo?.mcp_tools.mcpServers;

  await saveCustomMcpServer({ ...toEditForm(record), command: 'new' }, record);
  expect(given()).toMatchObject({ Old: { command: 'new' }, other: {} });
  await setCustomMcpServerEnabled(record, false);
  expect(given()).toEqual({ other: {} });
  await setCustomMcpServerEnabled(record, true);
  // The command is 'old' again because enabling builds the server from the record passed in, not
  // from the one saved above.
  expect(given()).toMatchObject({ Old: { command: 'old' }, other: {} });
});

test.each<RequestName>(['DELETE /mcp/{name}', 'DELETE /api/v1/mcp/users/{connectorId}'])(
  'a deletion that fails at %s leaves the server listed, and can be repeated',
  async (request) => {
    const record = records[0] as UserConnector;
    const carryOut = services.replyTo(request);
    services.answer(request, () => refusal('Busy'));
    await expect(deleteCustomMcpServer(record)).rejects.toThrow('Busy');
    // The agents' copy is removed first and the record last, so a failure at either step leaves
    // the record to try again with.
    expect(records).toEqual([record]);
    services.answer(request, (sent) => carryOut(sent) as never);
    // When the cloud was the one to fail, the agents have already dropped the server, so the
    // repeat must cope with removing one that is gone.
    await deleteCustomMcpServer(record);
    expect([records, Object.keys(servers)]).toEqual([[], ['unlisted']]);
  },
);

test('servers of which only the answer was lost are added all the same', async () => {
  for (const request of [
    'POST /api/v1/mcp/import/local',
    'POST /api/v1/mcp/import/remote',
  ] as const) {
    const carryOut = services.replyTo(request);
    services.answer(request, (sent) => {
      // The service does its work and then the connection breaks, so the caller sees an error
      // although the record exists.
      carryOut(sent);
      throw new TypeError('Failed to fetch');
    });
  }
  await importServers(documentOf('a'));
  await addRemoteServer('far', 'https://far.test/mcp');
  expect(servers).toMatchObject({ a: { command: 'new' }, far: { url: 'https://far.test/mcp' } });
  expect(records.map(({ mcp_name }) => mcp_name)).toEqual(['Old', 'a', 'far']);
});

test('editing a server keeps what another tab has changed', async () => {
  const record = { ...records[0], command: 'old', args: '["-v"]' } as UserConnector;
  // The form was opened with '-v', while another tab has since stored '-q'. The user changed just
  // the command, so the merge takes 'new' from the form and '-q' from the cloud.
  records = [{ ...record, args: '["-q"]' }];
  await saveCustomMcpServer({ ...toEditForm(record), command: 'new' }, record);
  expect(servers.Old).toMatchObject({ command: 'new', args: ['-q'] });
});

// Arguments may come as a JSON array, as a list in braces with or without quotes, or as bare text
// split at commas. A quoted comma doesn't split, and empty pieces are dropped.
test.each([
  ['["-y", "a b"]', ['-y', 'a b']],
  ['{"-y","a,b"}', ['-y', 'a,b']],
  ['{-y, some-server}', ['-y', 'some-server']],
  [' -y , some ,, x ', ['-y', 'some', 'x']],
  ['{}', []],
  ['  ', []],
])('the arguments %j are %j', (text, list) => {
  expect(parseMcpArgs(text)).toEqual(list);
  // What is written back must read as the same list, including an empty one.
  expect(parseMcpArgs(serializeMcpArgs(list))).toEqual(list);
});
