/*
 * Tests which way requests take and which variables other programs are given. A small local server
 * plays the proxy and echoes the URL it was asked for, which shows whether a request came through
 * it or directly.
 */
import { createServer } from 'node:http';
import { getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { afterEach, expect, test, vi } from 'vitest';
import { routeThroughProxy } from './internet.ts';
import { withInternet } from './internet-variables.mjs';
import { listenOnLoopback } from './listen.ts';

/**
 * `routeThroughProxy` replaces the dispatcher of the whole process, so the first one is kept and
 * put back after each test.
 */
const direct = getGlobalDispatcher();
afterEach(() => {
  setGlobalDispatcher(direct);
  vi.unstubAllEnvs();
});

test.each(['HTTP_PROXY', 'http_proxy'])(
  'requests to the internet use the proxy in %s, but not those to this computer',
  async (name) => {
    const proxy = createServer(({ url }, response) => response.end(`Asked for ${url}`));
    const port = await listenOnLoopback(proxy);
    vi.stubEnv(name, `127.0.0.1:${port}`);
    await routeThroughProxy();

    const read = async (url: string) => (await fetch(url)).text();
    const page = 'http://afar.example.test/search';
    expect(await read(page)).toBe(`Asked for ${page}`);
    expect(await read(`http://127.0.0.1:${port}/near`)).toBe('Asked for /near');
    proxy.close();
  },
);

test.each([
  [{}, { NO_PROXY: 'localhost,127.0.0.1,::1', NODE_USE_ENV_PROXY: '1', NODE_USE_SYSTEM_CA: '1' }],
  [{ no_proxy: '.corp.test localhost' }, { NO_PROXY: '.corp.test,localhost,127.0.0.1,::1' }],
  [{ NO_PROXY: '*' }, { no_proxy: '*' }],
  [{ https_proxy: 'proxy.test:80' }, { HTTPS_PROXY: 'http://proxy.test:80' }],
  // Node would end at once.
  [
    { http_proxy: 'socks5://proxy.test', NODE_USE_ENV_PROXY: '1' },
    { NODE_USE_ENV_PROXY: undefined },
  ],
])('with %o, programs get %o', (inherited, expected) => {
  // The undefined default keeps the key present when `withInternet` deletes it, as `toMatchObject`
  // wants the property to exist.
  expect({ NODE_USE_ENV_PROXY: undefined, ...withInternet(inherited) }).toMatchObject(expected);
});
