/*
 * Drives the connector settings through the real page, against MCP servers that the tests start
 * themselves: a Node process that speaks over stdio, and an HTTP server on loopback. `Connectors`
 * holds the steps and expectations that the tests share, and works on whatever page it is given.
 * Where agents are to use a connector, a model server plays a recording, and `useModel` points the
 * application at it before a session begins. The tests then read what reached the model or the
 * search services, since the page alone wouldn't prove which arguments or keys were used.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Page } from '@playwright/test';
import { listenOnLoopback } from '#loopback/listen.ts';
import { startModelServer } from '../standalone/agent-backend/trial-tasks/model/model-server.ts';
import { call, say } from '../standalone/agent-backend/trial-tasks/model/recording.ts';
import { test as inWindow } from './desktop-application.ts';
import { Session } from './session.ts';
import { expect, test, type WebApplication } from './web-application.ts';

/**
 * Resolved here to full addresses, because the script below is written to a temporary folder,
 * where Node would find no package for a bare name.
 */
const SDK = import.meta.resolve('@modelcontextprotocol/sdk/server/mcp.js');
const STDIO = import.meta.resolve('@modelcontextprotocol/sdk/server/stdio.js');
/** It leaves its process id behind. */
const TEA_SERVER = `
  import { writeFileSync } from 'node:fs';
  import { McpServer } from '${SDK}';
  import { StdioServerTransport } from '${STDIO}';
  writeFileSync(process.env.PID_FILE, String(process.pid));
  const server = new McpServer({ name: 'tea', version: '1' });
  const brew = () => ({ content: [{ type: 'text', text: 'A cup of ' + process.argv[2] }] });
  server.registerTool('brew_tea', { annotations: { readOnlyHint: true } }, brew);
  await server.connect(new StdioServerTransport());
`;

/** The same over the network. */
async function startCoffeeServer() {
  // Without a session id generator the transport keeps no state between requests, so a new server
  // and transport can answer each of them.
  const server = createServer(async (request, response) => {
    const mcp = new McpServer({ name: 'coffee', version: '1' });
    mcp.registerTool('brew_coffee', {}, () => ({ content: [{ type: 'text', text: 'A cup' }] }));
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    await mcp.connect(transport as Transport);
    // In this protocol a GET asks for a stream of events. The status 405 tells the client that
    // there is none, and it goes on with POST alone.
    if (request.method === 'POST') await transport.handleRequest(request, response);
    else response.writeHead(405).end();
  });
  const port = await listenOnLoopback(server);
  return { address: `http://127.0.0.1:${port}/mcp`, close: () => server.close() };
}

/** The user's connectors, in the settings. */
class Connectors {
  constructor(private readonly page: Page) {}

  async open(): Promise<void> {
    // A name given as a string also matches longer names, and Playwright refuses to click when
    // several elements match, hence `first()`.
    await this.page.getByRole('button', { name: 'Home' }).first().click();
    await this.page
      .getByRole('navigation', { name: 'Home' })
      .getByRole('button', { name: 'Connectors' })
      .click();
    await expect(this.page.getByRole('heading', { name: 'Connectors', exact: true })).toBeVisible();
  }

  /** From one of them. */
  async showAll(): Promise<void> {
    // Without `exact` the name would also match "Connectors" and "Add connector", since Playwright
    // looks for a part of the name, whatever its case.
    await this.page.getByRole('button', { name: 'Connector', exact: true }).click();
  }

  /** Beside the one that is shown. */
  async goOnTo(name: string): Promise<void> {
    const list = this.page.getByRole('navigation', { name: 'Select a connector' });
    await list.getByRole('button', { name }).click();
  }

  async add(tab: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Add connector' }).first().click();
    await this.page.getByRole('tab', { name: tab }).click();
  }

  async importServers(document: object): Promise<void> {
    await this.add('Custom local');
    // The editor may already hold text, so all of it is selected and then replaced. `insertText`
    // sends no key presses, so nothing that reacts to single keys, such as the closing of
    // brackets, can alter the JSON.
    await this.page.getByRole('textbox', { name: 'MCP configuration' }).focus();
    await this.page.keyboard.press('Control+A');
    await this.page.keyboard.insertText(JSON.stringify(document));
    await this.install();
  }

  async addRemote(name: string, address: string): Promise<void> {
    await this.add('Custom remote');
    await this.page.getByLabel('Connector name').fill(name);
    await this.page.getByLabel('Remote MCP URL').fill(address);
    await this.install();
  }

  async install(): Promise<void> {
    await this.page.getByRole('button', { name: 'Install' }).click();
  }

  async choose(action: string): Promise<void> {
    await this.page.getByRole('button', { name: 'More actions' }).click();
    await this.page.getByRole('menuitem', { name: action }).click();
  }

  /**
   * The heading comes first, so that the texts are looked for once the right connector is shown.
   * Each text must be the whole text of one element: a part of it isn't enough.
   */
  async expectDetail(name: string, ...texts: string[]): Promise<void> {
    await expect(this.page.getByRole('heading', { name, exact: true })).toBeVisible();
    for (const text of texts)
      await expect(this.page.getByText(text, { exact: true })).toBeVisible();
  }

  async expectListed(name: string, status: string): Promise<void> {
    // Unlike a string, the expression heeds case. So "Connected" doesn't match a row that says
    // "Not connected", and the two states can't be confused.
    await expect(
      this.page.getByRole('row', { name: new RegExp(`${name}.*${status}`) }),
    ).toBeVisible();
  }

  async expectNotListed(name: string): Promise<void> {
    // A list that hasn't been drawn yet has no rows either, and the count of 0 would pass at once.
    // The row for the web search shows that the list is there.
    await expect(this.page.getByRole('row', { name: /Web search/ })).toBeVisible();
    await expect(this.page.getByRole('row', { name })).toHaveCount(0);
  }
}

test('a server of the user’s shows its tools, serves a task, is changed, and goes without a trace', async ({
  quelix,
  addresses,
}) => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-tea-'));
  const program = join(folder, 'tea.mjs');
  const PID_FILE = join(folder, 'pid');
  await writeFile(program, TEA_SERVER);
  // Signal 0 does nothing to the process, but `kill` throws if there is none with that id. A file
  // that isn't there yet ends in the same `false`.
  const isRunning = async () => {
    try {
      return process.kill(Number(await readFile(PID_FILE, 'utf8')), 0);
    } catch {
      return false;
    }
  };
  const models = await startModelServer();
  await quelix.enter();
  const connectors = new Connectors(quelix.page);
  const { page } = quelix;

  await connectors.open();
  // The words "green tea" are one argument, which the script reads as `process.argv[2]`. The
  // environment carries the path where it leaves its process id.
  const tea = { command: process.execPath, args: [program, 'green tea'], env: { PID_FILE } };
  // Both come from one document, so this also shows that a server that can't start doesn't keep
  // its neighbour from connecting.
  await connectors.importServers({ mcpServers: { tea, broken: { command: 'no-such-program' } } });
  await connectors.expectDetail('Tea', 'Active', 'brew_tea');
  await connectors.goOnTo('Broken');
  await connectors.expectDetail('Broken', 'Not connected', "no-such-program isn't installed.");
  await connectors.showAll();
  await connectors.expectListed('Tea', 'Connected');
  await connectors.expectListed('Broken', 'Not connected');

  await page.getByRole('button', { name: 'Tea', exact: true }).click();
  await connectors.choose('Edit');
  // The field takes one argument per line, so the space in "black tea" doesn't split it. The
  // detail page shows the same arguments joined by a space.
  await page.getByRole('textbox', { name: 'Args' }).fill(`${program}\nblack tea`);
  await page.getByRole('button', { name: 'Save' }).click();
  await connectors.expectDetail('Tea', `${program} black tea`);

  const recording = [call('tea__brew_tea'), say('Your tea is ready')];
  await useModel(quelix, addresses.cloud, models.play('model', recording));
  const session = new Session(page);
  await session.begin();
  await session.say('Make me some tea');
  await session.allowForTask('Use tea: brew_tea?');
  await session.expectToSee('Your tea is ready');
  // The last request to the model carries the tool's result. It says "black tea" only if the
  // server was started again with the edited arguments; the old process would still answer "green
  // tea".
  expect(JSON.stringify(models.requestsTo('model').at(-1))).toContain('A cup of black tea');

  await connectors.open();
  // Checked before the switch is used: `isRunning` is also false when the file can't be read, so
  // without this the later `false` would prove nothing.
  expect(await isRunning()).toBe(true);
  await page.getByRole('row', { name: 'Tea' }).getByRole('switch').click();
  await connectors.expectListed('Tea', 'Not connected');
  // The process may end a little after the row has changed, so this is asked repeatedly.
  await expect.poll(isRunning).toBe(false);
  await page.getByRole('button', { name: 'Tea', exact: true }).click();
  await connectors.choose('Delete');
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await connectors.expectNotListed('Tea');
  models.close();
  // Removing a folder can fail for a moment while something still uses it. With `maxRetries` Node
  // tries again after errors such as EBUSY and ENOTEMPTY.
  await rm(folder, { recursive: true, maxRetries: 10 });
});

/** The agents ask this model from now on. */
async function useModel(quelix: WebApplication, cloud: string, endpoint: string): Promise<void> {
  // The function runs in the page and can't see variables from here, so both addresses are passed
  // as arguments. There it can read the token that the application stored, which is why a user
  // must have entered before.
  await quelix.page.evaluate(
    async ([service, endpoint_url]) => {
      const { token } = JSON.parse(localStorage.getItem('auth-storage') ?? '').state;
      const body = {
        provider_name: 'openai-compatible-model',
        api_key: 'sk-test',
        endpoint_url,
        model_type: 'recorded',
        is_valid: 2,
      };
      const headers = { Authorization: `Bearer ${token}` };
      const sent = { method: 'POST', headers, body: JSON.stringify(body) };
      await fetch(`${service}/api/v1/provider`, sent);
    },
    [cloud, endpoint],
  );
  // Registering the provider doesn't select it: the choice lies in the stored record. The other
  // records are handed back as they are.
  await quelix.changeRecords((text, name) =>
    name === 'auth-storage' ? text.replace('"modelType":"cloud"', '"modelType":"custom"') : text,
  );
  // Opened again, so that the application starts from the changed record.
  await quelix.open();
}

test('a server elsewhere is added by its address', async ({ quelix }) => {
  const coffee = await startCoffeeServer();
  await quelix.enter();
  const connectors = new Connectors(quelix.page);
  await connectors.open();
  await connectors.addRemote('coffee', coffee.address);
  await connectors.expectDetail('Coffee', coffee.address, 'brew_coffee');
  coffee.close();
});

test('agents search with the keys that the user gave, and from the next message on with new ones', async ({
  quelix,
  addresses,
  outside,
}) => {
  const models = await startModelServer();
  await quelix.enter();
  const connectors = new Connectors(quelix.page);
  const { page } = quelix;
  await connectors.open();
  await connectors.expectListed('Web search', 'Not connected');
  await page.getByRole('button', { name: 'Web search', exact: true }).click();
  await page.getByRole('switch', { name: 'Use Querit search' }).click();
  // The spaces are deliberate: the service must later see `Bearer querit-key`, without them.
  await page.getByRole('textbox', { name: 'Querit API key' }).fill(' querit-key ');
  const save = page.getByRole('button', { name: 'Save Changes' });
  await save.press('Enter');
  await connectors.expectDetail('Web search', 'Configuration saved successfully!');
  // Saved with the Enter key, the form must leave the keyboard on the button.
  await expect(save).toBeFocused();
  await connectors.showAll();
  await connectors.expectListed('Web search', 'Connected');

  await page.getByRole('button', { name: 'Add connector' }).first().click();
  await page.getByRole('button', { name: 'EXA Search' }).click();
  await page.getByRole('textbox', { name: 'EXA_API_KEY' }).fill('exa-key');
  await connectors.install();
  await connectors.expectDetail('EXA Search', 'Local compatibility connector');

  // The first message uses up three entries, two searches and an answer, and the second message
  // the remaining two. A request too many in the first run would shift all that follows.
  const recording = [
    call('search_web', { query: 'milk' }),
    call('exa_search', { query: 'coffee' }),
    say('Coffee with milk'),
    call('search_web', { query: 'tea' }),
    say('Or tea with milk'),
  ];
  await useModel(quelix, addresses.cloud, models.play('model', recording));
  const session = new Session(page);
  await session.begin();
  await session.say('What shall I drink?');
  await session.expectToSee('Coffee with milk');
  // For arrays the lengths must agree too, so exactly two searches went out. One service gets its
  // key as a bearer token, the other gets it bare.
  expect(outside.seen).toMatchObject([{ key: 'Bearer querit-key' }, { key: 'exa-key' }]);

  await connectors.open();
  await page.getByRole('button', { name: 'Web search', exact: true }).click();
  await page.getByRole('textbox', { name: 'Querit API key' }).fill('new-key');
  await save.press('Enter');
  await connectors.expectDetail('Web search', 'Configuration saved successfully!');
  // Leads back to the same session instead of a new one, so the new key has to take effect in the
  // middle of a conversation.
  await page.getByRole('button', { name: 'Untitled Space' }).click();
  await session.say('Or else?');
  // The model answers like this only if it remembers the first message.
  await session.expectToSee('Or tea with milk');
  expect(outside.seen.at(-1)).toMatchObject({ key: 'Bearer new-key' });
  models.close();
});

test('a service is connected on a page of its own, and disconnected', async ({ quelix }) => {
  await quelix.enter();
  const connectors = new Connectors(quelix.page);
  const { page } = quelix;
  await connectors.open();
  await page.getByRole('button', { name: 'Notebook' }).click();
  // The waiting starts before the click, since the page might otherwise open before anybody
  // listens. It is awaited only afterwards, or the click would never come.
  const opening = page.context().waitForEvent('page');
  await connectors.install();
  const consent = await opening;
  // The service's page must have no way back to the application's window.
  expect(await consent.evaluate(() => window.opener)).toBeNull();
  await consent.getByRole('button', { name: 'Allow' }).click();
  await connectors.expectDetail('Notebook', 'Connected account', 'ann@example.test');
  await connectors.choose('Disconnect');
  await connectors.expectNotListed('Notebook');
});

inWindow(
  'from the desktop window it is connected in the system’s browser',
  { tag: '@shared-window' },
  async ({ running: quelix }) => {
    // The window is shared with other tests. Entering like this also empties the list of opened
    // addresses, on which the count of 1 below relies.
    await quelix.enterAfterOthers();
    const connectors = new Connectors(quelix.page);
    await connectors.open();
    await quelix.page.getByRole('button', { name: 'Notebook' }).click();
    await connectors.install();
    await expect.poll(() => quelix.openedOutside()).toHaveLength(1);
    const [consent = ''] = await quelix.openedOutside();
    // No browser opens here: the address was merely noted. So the test gives the consent itself,
    // by sending what the form on that page would send.
    await fetch(consent, { method: 'POST', body: new URLSearchParams({ answer: 'yes' }) });
    await connectors.expectDetail('Notebook', 'Connected account', 'ann@example.test');
  },
);
