import type { Page } from 'puppeteer-core';
import { startMeasuredScreen } from '#page/testing/screen.ts';
import type { Bench } from '../bench.mjs';
import type { BenchSession } from './chat/session-page.tsx';
import type { BenchJournal } from './timeline/session-page.tsx';

declare const session: BenchSession;
declare const journal: BenchJournal;

/** The last run is in its middle. */
const EVENTS = 9_800;
const FLUSHES = 10;
const AT_ONCE = 20;

/** What the side panel and the timeline of a session of 10,000 events cost. */
export async function measure({ figure, median }: Bench): Promise<void> {
  for (const [name, isTimelineShown] of [
    ['side panel', false],
    ['side panel and timeline', true],
  ] as const) {
    // It is a setting of the build.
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
        // Each flush has one task that is longer than its others.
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
 * Returns the tasks of the page, the longest first, in milliseconds. Only its own time counts, whatever
 * else the computer does.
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
  /** How long the processor worked on it, in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** Runs in the page: until what is asked for stands there and has been painted. */
async function openSession(isTimelineShown: boolean): Promise<void> {
  session.show('long');
  const isThere = () =>
    document.body.textContent?.includes('Environments') &&
    (!isTimelineShown || document.querySelector('[data-task-id="long-19"]'));
  while (!isThere()) await new Promise((resolve) => requestAnimationFrame(resolve));
  // The next frame begins when this one has been painted.
  await new Promise((resolve) => requestAnimationFrame(resolve));
}
