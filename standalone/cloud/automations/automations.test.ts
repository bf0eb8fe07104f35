/*
 * Exercises the automations through their routes, socket and webhooks, on real records in a
 * temporary folder and under a faked clock. Route handlers are called directly as user 1, and a
 * simulated page acknowledges the runs it is sent, unless told not to. Time moves in two ways:
 * setSystemTime jumps without firing timers, as sleep or a wrong clock would, while
 * advanceTimersByTimeAsync fires those that fall due on the way. Each test begins at 08:59 UTC,
 * one minute before the default schedule is due.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CronExpressionParser } from 'cron-parser';
import { Hono } from 'hono';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CloudTrigger, NewTrigger, TriggerExecution } from '#api/automations.ts';
import { nextRun } from '#api/run-times.ts';
import { Records } from '#disk/records.ts';
import type { Account } from '../accounts.ts';
import type { PageSocket } from '../sockets.ts';
import { createAutomations } from './automations.ts';

const MINUTE = 60_000;
const caller = { id: 1 } as Account;
const other = { id: 2 } as Account;

let folder: string;
let records: Records;
let automations: ReturnType<typeof createAutomations>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-automations-'));
  // Only these are faked. Microtasks stay real, which the acknowledgements of openPage depend on.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  vi.setSystemTime('2026-03-10T08:59:00Z');
  // A zone eight hours from UTC exposes code that mixes up local time and UTC, as a run due at
  // 09:00Z would then shift.
  vi.stubEnv('TZ', 'Asia/Singapore');
  start();
});
afterEach(async () => {
  // This comes first, while the fake clearTimeout is still in place, and closes the records before
  // their folder is deleted.
  stop();
  vi.useRealTimers();
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

/**
 * Opens the same folder each time, so stop followed by start imitates a restart that keeps its
 * data.
 */
function start(): void {
  records = new Records(join(folder, 'records'));
  automations = createAutomations(records, ({ session_id }) =>
    session_id === 'other' ? other : caller,
  );
}
/**
 * The automations go first, because their pending timers write to the records.
 */
function stop(): void {
  automations.close();
  records.close();
}

type Routes = typeof automations.routes;
/**
 * Calls a handler without HTTP, as user 1 and with an empty query. Being async, it turns a
 * handler's throw into a rejection that tests can await.
 */
async function ask<Name extends keyof Routes>(name: Name, parameters: object = {}, body = {}) {
  const call = { caller, parameters, body, query: {} };
  return (await (automations.routes[name] as (given: unknown) => unknown)(call)) as never;
}

/**
 * Without arguments this is a daily run at 09:00 UTC. Keys in more replace the defaults one by
 * one, and config is replaced as a whole.
 */
function create(more: Partial<NewTrigger> = {}): Promise<CloudTrigger> {
  return ask(
    'POST /api/v1/trigger/',
    {},
    {
      ...{ name: 'News', description: '', project_id: 'p', task_prompt: 'Read the news' },
      ...{ trigger_type: 'schedule', custom_cron_expression: '0 9 * * *' },
      ...more,
    },
  );
}

async function statuses({ id }: CloudTrigger): Promise<string[]> {
  const { items } = (await ask('GET /api/v1/trigger/{triggerId}/executions', {
    triggerId: id,
  })) as { items: { status: string }[] };
  return items.map(({ status }) => status);
}

const find = ({ id }: CloudTrigger): Promise<CloudTrigger> =>
  ask('GET /api/v1/trigger/{triggerId}', { triggerId: id });

/** An open page, with the messages that it received. */
function openPage({ takes = true, session_id = 'own' } = {}) {
  const begun: string[] = [];
  const updated: string[] = [];
  const page: PageSocket = {
    send(frame) {
      const { type, execution_id } = frame as { type: string; execution_id: string };
      if (type === 'execution_updated') updated.push(execution_id);
      if (type !== 'execution_created') return;
      begun.push(execution_id);
      // Deferred because waiting runs are sent from within subscribe, before the subscription
      // constant below has its value. Reading it at once would throw.
      if (takes) queueMicrotask(() => subscription?.receive?.({ type: 'ack', execution_id }));
    },
    close() {},
  };
  const subscription = automations.socket.subscribe({ session_id }, page, {});
  // Both arrays keep growing after this returns, so tests can destructure them early and check
  // them later.
  return { begun, updated, close: (code: number) => subscription?.closed?.(code) };
}

test('scheduled runs start on time while a page is open', async () => {
  const { begun } = openPage();
  const daily = await create();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(begun).toHaveLength(1);
  expect(await find(daily)).toMatchObject({
    execution_count: 1,
    last_executed_at: '2026-03-10T09:00:00.000Z',
  });
  // Two more days bring the runs of 11 and 12 March, three in total.
  await vi.advanceTimersByTimeAsync(2 * 24 * 60 * MINUTE);
  expect(begun).toHaveLength(3);
});

test('runs that were due while the computer slept or Quelix was closed count as missed', async () => {
  const page = openPage();
  const daily = await create();
  // Timers don't run while the computer sleeps.
  vi.setSystemTime('2026-03-12T10:00:00Z');
  // The clock has jumped past 09:00 on 10, 11 and 12 March, and the late timer now finds all
  // three.
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await statuses(daily)).toEqual(['missed', 'missed', 'missed']);
  // The page loads the list again.
  expect(page.updated).toHaveLength(1);

  // The window is closed, and opened again later.
  page.close(1001);
  vi.setSystemTime('2026-03-13T08:59:50Z');
  // This passes 09:00 on 13 March without a page: the fourth missed run.
  await vi.advanceTimersByTimeAsync(MINUTE);
  // The whole application is closed.
  stop();
  vi.setSystemTime('2026-03-15T08:00:00Z');
  // While closed, only 09:00 on 14 March went by, the fifth missed run. The one on the 15th is
  // still an hour away.
  start();
  const { begun } = openPage();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await statuses(daily)).toEqual(Array(5).fill('missed'));
  expect([...page.begun, ...begun]).toEqual([]);
});

test.each(['at work', 'closed'])(
  'runs take place again when a clock that was years ahead is set right while Quelix is %s',
  async (state) => {
    openPage();
    await create();
    vi.setSystemTime('2030-03-12T08:59:59Z');
    // This passes 09:00 in 2030. A scheduler that only looked for times after the last one it
    // handled would then stay silent for years.
    await vi.advanceTimersByTimeAsync(MINUTE);
    if (state === 'closed') stop();
    vi.setSystemTime('2026-03-10T08:59:00Z');
    if (state === 'closed') start();
    // A restart forgets its pages, so a new one has to subscribe before the run is due.
    const { begun } = openPage();
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    expect(begun).toHaveLength(1);
    // Small corrections repeat no run.
    vi.setSystemTime('2026-03-10T08:59:00Z');
    // The clock passes the same 09:00 a second time.
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    expect(begun).toHaveLength(1);
  },
);

test('a page that lost the connection gets the run when it reconnects, until it confirms it', async () => {
  openPage({ takes: false }).close(1006);
  const daily = await create();
  await vi.advanceTimersByTimeAsync(MINUTE - 1000);
  // It opens one second before the run and never acknowledges it, so the run stays undelivered.
  const forgetful = openPage({ takes: false });
  await vi.advanceTimersByTimeAsync(2000);
  expect(forgetful.begun).toHaveLength(1);
  // The unconfirmed run is sent again to the next page of the same user, but not to one of user 2.
  forgetful.close(1006);
  expect(openPage({ session_id: 'other' }).begun).toEqual([]);
  expect(openPage().begun).toEqual(forgetful.begun);
  // Longer than the 60 seconds a run waits for a page. It is still pending only because the
  // acknowledgement cancelled that timer.
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(await statuses(daily)).toEqual(['pending']);
});

test('a full disk stops neither the service nor its schedules', async () => {
  const { begun } = openPage();
  const daily = await create();
  // Spying on the prototype reaches the instance that is already open as well as later ones.
  const put = vi.spyOn(Records.prototype as unknown as { store(): void }, 'store');
  vi.spyOn(console, 'error').mockReturnValue();
  const fill = () =>
    put.mockImplementation(() => {
      throw new Error('No space left on device');
    });
  fill();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  put.mockRestore();
  // begin stores the execution before it tells a page, so a failed write leaves no page working on
  // an unrecorded run.
  expect(begun).toEqual([]);
  // The next daily run, at 09:00 on 11 March, shows that the schedule outlived the error.
  await vi.advanceTimersByTimeAsync(24 * 60 * MINUTE);
  expect(begun).toHaveLength(1);

  stop();
  vi.setSystemTime('2026-03-15T08:00:00Z');
  fill();
  start();
  put.mockRestore();
  expect(await find(daily)).toMatchObject({ status: 'active' });
});

test('a run ends only once, and five failures in a row switch the automation off', async () => {
  const { begun } = openPage();
  const hourly = await create({ custom_cron_expression: '0 * * * *' });
  // Reports on the newest run, as begun is read at each call.
  const report = (status: string, more = {}) =>
    ask('PUT /api/v1/execution/{executionId}', { executionId: begun.at(-1) }, { status, ...more });
  // Six failures in all, but the success after the first restarts the count, so only the last five
  // are in a row.
  const ends = ['failed', 'completed', ...Array(5).fill('failed')];
  for (const end of ends) {
    expect(await find(hourly)).toMatchObject({ status: 'active' });
    await vi.advanceTimersByTimeAsync(60 * MINUTE);
    await report('running');
    // The user resumes it.
    if (end === 'completed') await report('failed', { is_resumable: true });
    // After a resumable failure this end still counts, because isResumable keeps the run open.
    await report(end);
    // This must change nothing: the previous report ended the run and, without is_resumable,
    // cleared that flag.
    await report('completed');
  }
  expect(await statuses(hourly)).toEqual(ends.toReversed());
  expect(await find(hourly)).toMatchObject({ status: 'inactive', last_execution_status: 'failed' });
});

test('a run for a single day takes place in the right year, and then never again', async () => {
  openPage();
  const once = await create({
    custom_cron_expression: '0 9 10 3 *',
    config: { date: '2027-03-10' },
  });
  // A cron expression has no year. Without the date in config, the next match would be one minute
  // away, in 2026.
  const at = nextRun(once, Date.now());
  expect(at && new Date(at).toISOString()).toBe('2027-03-10T09:00:00.000Z');
  // A date that has already passed is accepted, but the automation is created switched off.
  expect(
    await create({ custom_cron_expression: '0 9 1 3 *', config: { date: '2026-03-01' } }),
  ).toMatchObject({ status: 'inactive' });
  // The expiration day itself still counts: runs on 10 and 11 March make two, and the third day
  // brings none.
  const week = { custom_cron_expression: '0 9 * * *', config: { expirationDate: '2026-03-11' } };
  const short = await create(week);
  await vi.advanceTimersByTimeAsync(3 * 24 * 60 * MINUTE);
  expect(await statuses(short)).toHaveLength(2);
  expect(await find(short)).toMatchObject({ status: 'inactive' });
});

test('an automation that has run for the last time is only on again with a later time', async () => {
  openPage();
  const once = await create({
    custom_cron_expression: '0 9 10 3 *',
    config: { date: '2026-03-10' },
  });
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  const asked = { triggerId: once.id };
  // The only run was at 09:00 and it is now 09:59, so switching on is refused.
  await expect(ask('POST /api/v1/trigger/{triggerId}/activate', asked)).rejects.toThrow('passed');
  const change = (changes: object) => ask('PUT /api/v1/trigger/{triggerId}', asked, changes);
  // An unrelated change leaves it off, while a later date switches it on without a separate
  // activation.
  expect(await change({ name: 'Again' })).toMatchObject({ status: 'inactive' });
  const later = { custom_cron_expression: '0 9 11 3 *', config: { date: '2026-03-11' } };
  expect(await change(later)).toMatchObject({ status: 'active' });
  await vi.advanceTimersByTimeAsync(24 * 60 * MINUTE);
  expect(await statuses(once)).toHaveLength(2);
});

test('a run takes place at the local time that was chosen, until the time in UTC is changed alone', async () => {
  openPage();
  // In winter 07:00 in Berlin is 06:00 UTC, so both expressions agree at first. Summer time starts
  // on 29 March 2026, and from then on the local time falls at 05:00 UTC.
  const local_schedule = { time_zone: 'Europe/Berlin', cron_expression: '0 7 * * *' };
  const daily = await create({ custom_cron_expression: '0 6 * * *', local_schedule });
  const lastRun = async () => (await find(daily)).last_executed_at;
  vi.setSystemTime('2026-03-30T04:59:00Z');
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(await lastRun()).toMatch('2026-03-30T05:00');
  // The same UTC expression as before, but sent without a local schedule, so UTC now decides and
  // the next run is at 06:00.
  const times = { custom_cron_expression: '0 6 * * *' };
  await ask('PUT /api/v1/trigger/{triggerId}', { triggerId: daily.id }, times);
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(await lastRun()).toMatch('2026-03-30T06:00');
});

test('a session can have at most five active automations, and an invalid schedule is refused', async () => {
  for (let count = 1; count <= 5; count += 1) await create();
  // The sixth is stored switched off instead of being refused. Only activating it fails.
  const sixth = await create();
  expect(sixth.status).toBe('inactive');
  await expect(
    ask('POST /api/v1/trigger/{triggerId}/activate', { triggerId: sixth.id }),
  ).rejects.toThrow('Maximum number of active triggers');
  await expect(create({ custom_cron_expression: '0 NaN * * *' })).rejects.toMatchObject({
    status: 422,
  });
});

// These cover an unsorted list of weekdays, months without a 31st, leap days, and steps with a
// range. The last sets both day fields, where cron accepts a day that matches either one.
test.each(['7 4 * * *', '30 22 * * 6,5', '59 23 31 * *', '0 0 29 2 *', '*/20 3-5 1 * 1'])(
  'the times of "%s" are those that another library finds',
  (expression) => {
    const from = Date.parse('2026-03-10T08:59:00Z');
    const others = CronExpressionParser.parse(expression, {
      currentDate: new Date(from),
      tz: 'UTC',
    });
    let at: number | null = from;
    // For 29 February a hundred matches span more than 400 years, so years such as 2100, which
    // have no leap day, are covered too.
    for (let count = 1; count <= 100; count += 1) {
      // Each result starts the next search, so nextRun has to return a strictly later time or the
      // loop would stand still.
      at = nextRun({ custom_cron_expression: expression }, at ?? Number.NaN);
      expect(at).toBe(others.next().getTime());
    }
  },
);

test('an invalid header pattern is refused', async () => {
  const withPattern = (header_match: string) =>
    ({ trigger_type: 'webhook', config: { header_match } }) as const;
  // The part after the colon must be a valid expression by itself. A lone * is not, although the
  // whole string would compile.
  await expect(create(withPattern('X-Event: *'))).rejects.toMatchObject({ status: 422 });
  const { id } = await create(withPattern('X-Event: .*'));
  // Updates are checked as well: this pattern has no header name before a colon.
  const change = ask('PUT /api/v1/trigger/{triggerId}', { triggerId: id }, withPattern('.*'));
  await expect(change).rejects.toMatchObject({ status: 422 });
});

/** The surrounding service turns refusals into answers. */
function webhooks(): Hono {
  const app = new Hono();
  automations.addWebhooks(app);
  app.onError((error) =>
    Response.json({}, { status: (error as Error & { status: number }).status }),
  );
  return app;
}

test('all runs of the last day count, and those that wait stay however old they are', async () => {
  const app = webhooks();
  openPage();
  const { id, webhook_url } = await create({
    trigger_type: 'webhook',
    max_executions_per_day: 120,
  });
  const call = async () => {
    const response = await app.request(`/api${webhook_url}`, { method: 'POST' });
    return response.status;
  };
  const list = () =>
    ask('GET /api/v1/trigger/{triggerId}/executions', { triggerId: id }) as Promise<{
      items: TriggerExecution[];
      total: number;
    }>;
  for (let count = 1; count <= 120; count += 1) expect(await call()).toBe(202);
  // The 121st call within a day exceeds the limit of 120.
  expect(await call()).toBe(429);
  for (const { id: executionId } of (await list()).items) {
    await ask('PUT /api/v1/execution/{executionId}', { executionId }, { status: 'completed' });
  }
  // After 25 hours the earlier runs no longer count towards the daily limit, and the ended ones
  // may be deleted.
  await vi.advanceTimersByTimeAsync(25 * 60 * MINUTE);
  // The 50 newest have ended.
  for (let count = 1; count <= 100; count += 1) expect(await call()).toBe(202);
  // The 50 ended runs are gone. The 70 older ones still pending and the 100 new ones remain.
  expect(await list()).toMatchObject({ total: 170 });

  // The clock was ahead, and is set right.
  vi.setSystemTime('2026-01-01');
  // The 100 newest runs now lie in the future and must not count, since 100 + 21 would exceed 120.
  for (let count = 1; count <= 21; count += 1) expect(await call()).toBe(202);
});

test('a webhook starts its automation, with the content of the request', async () => {
  const app = webhooks();
  const page = openPage();
  const { id, webhook_url } = await create({
    trigger_type: 'webhook',
    max_executions_per_hour: 1,
    config: { body_contains: 'paid' },
  });
  const post = async (body: string, method = 'POST') => {
    const response = await app.request(`/api${webhook_url}?from=shop`, {
      method,
      ...(method === 'POST' && { body }),
    });
    return response.status;
  };
  expect(await post('', 'GET')).toBe(405);
  // The filler alone is 1 MiB, so the text around it pushes the body over the limit.
  expect(await post(`{"order": "paid", "note": "${'x'.repeat(2 ** 20)}"}`)).toBe(413);
  // Without "paid" the call is skipped with a 200, and it doesn't use up the single run allowed
  // per hour.
  expect(await post('{"order": "sent"}')).toBe(200);
  expect(page.begun).toHaveLength(0);
  expect(await post('{"order": "paid"}')).toBe(202);
  expect(page.begun).toHaveLength(1);
  expect(await post('{"order": "paid"}')).toBe(429);
  const limit = (perDay: number | null) =>
    ask(
      'PUT /api/v1/trigger/{triggerId}',
      { triggerId: id },
      { max_executions_per_hour: null, max_executions_per_day: perDay },
    );
  await limit(1);
  // Two hours clear the hourly window but not the daily one, so the 429 comes from the new daily
  // limit.
  await vi.advanceTimersByTimeAsync(120 * MINUTE);
  expect(await post('{"order": "paid"}')).toBe(429);
  await limit(null);
  page.close(1001);
  // After code 1001 a page is expected back for only five seconds, so a minute later the run is
  // missed.
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await post('{"order": "paid"}')).toBe(503);
});

test('a page that cannot be sent what waits for it does not count as open', async () => {
  const app = webhooks();
  const page = openPage({ takes: false });
  const { webhook_url } = await create({ trigger_type: 'webhook' });
  const call = async () => (await app.request(`/api${webhook_url}`, { method: 'POST' })).status;
  expect(await call()).toBe(202);
  page.close(1006);
  const unreachable: PageSocket = {
    send(frame) {
      // The greeting has no execution_id and passes, so the failure happens while the waiting run
      // is sent.
      if ('execution_id' in frame) throw new Error('The connection is gone');
    },
    close() {},
  };
  expect(() => automations.socket.subscribe({ session_id: 'own' }, unreachable, {})).toThrow();
  // This outlasts the 60 seconds granted after code 1006. A 503 then shows that the failed page
  // was never registered.
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(await call()).toBe(503);
});
