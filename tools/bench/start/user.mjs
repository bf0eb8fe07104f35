import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { connect } from 'puppeteer-core';

const COMPOSER = '[role=textbox][contenteditable=true]';
/** Long enough for the work after the start and for all animations to finish. */
const SETTLE_MS = 10_000;
const AGENT = { agent_id: 'agent', agent_name: 'developer_agent', process_task_id: '1', state: '' };
const WAITING_AGENT = [
  { step: 'confirmed', data: { question: 'Write a report on tea' } },
  { step: 'create_agent', data: { ...AGENT, tools: [] } },
  { step: 'activate_agent', data: { ...AGENT, message: 'I look for books on tea.' } },
  { waitFor: 'skip' },
];

/**
 * Opens the window of an application started with QUELIX_TEST_DEBUGGABLE, and uses it like a user.
 * @template {{ end(): Promise<void> }} Host
 * @param {string} userData
 * @param {() => Promise<Host>} start
 */
export async function openWindow(userData, start) {
  const portFile = join(userData, 'profiles/window/DevToolsActivePort');
  await rm(portFile, { force: true });
  // Not awaited yet, because the page is watched while it loads.
  const starting = start();
  const [port, path] = await readAddress(portFile);
  const browser = await connect({
    browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
    defaultViewport: null,
  });
  const [page] = await browser.pages();
  if (!page) throw new Error('The application shows no page');

  const host = await starting;

  return {
    host,

    async signUp() {
      await page.locator('::-p-aria([name="Sign up"][role="link"])').click();
      await page.locator('input[name=email]').fill('ann@example.test');
      await page.locator('input[name=password]').fill('long enough');
      await page.keyboard.press('Enter');
      for (const step of ['language', 'look', 'workspace background']) {
        await page.locator(`::-p-aria(Choose your ${step})`).wait();
        await page.keyboard.press('Enter');
      }
      await page.locator(COMPOSER).wait();
    },

    type: (/** @type {string} */ text) => type(page, text),

    /** Starts a task that waits until the application ends. */
    async letAgentWait() {
      const port = await page.waitForFunction(() =>
        /** @type {any} */ (globalThis).desktopApi.getBackendPort(),
      );
      const answer = await fetch(`http://127.0.0.1:${await port.jsonValue()}/__control/run`, {
        method: 'POST',
        body: JSON.stringify({ steps: WAITING_AGENT }),
      });
      if (!answer.ok) throw new Error(await answer.text());
      await type(page, 'Write a report on tea');
      await page.keyboard.press('Enter');
      await page.locator('::-p-text(I look for books on tea.)').wait();
      await sleep(SETTLE_MS);
    },

    async leave() {
      await browser.disconnect();
      await host.end();
    },
  };
}

/**
 * Resolves when the typed text is in the composer.
 * @param {import('puppeteer-core').Page} page
 * @param {string} text
 */
async function type(page, text) {
  await page.waitForFunction(
    (selector) => {
      const composer = /** @type {HTMLElement | null} */ (document.querySelector(selector));
      composer?.focus();
      return composer !== null && document.activeElement === composer;
    },
    { polling: 'raf' },
    COMPOSER,
  );
  // The composer keeps what was typed before a restart.
  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  await page.keyboard.type(text);
  await page.waitForFunction(
    (selector, typed) => document.querySelector(selector)?.textContent === typed,
    { polling: 'raf' },
    COMPOSER,
    text,
  );
}

/**
 * Chromium writes this file when it is listening.
 * @param {string} file
 */
async function readAddress(file) {
  for (;;) {
    const lines = (await readFile(file, 'utf8').catch(() => '')).split('\n');
    if (lines[1]) return lines;
    await sleep(5);
  }
}
