import type { Page } from 'puppeteer-core';
import { startMeasuredScreen } from '#page/testing/screen.ts';
import type { Bench } from '../bench.mjs';
import type { BenchSession } from './chat/session-page.tsx';
import type { BenchJournal } from './timeline/session-page.tsx';

declare const session: BenchSession;
declare const journal: BenchJournal;

/** An amount at which the last run is half finished. */
const EVENTS = 9_800;
const FLUSHES = 10;
const AT_ONCE = 20;

/** How much of the page's time the side panel and timeline of a session with 10,000 events take. */
export async function measure({ figure, median }: Bench): Promise<void> {
  for (const [name, isTimelineShown] of [
    ['side panel', false],
    ['side panel and timeline', true],
  ] as const) {
    // This is a setting of the page's build.
    process.env.VITE_QUELIX_EVENT_NATIVE_TIMELINE_ENABLED = String(isTimelineShown);
    const screen = await startMeasuredScreen('../tools/bench/timeline/session-page.tsx');
    const updates: number[] = [];
    try {
      const opening = await median(5, async () => {
        const page = await screen.open((request) =>
          request.includes('/runs') ? { runs: [] } : {},
        );
        await page.setViewport({ width: 1280, height: 900 });
        await page.evaluate(() => {
          session.add('short', 1, 'Done');
          session.show('short');
          session.add('long', 0, '');
        });
        await page.waitForSelector('[role=textbox]');
        await page.evaluate((events) => journal.fill('long', events), EVENTS);
        await page.evaluate(() => journal.rest(1000));
        const opened = await traceTasks(page, () => page.evaluate(openSession, isTimelineShown));
        await page.evaluate(() => journal.rest(1000));
        const updated = await traceTasks(page, () =>
          page.evaluate(
            (from, flushes, atOnce) => journal.goOn('long', from, flushes, atOnce),
            ...([EVENTS, FLUSHES, AT_ONCE] as const),
          ),
        );
        // Each flush causes one long task. In a list with the longest first, this is the median of
        // them.
        updates.push(updated[FLUSHES / 2] ?? NaN);
        await page.close();
        return opened.reduce((sum, task) => sum + task, 0);
      });
      figure({ name: `open the ${name}`, value: opening, unit: 'ms', atMost: 300 });
      figure({
        name: `update the ${name} after a flush`,
        value: await median(updates.length, () => updates.pop() ?? NaN),
        unit: 'ms',
        atMost: 16,
      });
    } finally {
      await screen.close();
    }
  }
}

/**
 * Returns the page's tasks in milliseconds, longest first. Only counts processor time, so that
 * other load on the computer doesn't matter.
 */
async function traceTasks(page: Page, run: () => Promise<void>): Promise<number[]> {
  await page.tracing.start({ categories: ['disabled-by-default-devtools.timeline'] });
  await run();
  const trace = new TextDecoder().decode(await page.tracing.stop());
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(trace);
  const pages = traceEvents.filter(({ args }) => args.name === 'CrRendererMain');
  return traceEvents
    .filter(
      ({ name, pid, tid }) =>
        name === 'RunTask' && pages.some((main) => main.pid === pid && main.tid === tid),
    )
    .map(({ tdur = 0 }) => tdur / 1000)
    .sort((one, other) => other - one);
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** The processor time in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** Runs in the page. Resolves when the requested part of the session has been painted. */
async function openSession(isTimelineShown: boolean): Promise<void> {
  session.show('long');
  const isThere = () =>
    document.body.textContent?.includes('Environments') &&
    (!isTimelineShown || document.querySelector('[data-task-id="long-19"]'));
  while (!isThere()) await new Promise((resolve) => requestAnimationFrame(resolve));
  // The next frame starts when this one has been painted.
  await new Promise((resolve) => requestAnimationFrame(resolve));
}
