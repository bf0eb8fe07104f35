/*
 * Runs `OwnConnectors` against a real file in a new folder for each test. The tests cover how
 * accounts share the file, who gets servers without an owner, which servers a task receives, and
 * which broken files are replaced or left alone. Several of them read or rewrite the file
 * directly, as another program would.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { OwnConnectors } from './own-connectors.ts';

let folder: string;
let file: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-own-connectors-'));
  file = join(folder, 'mcp.json');
});
afterEach(() => rm(folder, { recursive: true }));

const write = (mcpServers: object) =>
  writeFile(file, JSON.stringify({ theme: 'dark', mcpServers }));
const read = async () => JSON.parse(await readFile(file, 'utf8'));

test('each account has its own servers, whatever the others call theirs', async () => {
  const connectors = new OwnConnectors(file);
  await connectors.change('ann', 'mail', { command: 'ann-mail', env: { KEY: 'a' } });
  await connectors.change('ben', 'mail', { command: 'ben-mail', args: '1, 2' as never });
  // Ann's server holds the key `mail`, so Ben's `mail` is stored as `mail-2`. That key is now
  // taken too, and this server goes to `mail-2-2`, with its real name in the note.
  await connectors.change('ben', 'mail-2', { url: 'http://ben.test' });

  const ben = {
    mail: { command: 'ben-mail', args: ['1', '2'] },
    'mail-2': { url: 'http://ben.test' },
  };
  expect(await connectors.of('ann')).toEqual({ mail: { command: 'ann-mail', env: { KEY: 'a' } } });
  expect(await connectors.of('ben')).toEqual(ben);
  expect(await connectors.of('cleo')).toEqual({});
  await expect(connectors.change('cleo', 'mail', null)).rejects.toThrow('no such connector');

  // A new instance knows only what is in the file, so names and owners must have been stored
  // there.
  const afterRestart = new OwnConnectors(file);
  expect(await afterRestart.change('ben', 'mail', { command: 'ben-mail', args: ['1', '2'] })).toBe(
    false,
  );
  await afterRestart.change('ann', 'mail', { command: 'new-mail' });
  expect(await afterRestart.of('ben')).toEqual(ben);
  // This frees the key `mail`, but Ben's server stays at `mail-2` and is still found by its noted
  // name.
  await afterRestart.change('ann', 'mail', null);
  expect(await afterRestart.of('ben')).toEqual(ben);
  expect(Object.keys((await read()).mcpServers)).toHaveLength(2);
});

test('servers without an owner go to the first account that asks', async () => {
  await write({ mail: { command: 'old' }, broken: null });
  const connectors = new OwnConnectors(file);
  // The null entry gets an owner as well, and is listed as an empty server.
  expect(await connectors.of('ann')).toEqual({ mail: { command: 'old' }, broken: {} });
  expect(await connectors.of('ben')).toEqual({});

  const { theme, mcpServers } = await read();
  expect(theme).toBe('dark');
  // Ann's entries go back with their owner notes, so only `byHand` is free for Ben to take.
  await write({ ...mcpServers, byHand: { command: 'new' } });
  expect(Object.keys(await connectors.of('ben'))).toEqual(['byHand']);
  expect(Object.keys(await connectors.of('ann'))).toEqual(['mail', 'broken']);
});

test('a server that is switched off in the file is listed, but no task gets it', async () => {
  await write({ mail: { command: 'mail' }, shop: { command: 'shop', disabled: true } });
  const connectors = new OwnConnectors(file);
  expect(Object.keys(await connectors.of('ann'))).toEqual(['mail', 'shop']);
  expect(Object.keys(await connectors.forTask('ann'))).toEqual(['mail']);
});

test('after a power cut new servers can be added, and a mistake of the user stays in place', async () => {
  const connectors = new OwnConnectors(file);
  // The null characters are what marks a power cut; the same text without them counts as a mistake
  // below.
  await writeFile(file, '{"mcpServers": {\0\0\0\0');
  await connectors.change('ann', 'mail', { command: 'mail' });
  expect(Object.keys(await connectors.of('ann'))).toEqual(['mail']);
  // The new file and the damaged one that was set aside.
  expect(await readdir(folder)).toHaveLength(2);

  // The first isn't JSON, the second is no object, and the third has a list where the servers
  // belong.
  for (const mistake of ['{"mcpServers": {', 'null', '{"mcpServers": [{}]}']) {
    await writeFile(file, mistake);
    await expect(connectors.change('ann', 'mail', null)).rejects.toThrow(`${file} is damaged`);
    expect(await readFile(file, 'utf8')).toBe(mistake);
  }
  // `JSON.parse` refuses a leading byte order mark, so it has to be removed first.
  await writeFile(file, '\uFEFF{"mcpServers": {"shop": {"command": "shop"}}}');
  expect(Object.keys(await connectors.of('ann'))).toEqual(['shop']);
});
