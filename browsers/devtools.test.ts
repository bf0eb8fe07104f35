import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { answersOn, closeBrowser, socketOf } from './devtools.ts';
import { openPool } from './pool.ts';

test('the browser in which the user works is found by its file, and never closed', async () => {
  const home = await mkdtemp(join(tmpdir(), 'quelix-devtools-'));
  vi.stubEnv('HOME', home);
  vi.stubEnv('XDG_CONFIG_HOME', '');
  const server = createServer((_request, response) => response.writeHead(404).end());
  const port = await listenOnLoopback(server);
  try {
    expect(await answersOn(port)).toBe(false);
    const data = join(home, '.config/google-chrome');
    await mkdir(data, { recursive: true });
    await writeFile(join(data, 'DevToolsActivePort'), `${port}\n/devtools/browser/1`);
    expect(await answersOn(port)).toBe(true);
    expect(await socketOf(port)).toBe(`ws://127.0.0.1:${port}/devtools/browser/1`);
    await expect(closeBrowser(port)).rejects.toThrow('404');

    const programs = { browser: null, launcher: '', cookies: '' };
    const pool = openPool({ file: join(home, 'pool'), profiles: home, programs });
    const added = await pool.add(null, { port, isExternal: true, name: 'Mine' });
    await pool.stop();
    expect(added).toMatchObject({ browser: { staysOpen: true } });
  } finally {
    vi.unstubAllEnvs();
    server.close();
    server.closeAllConnections();
    await rm(home, { recursive: true });
  }
});
