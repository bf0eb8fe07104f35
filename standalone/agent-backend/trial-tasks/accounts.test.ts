/*
 * Takes two accounts, told apart by the `X-User-ID` header, through one backend whose folder
 * already holds an MCP list and a cookie. Account 1 makes the first request and so gets both;
 * account 2 starts without them and installs a mail server of the same name. The mail tool answers
 * with its key and process id, which shows whose server replied and whether it is still the same
 * process. Each step builds on the ones before, so their order matters.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { McpServer } from '#api/backend.ts';
import { startBackend } from './backend-in-process.ts';
import { PAGE_HEADERS } from './backend-process.ts';
import { Chat } from './chat.ts';
import { textOf } from './model/conversation.ts';
import { startModelServer } from './model/model-server.ts';
import { call, say } from './model/recording.ts';

/**
 * Full URLs, because a script given with `-e` has no file of its own and would look for packages
 * from the working directory.
 */
const SDK = import.meta.resolve('@modelcontextprotocol/sdk/server/mcp.js');
const STDIO = import.meta.resolve('@modelcontextprotocol/sdk/server/stdio.js');
const MAIL_SERVER = `
  import { McpServer } from '${SDK}';
  import { StdioServerTransport } from '${STDIO}';
  const server = new McpServer({ name: 'mail', version: '1' });
  const text = process.env.KEY + ' ' + process.pid;
  server.registerTool('read', {}, () => ({ content: [{ type: 'text', text }] }));
  await server.connect(new StdioServerTransport());
`;

function mailServer(KEY: string): McpServer {
  // The script uses imports and a top-level `await`, which `-e` accepts for certain only when told
  // that it is a module.
  const args = ['--input-type=module', '-e', MAIL_SERVER];
  return { command: process.execPath, args, env: { KEY } };
}

test('each account has its own MCP servers and cookies, and the first one those from before', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-accounts-'));
  await mkdir(join(folder, 'home'));
  // From before accounts were told apart.
  const mcpServers = { mail: mailServer("Ann's key") };
  await writeFile(join(folder, 'home/mcp.json'), JSON.stringify({ mcpServers }));
  await writeFile(join(folder, 'cookies.json'), JSON.stringify([{ domain: 'shop.test' }]));
  const models = await startModelServer();
  const backend = await startBackend(folder);

  const send = async (account: number, method: string, path: string, body?: object) => {
    const headers = { ...PAGE_HEADERS, 'X-User-ID': String(account) };
    const sent = { method, headers, body: body && JSON.stringify(body) };
    const answer = await fetch(backend.address + path, sent);
    // A refused request fails the test here, so callers can rely on the text being a real answer.
    expect(answer.ok).toBe(true);
    return answer.text();
  };
  /** What the agents of the account get from their mail server. */
  const readMail = async (user_id: number) => {
    // Each call plays a new recording, so that the model asks for the mail again from the start.
    const api_url = models.play('model', [call('mail__read'), say('Done.')]);
    const user = { reply: () => '', allows: () => true };
    const headers = { 'X-User-ID': String(user_id) };
    const chat = new Chat(backend.address, { api_url, user_id }, user, headers);
    await chat.ask('Is there mail?');
    chat.close();
    // The last request is the one made after the tool call, so its last tool message is what the
    // agent got.
    const messages = models.requestsTo('model').at(-1)?.messages;
    return textOf(messages?.findLast(({ role }) => role === 'tool'));
  };

  // She signs in first, and uses none of it.
  await send(1, 'GET', '/skills');
  expect(await send(2, 'GET', '/browser/cookies')).not.toContain('shop.test');
  // Account 2 has no mail server yet, so the model is told that the tool doesn't exist.
  expect(await readMail(2)).toContain('There is no tool mail__read');
  await send(2, 'POST', '/mcp/install', { name: 'mail', mcp: mailServer("Ben's key") });
  expect(await readMail(2)).toContain("Ben's key");
  // Kept whole, with the process id, to compare with later answers.
  const anns = await readMail(1);
  expect(anns).toContain("Ann's key");
  expect(await send(1, 'GET', '/browser/cookies')).toContain('shop.test');
  await send(2, 'DELETE', '/mcp/mail');
  // An equal text means an equal process id: deleting the other account's `mail` neither removed
  // nor restarted this one.
  expect(await readMail(1)).toBe(anns);

  await send(2, 'POST', '/runs/interrupt');
  // Interrupting the runs of account 2 must leave the server of account 1 running as well.
  expect(await readMail(1)).toBe(anns);
  await send(1, 'POST', '/runs/interrupt');
  // From `Ann's key 4711`, the last word gives process 4711. It may take a moment to end, hence
  // the polling.
  await expect.poll(() => isRunning(Number(anns.split(' ').at(-1)))).toBe(false);
  // Only the key is compared, because a newly started server has another process id.
  expect(await readMail(1)).toContain("Ann's key");

  backend.close();
  models.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

function isRunning(id: number): boolean {
  try {
    // Signal 0 sends nothing and only tests whether the process exists; if it doesn't, `kill`
    // throws.
    return process.kill(id, 0);
  } catch {
    return false;
  }
}
