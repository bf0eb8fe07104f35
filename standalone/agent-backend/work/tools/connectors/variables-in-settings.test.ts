/*
 * Runs `fillIn` against real files and a stubbed environment. One temporary folder holds the file
 * with variables and doubles as the user's home, so that its `.profile` counts as the user's. The
 * tests share both, and `afterAll` puts the environment back before it removes the folder.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fillIn } from './variables-in-settings.ts';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-filled-'));
  await writeFile(join(folder, 'tea.env'), 'POT="blue pot"\nTEA=green\n');
  vi.stubEnv('TEA', 'black');
  // Only the user's terminal knows it.
  vi.stubEnv('SHELL', '/bin/sh');
  vi.stubEnv('HOME', folder);
  await writeFile(join(folder, '.profile'), "export SHOP_TOKEN='sk-1'\n");
  vi.stubEnv('SHOP_URL', 'https://shop.test/wiki');
  vi.stubEnv('TEA_FOLDER', folder);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

test("names are filled in from the server's own variables, its file and the user's environment", async () => {
  const { server, secrets, missing } = await fillIn({
    command: 'tea',
    args: [`\${SHOP_URL}`, `--as=\${NAME}`, `\${UNKNOWN} \${constructor}`, '$TEA'],
    env: { NAME: `ann $& \${TEA}`, SHOP_TOKEN: `\${SHOP_TOKEN}` },
    envFile: `\${TEA_FOLDER}/tea.env`,
    cwd: `\${TEA_FOLDER}`,
  });
  // `NAME` is one of the server's own variables and is filled in itself, with `green` from the
  // file, which wins over `black` from the environment. Its `$&` survives because `replace`
  // inserts the result of a function as it stands.
  expect(server).toMatchObject({
    args: ['https://shop.test/wiki', '--as=ann $& green', `\${UNKNOWN} \${constructor}`, '$TEA'],
    env: { POT: 'blue pot', TEA: 'green', NAME: 'ann $& green', SHOP_TOKEN: 'sk-1' },
    cwd: folder,
  });
  // Results of tools would be useless without folders and addresses.
  expect(secrets).toEqual(expect.arrayContaining(['sk-1', 'ann $& green']));
  // Folder and address are checked one by one: with both in one array, the negated match would
  // pass as soon as either was absent.
  expect(secrets).not.toEqual(expect.arrayContaining([folder]));
  expect(secrets).not.toEqual(expect.arrayContaining(['https://shop.test/wiki']));
  expect(missing).toEqual([`\${UNKNOWN}`, `\${constructor}`]);

  const remote = { url: 'https://tea.test', headers: { 'X-Key': `Bearer \${SHOP_TOKEN}` } };
  expect((await fillIn(remote)).server.headers).toEqual({ 'X-Key': 'Bearer sk-1' });
});

test('a shell gets its command as it stands, because it fills in the same names itself', async () => {
  const args = ['-c', `brew "\${TEA}"`];
  expect((await fillIn({ command: '/bin/sh', args })).server.args).toEqual(args);
});

test('a file with variables may come from Windows, and keeps what is secret in it', async () => {
  const envFile = join(folder, 'windows.env');
  await writeFile(
    envFile,
    '\uFEFFREGION=eu-west-1\r\nHOST=db7.tea.test:80\r\nSHOP=a1b2c3d4\r\nPASSWORD=tulips\r\n',
    'utf16le',
  );
  // `envFile` is absolute, so `cwd` is filled in only after the file has been read and can use its
  // `REGION`.
  const { server, secrets } = await fillIn({ command: 'tea', envFile, cwd: `/\${REGION}` });
  expect(server).toMatchObject({
    cwd: '/eu-west-1',
    env: { SHOP: 'a1b2c3d4', PASSWORD: 'tulips' },
  });
  // Agents need to know the region and the host.
  expect(secrets.sort()).toEqual(['a1b2c3d4', 'tulips']);
});

test('a file with variables that cannot be read is named', async () => {
  const damaged = join(folder, 'damaged.env');
  await writeFile(damaged, 'TEA=\0green');
  // The first path fails on reading, the second on its null character; both errors end up naming
  // the file.
  for (const envFile of [join(folder, 'no.env'), damaged]) {
    await expect(fillIn({ command: 'tea', envFile })).rejects.toThrow(envFile);
  }
});
