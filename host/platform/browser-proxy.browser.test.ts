import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'puppeteer-core';
import { afterEach, expect, test, vi } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { proxySwitches, signInToProxy } from './browser-proxy.ts';
import { launchForTest } from './testing.ts';
import { openPage } from './windowless-browser.ts';

let profile: string;
let browser: Browser;
let proxy: Server;
afterEach(async () => {
  vi.unstubAllEnvs();
  await browser?.close();
  proxy?.close();
  await rm(profile, { recursive: true, force: true, maxRetries: 10 });
});

test('every page uses a proxy that requires credentials, except where the user needs none', async () => {
  vi.stubEnv('no_proxy', '.corp.test');
  const key = `Basic ${Buffer.from('me@work:a:b').toString('base64')}`;
  proxy = createServer((request, response) => {
    if (request.url?.startsWith('/')) return void response.end('Directly');
    const isKnown = request.headers['proxy-authorization'] === key;
    response.writeHead(isKnown ? 200 : 407, { 'Proxy-Authenticate': 'Basic realm="work"' });
    response.end(`By the way of ${request.url}`);
  });
  const port = await listenOnLoopback(proxy);
  const address = `http://me%40work:a%3Ab@127.0.0.1:${port}`;

  profile = await mkdtemp(join(tmpdir(), 'quelix-proxy-'));
  const switches = proxySwitches(address);
  expect(switches.join()).not.toMatch(/work|a%3Ab/);
  browser = await launchForTest(profile, { switches, address: 'data:text/html,first' });
  const control = await browser.target().createCDPSession();
  await signInToProxy((await openPage(control, 'about:blank')).session, address);

  const page = await browser.newPage();
  const read = async (from: string) => {
    await page.goto(from);
    return page.evaluate('document.body.innerText');
  };
  expect(await read('http://example.test/there')).toBe('By the way of http://example.test/there');
  expect(await read(`http://localhost:${port}/here`)).toBe('Directly');
  await expect(read('http://wiki.corp.test/')).rejects.toThrow('ERR_NAME_NOT_RESOLVED');
});
