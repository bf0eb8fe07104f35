import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import puppeteer from 'puppeteer-core';
import { findBrowserPath } from '../../../host/platform/browser-places.mjs';

export const USER = { email: 'ann@example.test', password: 'long enough' };

const web = fileURLToPath(new URL('../../web.mjs', import.meta.url));

/**
 * Opens Quelix as a web page for a new user, and ends everything afterwards.
 * @param {NodeJS.ProcessEnv} env
 * @param {(user: { page: import('puppeteer-core').Page, addresses: Record<'page' | 'backend' | 'cloud', string> }) => Promise<void>} use
 */
export async function asWebUser(env, use) {
  const folder = await mkdtemp(join(env.HOME ?? '', 'web-'));
  const server = spawn(process.execPath, [web, '--port', '0', '--data', join(folder, 'data')], {
    env: { ...env, QUELIX_TEST_CONTROL: '1' },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const gone = once(server, 'exit');
  const [line] = await once(createInterface(server.stdout), 'line');
  const addresses = JSON.parse(line);
  const browser = await puppeteer.launch({
    executablePath: findBrowserPath({ env, platform: process.platform }) ?? '',
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    env,
  });
  try {
    const page = await browser.newPage();
    await signUp(page, addresses.page);
    await use({ page, addresses });
  } finally {
    await browser.close();
    server.kill('SIGTERM');
    await gone;
  }
}

/**
 * @param {import('puppeteer-core').Page} page
 * @param {string} address
 */
async function signUp(page, address) {
  await page.goto(`${address}/signup`);
  await page.locator('input[name=email]').fill(USER.email);
  await page.locator('input[name=password]').fill(USER.password);
  await page.keyboard.press('Enter');
  for (const step of ['language', 'look', 'background']) {
    await page
      .locator(`::-p-aria(Choose your ${step === 'background' ? 'workspace ' : ''}${step})`)
      .wait();
    await page.keyboard.press('Enter');
  }
  await page.locator('::-p-aria([name="Account"][role="button"])').wait();
}
