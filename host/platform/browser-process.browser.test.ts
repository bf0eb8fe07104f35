import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findBrowser } from './find-browser.ts';
import { openPage, startWindowless } from './windowless-browser.ts';

test('a browser that is quitting already is left to save what it has', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'quelix-quitting-'));
  const { browser, end } = await startWindowless({ browser: findBrowser(), profileFolder });
  const control = await browser.target().createCDPSession();
  const disconnected = new Promise((resolve) => browser.once('disconnected', resolve));
  control.send('Browser.close').catch(() => {});
  await disconnected;
  await end();
  expect(browser.process()).toMatchObject({ exitCode: 0, signalCode: null });
  rmSync(profileFolder, { recursive: true });
});

test('pages and websites learn the language of the system', async () => {
  vi.stubEnv('LC_ALL', 'de_AT.UTF-8');
  vi.stubEnv('LANGUAGE', '');
  const profileFolder = mkdtempSync(join(tmpdir(), 'quelix-language-'));
  const { browser, end } = await startWindowless({ browser: findBrowser(), profileFolder });
  const { session } = await openPage(await browser.target().createCDPSession(), 'about:blank');
  const { result } = await session.send('Runtime.evaluate', { expression: 'navigator.language' });
  await end();
  vi.unstubAllEnvs();
  rmSync(profileFolder, { recursive: true });
  expect(result.value).toBe('de-AT');
});
