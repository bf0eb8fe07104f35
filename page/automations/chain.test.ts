/*
 * Sends automations through the whole chain of cloud, page windows and backend under a simulated
 * clock. The first test draws random courses of mishaps and checks the rules that must hold at the
 * end, while the others fix one situation each. All of them share the page code that is built
 * once, but open and close a chain of their own. Time passes when a test waits on the chain, so
 * the waits decide what has happened before the next step.
 */
import fc from 'fast-check';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import { buildForWindows } from '#page/testing/windows.ts';
import { openChain, SPACES } from './testing/chain.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
/**
 * Half a minute before a full minute, so an automation with a cron expression for each minute is
 * first due after 30 seconds.
 */
const START = Date.parse('2026-03-10T08:59:30Z');

/**
 * The allowed outcomes. A cancelled or missed execution must not have started a run, and an
 * execution still pending at the end matches none of them.
 */
const ENDS = [
  { status: 'completed', runs: 1, reported: ['completed'] },
  { status: 'cancelled', runs: 0, reported: ['cancelled'] },
  { status: 'missed', runs: 0, reported: [] },
];

/**
 * Built once for all tests, as it does not depend on any of them.
 */
let code: string;
beforeAll(async () => {
  code = await buildForWindows('page/automations/testing/page-in-window.ts');
});
beforeEach(() => {
  for (const method of ['log', 'info', 'warn', 'error', 'debug'] as const) {
    vi.spyOn(console, method).mockReturnValue();
  }
  // Only these are simulated. Others, such as `setImmediate` and microtasks, keep working as
  // usual.
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

type Chain = Awaited<ReturnType<typeof openChain>>;

function open(): Promise<Chain> {
  // Needed for each chain and not just each test, because the random courses run one after another
  // within a single test and would otherwise start where the last one stopped.
  vi.setSystemTime(START);
  const advance = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  return openChain({ code, workMs: 25 * SECOND, advance });
}

function createAutomation(
  { ask }: Chain,
  place: { space_id: string; project_id: string },
  trigger_type: CloudTrigger['trigger_type'] = 'schedule',
): Promise<CloudTrigger> {
  // The cron expression means each minute. It is sent for a webhook automation as well.
  return ask('POST', '/trigger/', {
    ...{ name: 'News', description: '', trigger_type, task_prompt: 'Read the news' },
    ...{ ...place, custom_cron_expression: '* * * * *' },
  });
}

async function openWithWebhook() {
  const chain = await open();
  chain.openWindow();
  const place = { space_id: SPACES[0], project_id: 'p' };
  const automation = await createAutomation(chain, place, 'webhook');
  await chain.wait(SECOND);
  const call = async (body: object) => {
    // The webhook address has a version prefix that `ask` does not expect in its path.
    await chain.ask('POST', automation.webhook_url?.replace('/v1', '') ?? '', body);
    await chain.wait(2 * SECOND);
  };
  return { chain, automation, call };
}

/** Each gets a number that selects a window, or says how many messages are affected. */
const MISHAPS: Record<string, (chain: Chain, count: number) => unknown> = {
  nothing() {},
  'the connection is cut': ({ windows }, count) => windows[count % windows.length]?.cut(),
  'a page is reloaded': (chain, count) => {
    // The number wraps around: 4 with three windows selects index 1. With a single window, there
    // is none for a moment.
    chain.closeWindow(count % chain.windows.length);
    chain.openWindow();
  },
  'another window is opened': (chain) => {
    // Three windows at most, which keeps a long course affordable.
    if (chain.windows.length < 3) chain.openWindow();
  },
  'a window is closed': (chain, count) => {
    // The last window stays, so there is always one left to carry out the work.
    if (chain.windows.length > 1) chain.closeWindow(count % chain.windows.length);
  },
  'the computer sleeps': (_chain, count) => vi.setSystemTime(Date.now() + count * 40 * SECOND),
  'the cloud repeats itself': (chain) => chain.repeat(),
  'answers of the backend get lost': (chain, count) => chain.loseAnswers(count),
  'the cloud does not hear the page': (chain, count) => chain.loseFrames(count),
};

/**
 * The two actions of the user are not in `MISHAPS`, because they need the lists that the test
 * keeps. After each step up to 50 seconds pass, so mishaps fall before, into and after a run.
 */
const course = fc.array(
  fc.record({
    mishap: fc.constantFrom(
      ...Object.keys(MISHAPS),
      'the user removes a waiting task',
      'the user deletes a session',
    ),
    count: fc.integer({ min: 1, max: 4 }),
    seconds: fc.integer({ min: 0, max: 50 }),
  }),
  { minLength: 4, maxLength: 16 },
);

test('whatever happens on the way, each execution starts one run and reports one end', async () => {
  await fc.assert(
    fc.asyncProperty(course, async (steps) => {
      const chain = await open();
      chain.openWindow();
      // The automations whose executions are checked at the end, at first one for each Space.
      const kept: CloudTrigger[] = [];
      for (const space_id of SPACES) {
        kept.push(await createAutomation(chain, { space_id, project_id: `first in ${space_id}` }));
      }
      const removed: string[] = [];
      const deleted: number[] = [];
      for (const { mishap, count, seconds } of steps) {
        // Does nothing for the two actions of the user, which have no entry there.
        await MISHAPS[mishap]?.(chain, count);
        if (mishap === 'the user removes a waiting task') {
          // The answer may take its time.
          void chain.windows[count % chain.windows.length]?.page
            .removeWaiting()
            .then((id) => id && removed.push(id))
            // What could not be removed stays.
            .catch(() => {});
        }
        if (mishap === 'the user deletes a session') {
          // Taken out of `kept` at once, whether or not the deletion succeeds. The replacement
          // made below keeps the list from running empty, so the remainder always selects an
          // entry.
          const [{ id, project_id, space_id = '' }] = kept.splice(count % kept.length, 1) as [
            CloudTrigger,
          ];
          // Not awaited, so the next mishap may strike while the deletion is under way. Only a
          // confirmed one is noted in `deleted`.
          void chain.windows[count % chain.windows.length]?.page
            .deleteSession(project_id, space_id)
            .then(() => deleted.push(id))
            .catch(() => {});
          kept.push(await createAutomation(chain, { space_id, project_id: `after ${id}` }));
        }
        await chain.wait(seconds * SECOND);
      }
      const { items: left } = await chain.ask<{ items: CloudTrigger[] }>('GET', '/trigger/');
      // Without this, new executions would fall due each minute and the chain would never come to
      // rest.
      for (const { id } of left) await chain.ask('POST', `/trigger/${id}/deactivate`);
      await chain.wait(20 * MINUTE, 2 * SECOND);
      // Taken after 20 quiet minutes and compared a minute later, so a page that keeps asking is
      // noticed.
      const requestCount = chain.requestCount();
      await chain.wait(MINUTE, 2 * SECOND);
      // Everything is settled, so that no page asks for anything any more.
      expect(chain.requestCount()).toBe(requestCount);

      const executions = await chain.executions(kept.map(({ id }) => id));
      // Run ids end with the id of their execution, which is how the runs are counted. Repeated
      // reports of one status count once, but two different ones, such as completed and cancelled,
      // fit none of the allowed ends.
      const ends = executions.map(({ id, status }) => ({
        status,
        runs: chain.backend.begun.filter((runId) => runId.endsWith(id)).length,
        reported: [
          ...new Set(
            chain.reports.filter((one) => one.executionId === id).map((one) => one.status),
          ),
        ],
      }));
      // Closed before the checks, so that a failing one does not leave the chain open.
      chain.close();
      for (const end of ends) expect(ENDS).toContainEqual(end);
      for (const id of removed) {
        // Those of deleted automations are gone.
        expect(executions.find((one) => one.id === id)?.status ?? 'cancelled').toBe('cancelled');
        // A waiting task that was reported as removed must not have run at all.
        expect(chain.backend.begun.filter((runId) => runId.endsWith(id))).toEqual([]);
      }
      expect(left.filter(({ id }) => deleted.includes(id))).toEqual([]);
      // Covers the runs of deleted automations too, whose executions are not in the list above.
      expect(new Set(chain.backend.begun).size).toBe(chain.backend.begun.length);
    }),
    // Shrinking would take longer than it helps.
    { ...KNOWN_INPUTS, numRuns: 20, endOnFailure: true },
  );
});

test('a call takes place or is listed as missed when the browser has no room for it', async () => {
  const { chain, automation, call } = await openWithWebhook();
  // Too small for the note of 3000 characters but enough for the short one.
  chain.limitStorage(2000);
  await call({ note: 'x'.repeat(3000) });
  await call({ note: 'short' });
  await chain.wait(2 * MINUTE);
  const executions = await chain.executions([automation.id]);
  // The later call comes first in this list, so the long one is the call that was missed.
  expect(executions.map(({ status }) => status)).toEqual(['completed', 'missed']);
  expect(chain.backend.begun).toHaveLength(1);
  chain.close();
});

test('the end of a run is found although the browser had no room to record its beginning', async () => {
  const { chain, automation, call } = await openWithWebhook();
  for (const order of [1, 2]) await call({ order });
  // Some four seconds have passed, so the first run, with its 25 seconds of work, is still going
  // and the second has yet to begin.
  chain.limitStorage(0);
  await chain.wait(30 * SECOND);
  expect(chain.backend.begun).toHaveLength(2);
  // The window goes away in the middle of the second run, and the new one has to find out how that
  // run ended.
  chain.closeWindow(0);
  chain.limitStorage(Number.POSITIVE_INFINITY);
  chain.openWindow();
  await chain.wait(2 * MINUTE);
  const executions = await chain.executions([automation.id]);
  expect(executions.map(({ status }) => status)).toEqual(['completed', 'completed']);
  chain.close();
});

test('the runs that wait are deleted with their automation', async () => {
  const { chain, automation, call } = await openWithWebhook();
  // Three calls take about six seconds, less than one run, so the first is under way and two are
  // waiting.
  for (const order of [1, 2, 3]) await call({ order });
  await chain.windows[0]?.page.deleteAutomation(automation.id);
  await chain.wait(2 * MINUTE);
  // The run that had already begun is the only one.
  expect(chain.backend.begun).toHaveLength(1);
  chain.close();
});

test('an execution that the cloud announces without an id is carried out by one of the windows', async () => {
  const { chain, automation } = await openWithWebhook();
  // With a single window, the count of one below would not show that the windows agree on who does
  // the work.
  chain.openWindow();
  await chain.wait(SECOND);
  const event = { trigger_id: automation.id, trigger_type: 'webhook', project_id: 'p' };
  chain.announce({ type: 'execution_created', ...event, task_prompt: 'Read the news' });
  await chain.wait(2 * MINUTE);
  expect(chain.backend.begun).toHaveLength(1);
  chain.close();
});
