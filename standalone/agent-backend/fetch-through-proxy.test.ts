/*
 * Checks that `routeThroughProxy` changes what the global `fetch` does, using one local server as
 * both the proxy and the nearby target.
 */
import { createServer } from 'node:http';
import { expect, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { routeThroughProxy } from './fetch-through-proxy.ts';

test("requests to the internet use the user's proxy, but not those to this computer", async () => {
  // A proxy is asked for the full address, a server reached directly only for the path, so the
  // echoed text tells which way was taken.
  const proxy = createServer(({ url }, response) => response.end(`Asked for ${url}`));
  const port = await listenOnLoopback(proxy);
  const address = `http://127.0.0.1:${port}`;
  await routeThroughProxy({ HTTP_PROXY: address, NO_PROXY: 'localhost,127.0.0.1' });

  const read = async (url: string) => (await fetch(url)).text();
  expect(await read('http://afar.example.test/search')).toBe(
    'Asked for http://afar.example.test/search',
  );
  expect(await read(`${address}/near`)).toBe('Asked for /near');
  proxy.close();
});
