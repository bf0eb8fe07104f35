import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { McpServer } from '#api/backend.ts';
import { type BackendProcess, bundleBackend, PAGE_HEADERS } from './backend-process.ts';
import { Chat } from './chat.ts';
import { type ModelServer, startModelServer } from './model/model-server.ts';
import { call, type Recording, say } from './model/recording.ts';

let program: Awaited<ReturnType<typeof bundleBackend>>;
let models: ModelServer;
let backend: BackendProcess;
let folder: string;
const chats: Chat[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-late-connectors-'));
  [program, models] = await Promise.all([bundleBackend(), startModelServer()]);
  backend = await program.start(join(folder, '.backend'));
});
afterAll(async () => {
  for (const chat of chats) chat.close();
  models?.close();
  await backend?.kill();
  await program?.remove();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

function openChat(name: string, recording: Recording): Chat {
  const chat = new Chat(
    backend.address,
    { api_url: models.play(name, recording), space_root_path: folder },
    { reply: () => '', allows: () => true },
  );
  chats.push(chat);
  return chat;
}

async function install(name: string, mcp: McpServer): Promise<void> {
  const response = await fetch(`${backend.address}/mcp/install`, {
    method: 'POST',
    headers: { ...PAGE_HEADERS, 'Content-Type': 'application/json' },
    body: JSON.stringify({ name, mcp }),
  });
  expect(response.status).toBe(200);
}

/** Starts only when there is a file. */
const SERVER = `
  import { existsSync, rmSync } from 'node:fs';
  function leave() {
    rmSync(process.env.GATE);
    process.exit();
  }
  while (!existsSync(process.env.GATE)) await new Promise((resolve) => setTimeout(resolve, 50));
  import { McpServer } from '${import.meta.resolve('@modelcontextprotocol/sdk/server/mcp.js')}';
  import { StdioServerTransport } from '${import.meta.resolve('@modelcontextprotocol/sdk/server/stdio.js')}';
  const server = new McpServer({ name: 'tea', version: '1' }, { instructions: 'Warm the pot' });
  server.registerTool('brew', {}, () => process.env.ENDS ? leave() : ({ content: [{ type: 'text', text: 'A cup' }] }));
  await server.connect(new StdioServerTransport());
`;

test('a task gets the tools of a slow connector when it is ready, and an automation begins with them', async () => {
  const gate = join(folder, 'gate');
  const args = ['--input-type=module', '-e', SERVER];
  await install('tea', { command: process.execPath, args, env: { GATE: gate } });

  const ofUser = openChat('user', [
    async (sent) => {
      expect(sent.text).toContain('- Still starting: tea.');
      expect(sent.tools).not.toContain('tea__brew');
      await writeFile(gate, '');
      return call('wait_for_connector', { name: 'tea' });
    },
    (sent) => {
      expect(sent.text).toContain('- tea says: "Warm the pot"');
      expect(sent.tools).not.toContain('wait_for_connector');
      return call('tea__brew');
    },
    (sent) => say(sent.result),
  ]);
  const automatic = openChat('automation', [call('tea__brew'), (sent) => say(sent.result)]);
  const endings = [ofUser.ask('Make tea'), automatic.askByAutomation('Make tea')];
  for (const ending of await Promise.all(endings)) expect(ending.text).toContain('A cup');
});

test('an automation fails if it needs a connector that does not work', async () => {
  await install('milk', { command: 'no-such-program' });
  /** An agent that gives up, and the same model when it is asked whether that was for want of a connector. */
  const givesUp = (needed: string) => [
    ({ text }: { text: string }) => say(text.includes('Missing: milk') ? needed : 'No milk'),
  ];
  const failure = {
    step: 'error',
    text: "The connector milk doesn't work: no-such-program isn't installed.",
  };
  for (const [name, recording, ending] of [
    ['waits', [call('wait_for_connector', { name: 'milk' }), say('No milk')], failure],
    ['calls', [call('milk__warm'), say('No milk')], failure],
    ['gives up', givesUp('**Milk**'), failure],
    ['needs none', givesUp('None.'), { step: 'end', text: 'No milk' }],
  ] as const) {
    const chat = openChat(name.replace(' ', '-'), [...recording]);
    expect(await chat.askByAutomation('Warm the milk'), name).toEqual(ending);
    expect(JSON.stringify(chat.steps)).toContain('No milk');
  }
});

test('an automation fails if a connector ends and does not start again', async () => {
  const gate = join(folder, 'once');
  await writeFile(gate, '');
  await install('oven', {
    command: process.execPath,
    args: [
      '--input-type=module',
      '-e',
      `if (!existsSync(process.env.GATE)) process.exit();${SERVER}`,
    ],
    env: { GATE: gate, ENDS: 'yes' },
  });
  const chat = openChat('oven', [call('oven__brew'), call('oven__brew'), say('It is cold')]);
  const { step, text } = await chat.askByAutomation('Bake');
  expect(step).toBe('error');
  expect(text).toContain("The connector oven doesn't work");
});
