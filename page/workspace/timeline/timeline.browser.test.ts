/*
 * Drives the timeline page in a browser to check that the view follows an answer being written,
 * and how a finished answer is shown. Events go in through the page's `timeline` object, and the
 * tests then wait or poll for the result, since drawing happens later than telling. The tests
 * share one screen, but the second opens its own page and assigns it to `page`, which the helpers
 * read.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';
import type { TestedTimeline } from './timeline-in-browser.tsx';

/**
 * Types the global for the callbacks given to evaluate, which run inside the page and find it on
 * the window there.
 */
declare const timeline: TestedTimeline;

let screen: Screen;
let page: Page;

beforeAll(async () => {
  screen = await startScreen('workspace/timeline/timeline-in-browser.tsx');
  page = await screen.open();
});
afterAll(() => screen.close());

/** Says something that fills more than the window, and waits until it is shown. */
async function write(run: string, words: string): Promise<void> {
  // The run and the words are passed as arguments because a callback run in the page cannot see
  // the variables of this function.
  await page.evaluate(
    (runId, said) => {
      const content = `${'A line.\n'.repeat(60)}${said}`;
      timeline.tell(runId, 'message.completed', { role: 'assistant', content });
    },
    run,
    words,
  );
  await page.waitForFunction((text) => document.body.textContent?.includes(text), {}, words);
}
const ask = (run: string) =>
  page.evaluate((id) => {
    timeline.tell(id, 'user.message', { content: `Query ${id}` });
    timeline.tell(id, 'run.attempt_started', {});
  }, run);
/**
 * Pixels of content left below the visible part, 0 at the very end. scrollTop can be fractional,
 * so the test asks for less than 2 and not for 0.
 */
const distanceToEnd = () =>
  page.$eval('#scroll-area', (area) => area.scrollHeight - area.clientHeight - area.scrollTop);

test('the first answer is followed while it is written, until the user reads elsewhere', async () => {
  await ask('first');
  for (const words of ['One', 'Two']) {
    await write('first', words);
    await expect.poll(distanceToEnd).toBeLessThan(2);
  }
  // The wheel acts on what lies under the pointer, so the pointer has to be over the scroll area
  // first.
  await page.mouse.move(100, 100);
  await page.mouse.wheel({ deltaY: -600 });
  await expect.poll(distanceToEnd).toBeGreaterThan(500);
  const place = await page.$eval('#scroll-area', (area) => area.scrollTop);
  await write('first', 'Three');
  expect(await page.$eval('#scroll-area', (area) => area.scrollTop)).toBe(place);
});

test('an answer can be rated once it is whole, and shows only its summary', async () => {
  page = await screen.open();
  const tell = (type: string, content: string) =>
    page.evaluate(
      (event, said) => {
        const kind = { role: 'assistant', message_purpose: 'final' };
        timeline.tell('rated', event, { ...kind, message_id: 'tea', content: said });
      },
      type,
      content,
    );
  const buttons = () => page.$$eval('[aria-pressed]', (thumbs) => thumbs.length);
  await ask('rated');
  await tell('message.created', 'Tea is');
  await page.waitForFunction(() => document.body.textContent?.includes('Tea is'));
  // The partial answer was awaited first; otherwise a count of 0 might only mean that nothing had
  // been drawn yet.
  expect(await buttons()).toBe(0);
  await tell('message.completed', '<summary>Tea is a drink.</summary>It has leaves.');
  await expect.poll(buttons).toBeGreaterThan(0);
  expect(await page.$eval('body', (body) => body.textContent)).not.toContain('leaves');
});
