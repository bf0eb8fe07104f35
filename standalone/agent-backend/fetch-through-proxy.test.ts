import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { routeThroughProxy } from './fetch-through-proxy.ts';

test("requests to the internet use the user's proxy, but not those to this computer", async () => {
  const proxy = createServer(({ url }, response) => response.end(`Asked for ${url}`));
  proxy.listen(0, '127.0.0.1');
  await once(proxy, 'listening');
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  await routeThroughProxy({ HTTP_PROXY: address, NO_PROXY: 'localhost,127.0.0.1' });

  const read = async (url: string) => (await fetch(url)).text();
  expect(await read('http://afar.example.test/search')).toBe(
    'Asked for http://afar.example.test/search',
  );
  expect(await read(`${address}/near`)).toBe('Asked for /near');
  proxy.close();
});
