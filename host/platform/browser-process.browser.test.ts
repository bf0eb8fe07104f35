/*
 * Starts real browsers without a window, each with a new profile, and checks what can only be seen
 * from outside: how the process exits, what a page gets to know and store, and which hosts are
 * called. The servers run on the loopback address. Each test ends its browser before it deletes
 * the profile, since the browser writes there until it exits.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findBrowser } from './find-browser.ts';
import { openPage, startWindowless } from './windowless-browser.ts';

/** Longer than Chromium took to call its maker. */
const CALL_MS = 1500;

test('a browser that is quitting already is left to save what it has', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'quelix-quitting-'));
  const { browser, end } = await startWindowless({ browser: findBrowser(), profileFolder });
  const control = await browser.target().createCDPSession();
  const disconnected = new Promise((resolve) => browser.once('disconnected', resolve));
  // The browser may quit before it answers, so a rejection is expected here.
  control.send('Browser.close').catch(() => {});
  // The connection closes while the process may still be writing its profile, which is just when
  // `end` must not kill it.
  await disconnected;
  await end();
  // A killed process would have a signal code and no exit code.
  expect(browser.process()).toMatchObject({ exitCode: 0, signalCode: null });
  rmSync(profileFolder, { recursive: true });
});

test('pages learn the language of the system and store data, whatever its encoding is', async () => {
  const site = createServer((_, response) => response.end());
  const address = `http://127.0.0.1:${await listenOnLoopback(site)}/`;
  vi.stubEnv('LC_ALL', 'de_AT');
  vi.stubEnv('LANGUAGE', '');
  // The database is stored below this path, so the "ö" tests how the browser handles names that
  // aren't ASCII.
  const profileFolder = mkdtempSync(join(tmpdir(), 'quelix-Björn-'));
  const { browser, end } = await startWindowless({ browser: findBrowser(), profileFolder });
  const { session } = await openPage(await browser.target().createCDPSession(), address);
  // A storage error becomes the result, so that a failed expectation shows its text.
  const expression = `new Promise((resolve) => {
    const opening = indexedDB.open('database');
    opening.onsuccess = () => resolve(navigator.language);
    opening.onerror = () => resolve(String(opening.error));
  })`;
  await vi.waitFor(async () => {
    const request = { expression, awaitPromise: true };
    const { result } = await session.send('Runtime.evaluate', request);
    expect(result.value).toBe('de-AT');
  });
  await end();
  site.close();
  vi.unstubAllEnvs();
  rmSync(profileFolder, { recursive: true });
});

test('a browser calls nobody but the site that it opens', async () => {
  const called = new Set<string | undefined>();
  // Tempts the browser to connect in advance, to check spelling and to act on a password.
  const page = `<link rel="preconnect" href="https://tea.example"><textarea autofocus></textarea>
    <form action="/welcome"><input name="email"><input type="password"><button></form>`;
  const proxy = createServer(({ headers, url }, response) => {
    called.add(headers.host);
    response.setHeader('Content-Type', 'text/html').end(url?.includes('welcome') ? 'Hi!' : page);
  });
  // Requests for HTTPS arrive as CONNECT, with host and port as the `url`. They are noted and cut
  // off, so nothing reaches the real host.
  proxy.on('connect', ({ url }, socket) => {
    called.add(url);
    socket.destroy();
  });
  const profileFolder = mkdtempSync(join(tmpdir(), 'quelix-silent-'));
  const { browser, end } = await startWindowless({
    browser: findBrowser(),
    profileFolder,
    proxy: `http://127.0.0.1:${await listenOnLoopback(proxy)}`,
  });
  const control = await browser.target().createCDPSession();
  const { session } = await openPage(control, 'http://shop.test/');
  // Keys go to the focused element, so typing has to wait for the autofocus.
  await vi.waitFor(async () => {
    const expression = 'document.activeElement.tagName';
    const { result } = await session.send('Runtime.evaluate', { expression });
    expect(result.value).toBe('TEXTAREA');
  });
  // Ends with a sign-in.
  for (const text of 'A tesst \tann@shop.test\tcorrect horse\r') {
    // Tab gets a key code instead of text, so it moves the focus: from the text area to the email
    // field, then to the password. The final "\r" submits the form.
    const key = text === '\t' ? { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 } : { text };
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', key: text, ...key });
  }
  await vi.waitFor(async () => {
    const expression = 'document.body.innerText';
    const { result } = await session.send('Runtime.evaluate', { expression });
    expect(result.value).toBe('Hi!');
  });
  await new Promise((resolve) => setTimeout(resolve, CALL_MS));
  await end();
  proxy.close();
  rmSync(profileFolder, { recursive: true });
  // The page and the sign-in both went to `shop.test`, which the set holds once. An advance
  // connection would have added an entry such as `tea.example:443`.
  expect([...called]).toEqual(['shop.test']);
});
