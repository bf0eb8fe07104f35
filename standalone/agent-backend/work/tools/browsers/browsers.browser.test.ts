/*
 * Runs `Browsers` against a real browser, with a small HTTP server in the host's place. A PUT
 * takes the next entry of `given`, and other requests go on to the browser's DevTools port, so a
 * task can also connect through the host's port. The second test closes this server, so tests that
 * need it must come before.
 */
import { createServer } from 'node:http';
import type { Browser, Target } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { freePort } from '../../../../../tools/services.mjs';
import { Browsers, controlOf, idOf } from './browsers.ts';

/** What the host answers to agents that ask for a view. */
let given: (string | null)[] = [];
let browser: Awaited<ReturnType<typeof startBrowser>>;
let devTools: number;
let browser_port: number;

const host = createServer(async ({ url = '', method }, response) => {
  // An empty list answers null, which `takeView` reads as full, so it asks again later. Without an
  // `id` it would turn to the offered views.
  if (method === 'PUT') return response.end(JSON.stringify({ id: given.shift() ?? null }));
  const answer = await fetch(`http://127.0.0.1:${devTools}${url}`);
  response.end(await answer.text());
});

beforeAll(async () => {
  devTools = await freePort();
  browser = await startBrowser([`--remote-debugging-port=${devTools}`]);
  browser_port = await listenOnLoopback(host);
});
afterAll(async () => {
  host.close();
  await browser?.close();
});

const beginTask = (request = {}) =>
  new Browsers({ browser_port, ...request } as ChatRunRequest, []);
const { signal } = new AbortController();

test('tasks that were offered the same view each get one of their own', async () => {
  const offered = { id: 'view', port: browser_port, isExternal: false, targetUrl: 'about:blank' };
  // Both tasks are offered the same blank page, but the host names two different ids, and `take`
  // goes by those.
  given = [idOf((await browser.newPage()).target()), idOf((await browser.newPage()).target())];
  const tasks = [1, 2].map(() => beginTask({ cdp_browsers: [offered] }));
  const taken = await Promise.all(tasks.map((one) => one.take({ signal })));
  expect(new Set(taken.map((page) => idOf(page.target()))).size).toBe(2);
  await Promise.all(tasks.map((one) => one.leave()));
});

test('a task waits for a browser until another task ends, and can be stopped meanwhile', async () => {
  const browsers = beginTask();
  const tell = vi.fn();
  // Two nulls cost two waits of 2 seconds before the third answer brings a page, and `tell` may be
  // called only for the first.
  given = [null, null, idOf((await browser.newPage()).target())];
  expect((await browsers.take({ signal, tell })).url()).toBe('about:blank');
  expect(tell).toHaveBeenCalledTimes(1);

  const stopping = new AbortController();
  const stop = () => stopping.abort();
  // `given` is empty now, so this task would go on waiting. Its `tell` aborts the signal just
  // before the sleep, which then rejects.
  const taking = beginTask().take({ signal: stopping.signal, tell: stop });
  await expect(taking).rejects.toThrow('abort');

  // Nobody waits for a host that is gone.
  host.close();
  host.closeAllConnections();
  await expect(beginTask().take({ signal })).rejects.toThrow('No browser is free');
  await browsers.leave();
});

test('a task controls the browser while another one that does is ending', async () => {
  const ending = {
    type: () => 'browser',
    createCDPSession: () => Promise.reject(new Error('No target with given id found')),
  } as unknown as Target;
  // The failing target comes first, so `controlOf` has to pass over it to reach the real one.
  const targets = [ending, ...browser.targets()];
  const control = await controlOf({ targets: () => targets } as Browser);
  expect((await control.send('Target.getTargetInfo')).targetInfo.type).toBe('browser');
});
