/*
 * Measures what the page keeps in memory, and how many more requests it makes while idle, after a
 * simulated hour of automations. The page is bundled for a window and joined to a simulated chain
 * of services, all on a fake clock that only moves when the chain waits. Webhook triggers are
 * created first, then ten minutes of runs fill the sessions, and only then are the baselines
 * taken. An hour of runs follows, and the differences become the two figures.
 */
import { measureMemory } from 'node:vm';
import { install } from '@sinonjs/fake-timers';
import type { CloudTrigger } from '#api/automations.ts';
import { openChain, SPACES } from '#page/automations/testing/chain.ts';
import { buildForWindows } from '#page/testing/windows.ts';
import type { Bench } from '../bench.mjs';

const AUTOMATIONS = 500;
const SESSIONS = 100;
/** Each runs once a minute, in its own session. */
const CALLED = 20;
const MINUTE = 60_000;
const MEBIBYTE = 1024 * 1024;

/** What the page still needs after an hour of automations. */
export async function measure({ figure }: Bench): Promise<void> {
  const code = await buildForWindows('page/automations/testing/page-in-window.ts');
  // The clock is replaced before the chain opens, so that timers set from here on follow the
  // simulated time.
  const time = passTime();
  const chain = await openChain({ code, workMs: 5000, advance: time.advance });
  const triggers: CloudTrigger[] = [];
  for (let count = 0; count < AUTOMATIONS; count += 1) {
    // The 500 triggers share 100 sessions, five to each. Triggers 0 to 19, the ones that are
    // called, fall into sessions 0 to 19, so none of them share one.
    triggers.push(
      await chain.ask('POST', '/trigger/', {
        ...{ name: `Order ${count}`, description: '', trigger_type: 'webhook' },
        ...{ task_prompt: 'Pack it', space_id: SPACES[0] },
        project_id: `session-${count % SESSIONS}`,
      }),
    );
  }
  chain.openWindow();
  await chain.wait(MINUTE);

  async function work(minutes: number): Promise<void> {
    for (let minute = 0; minute < minutes; minute += 1) {
      for (const { webhook_url } of triggers.slice(0, CALLED)) {
        await chain.ask('POST', (webhook_url ?? '').replace('/v1', ''), { order: minute });
        // 60,000 / 20 makes 3000 ms between calls, so one round of calls fills exactly one
        // simulated minute.
        await chain.wait(MINUTE / CALLED, 1000);
      }
    }
    // The last call is only three seconds old here. This extra minute lets its run end before
    // anything is counted.
    await chain.wait(MINUTE);
  }
  /** Counts the page's requests to the services while no automation runs. */
  async function countIdleRequests(): Promise<number> {
    const before = chain.requestCount();
    await chain.wait(10 * MINUTE, 1000);
    return chain.requestCount() - before;
  }

  // The sessions have to contain some runs first.
  await work(10);
  const idleBefore = await countIdleRequests();
  const memoryBefore = await pageMemory();
  await work(60);
  const grown = (await pageMemory()) - memoryBefore;
  const idle = (await countIdleRequests()) - idleBefore;
  // Both counts are read while the chain is open, but only checked once the real clock and console
  // are back.
  const runs = chain.backend.begun.length;
  const reports = chain.reports.length;
  chain.close();
  time.end();

  // Ten and sixty minutes with 20 calls each make 1400 runs. With fewer, the figures would
  // describe less work than their names say.
  if (runs !== 70 * CALLED || reports !== runs) {
    throw new Error(`${runs} runs were begun and ${reports} ends reported`);
  }
  figure({
    name: 'memory that an hour of automations takes',
    value: grown / MEBIBYTE,
    unit: 'MiB',
    atMost: 6,
  });
  figure({
    name: 'more requests in ten idle minutes after it',
    value: idle,
    unit: '',
    atMost: 0,
  });
}

/** Lets time pass quickly, without printing anything. */
function passTime() {
  const clock = install({
    now: Date.parse('2026-03-10T09:00:00Z'),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
  // A shallow copy keeps the real console methods, which end() puts back.
  const spoken = { ...console };
  for (const name of ['log', 'info', 'warn', 'error', 'debug'] as const) console[name] = () => {};
  return {
    advance: (ms: number) => clock.tickAsync(ms),
    end(): void {
      clock.uninstall();
      Object.assign(console, spoken);
    },
  };
}

/** Only counts the window's own memory, because cloud, backend and disk run in the same process. */
async function pageMemory(): Promise<number> {
  const { other } = (await measureMemory({ mode: 'detailed', execution: 'eager' })) as unknown as {
    other: { jsMemoryEstimate: number }[];
  };
  // The largest of the other contexts is taken as the window.
  return Math.max(...other.map(({ jsMemoryEstimate }) => jsMemoryEstimate));
}
