import type { Page } from 'puppeteer-core';
import type { SessionMode } from '#api/backend.ts';
import { startMeasuredScreen } from '#page/testing/screen.ts';
import type { Bench } from '../bench.mjs';
import type { BenchSession } from './chat/session-page.tsx';

declare const session: BenchSession;

const TURNS = 300;
const EVENTS = 10_000;
const PARAGRAPH =
  'The figures of the three regions agree with the invoices, **except for one**, as `sales.csv` says. ';
const CHAPTER = `## Chapter\n\n${PARAGRAPH.repeat(4)}\n\n| Region | Change |\n| --- | --- |\n| North | +12 % |\n\n- ${PARAGRAPH}\n- Two\n\n\`\`\`ts\nconst sum = 1 + 2;\n\`\`\`\n\n`;
const LONG_ANSWER = CHAPTER.repeat(5);
const ANSWER_OF_200_KB = CHAPTER.repeat(Math.ceil(200_000 / CHAPTER.length)).slice(0, 200_000);

/** How responsive a long session is, even while agents are working in it. */
export async function measure({ figure, median }: Bench): Promise<void> {
  const screen = await startMeasuredScreen('../tools/bench/chat/session-page.tsx');
  const open = async () => {
    const page = await screen.open(answer);
    await page.setViewport({ width: 1280, height: 900 });
    await page.evaluate((text) => {
      session.add('short', 1, text);
      session.show('short');
    }, LONG_ANSWER);
    await page.waitForSelector('[role=textbox]');
    return page;
  };
  try {
    const late: number[] = [];
    figure({
      name: `open a session of ${TURNS} turns with long answers`,
      value: await median(5, async () => {
        const page = await open();
        const time = await page.evaluate(openLongSession, TURNS, LONG_ANSWER);
        late.push(await page.evaluate(scrollThrough));
        await page.close();
        return time;
      }),
      unit: 'ms',
      atMost: 500,
    });
    figure({
      name: 'frames dropped while it scrolls',
      value: await median(late.length, () => late.pop() ?? NaN),
      unit: '',
      atMost: 0,
    });

    for (const [mode, who] of [
      ['single-agent', 'an agent works'],
      ['workforce', 'a workforce works'],
    ] as const) {
      const blocked: number[] = [];
      figure({
        name: `longest wait for a letter while ${who}`,
        value: await median(3, async () => {
          const page = await open();
          const longest = await work(page, mode);
          await page.close();
          blocked.push(longest.blocked);
          return longest.key;
        }),
        unit: 'ms',
        atMost: 50,
      });
      figure({
        name: `longest blocked stretch while ${who}`,
        value: await median(blocked.length, () => blocked.pop() ?? NaN),
        unit: 'ms',
        atMost: 50,
      });
    }
  } finally {
    await screen.close();
  }
}

/** Answers the page's requests. The run's own stream is simulated in the page. */
function answer(request: string): unknown {
  if (request === 'GET /api/v1/user/key') return { value: 'key', api_url: 'https://models.test' };
  if (request === 'POST /api/v1/chat/history') return { id: 1 };
  if (/history|snapshots|providers|follow/.test(request)) return [];
  return {};
}

/** Runs in the page. Resolves when the last turn has been painted. */
async function openLongSession(turns: number, text: string): Promise<number> {
  session.add('filled', turns, text);
  await new Promise((resolve) => setTimeout(resolve, 300));
  const start = performance.now();
  session.show('filled');
  const isThere = () =>
    [...document.querySelectorAll('[data-user-query-anchor]')]
      .at(-1)
      ?.textContent?.includes(`Question ${turns - 1}`);
  while (!isThere()) await new Promise((resolve) => requestAnimationFrame(resolve));
  // The next frame starts when this one has been painted.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - start;
}

/**
 * Runs in the page. Scrolls up through the session as fast as a wheel can, and returns the number
 * of late frames.
 */
async function scrollThrough(): Promise<number> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const area = [...document.querySelectorAll('.overflow-y-auto')].find(
    (one) => one.scrollHeight > one.clientHeight * 2,
  );
  if (!area) throw new Error('Nothing scrolls');
  let late = 0;
  let last = await nextFrame();
  for (let frame = 0; frame < 300; frame++) {
    area.scrollTop -= 100;
    const now = await nextFrame();
    if (now - last > 25) late++;
    last = now;
  }
  return late;
}

/**
 * The agents make 5,000 tool calls and write a long answer while the user types the next message.
 */
async function work(page: Page, mode: SessionMode) {
  await page.evaluate((wanted) => session.begin('short', wanted), mode);
  await page.click('[role=textbox]');
  await page.evaluate(watch);
  let isWorking = true;
  const typing = (async () => {
    while (isWorking) await page.keyboard.type('and then ', { delay: 40 });
  })();
  await page.evaluate((events, text) => session.work(events, text), EVENTS, ANSWER_OF_200_KB);
  isWorking = false;
  await typing;
  return page.evaluate(() => watched);
}

declare const watched: { blocked: number; key: number };

/** Runs in the page. */
function watch(): void {
  const longest = { blocked: 0, key: 0 };
  Object.assign(window, { watched: longest });
  const usual = 1000 / 60;
  let last = performance.now();
  const frame = (now: number) => {
    longest.blocked = Math.max(longest.blocked, now - last - usual);
    last = now;
    requestAnimationFrame(frame);
  };
  requestAnimationFrame(frame);

  // Measured from the key press to the end of the frame with its letter. The browser's own event
  // timing includes the time until the screen is updated, which is arbitrary without a screen.
  const keys: number[] = [];
  const noteFrame = () => {
    const now = performance.now();
    for (const key of keys.splice(0)) longest.key = Math.max(longest.key, now - key);
  };
  window.addEventListener('keydown', ({ timeStamp }) => keys.push(timeStamp), true);
  window.addEventListener('input', () =>
    requestAnimationFrame(() => void scheduler.postTask(noteFrame, { priority: 'user-blocking' })),
  );
}
