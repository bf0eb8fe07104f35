/*
 * Checks how long a question is repeated and what the user hears meanwhile, without real waiting:
 * the mocked sleep moves a shared clock on and returns. `startRun` makes a run whose questions
 * share what is known about the service, and each question is repeated until its failure function
 * returns null or the model gives up. The clock isn't reset between tests, so times are measured
 * from a start taken within the test.
 */
import { expect, test, vi } from 'vitest';
import type { Run } from '../../runs/run.ts';
import type { Answer, Question } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { retryingModel } from './wait-and-retry.ts';

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted as well.
 */
const clock = vi.hoisted(() => ({ now: 0 }));
vi.mock('node:timers/promises', () => ({
  async setTimeout(ms: number) {
    clock.now += ms;
  },
}));

const unreachable = new ModelFailed("tea can't be reached.", {
  repeat: 'a few times',
  isUnreachable: true,
  advice: 'Is it running?',
});

const overloaded = new ModelFailed('tea failed: Overloaded', {
  repeat: 'a few times',
  isOverloaded: true,
  waitMs: 500,
});

const question = { tools: {} } as Question;

function startRun({ hasWorked = false } = {}) {
  const run = { signal: new AbortController().signal, unlessStopped: (work) => work } as Run;
  const told: string[] = [];
  const toldAt: number[] = [];
  /** An agent's question, which is answered when `failure` returns null. */
  async function askUntil(failure: () => ModelFailed | null): Promise<void> {
    const model = {
      name: 'tea',
      service: '',
      id: 'tea',
      async ask() {
        const error = failure();
        if (error) throw error;
        return {} as Answer;
      },
    };
    const tell = (notice: string) => {
      told.push(notice);
      toldAt.push(clock.now);
    };
    await retryingModel(model, run, tell, hasWorked).ask(question);
  }
  /** One that is answered after so many failures. */
  function ask(failures: number): Promise<void> {
    let left = failures;
    return askUntil(() => (left-- > 0 ? unreachable : null));
  }
  return { told, toldAt, ask, askUntil };
}

test('a model that is set up wrongly is left to the failure to explain', async () => {
  const { told, ask } = startRun();
  await expect(ask(3)).rejects.toThrow("tea can't be reached.");
  expect(told).toEqual([]);
});

test('a model that is away for long is explained once, whatever the attempts and agents', async () => {
  const { told, ask } = startRun();
  await ask(2);
  expect(told).toEqual([]);
  await Promise.all([ask(8), ask(8)]);
  expect(told).toEqual(["tea can't be reached. The agent waits and then goes on by itself."]);
  // Another outage is news again.
  await ask(8);
  expect(told).toHaveLength(2);
});

test('a service that is overloaded for two minutes costs only time, from the first question on', async () => {
  const { told, askUntil } = startRun();
  // Waits of 1, 1, 1, 30, 60 and 60 seconds span the two minutes. The first question meets six
  // failures, fewer than the eight it may have; for the second they no longer count, since the
  // model has answered.
  for (const _ of ['at first', 'later']) {
    const end = clock.now + 120_000;
    await askUntil(() => (clock.now < end ? overloaded : null));
  }
  expect(told).toEqual([
    'tea failed: Overloaded. Trying again.',
    'tea failed: Overloaded. The agent waits and then goes on by itself.',
  ]);
});

test('a model that has worked on the task may be away for ten minutes, also after a restart', async () => {
  const { askUntil } = startRun({ hasWorked: true });
  // Waits of 1, 4, 15 and 30 seconds, then 60 each time, make 14 failures. None counts, as the
  // model has worked before.
  const end = clock.now + 600_000;
  await askUntil(() => (clock.now < end ? unreachable : null));
});

test('an overloaded service may also drop connections and fail in other ways', async () => {
  const broken = new ModelFailed('tea failed: Error', {
    refused: 'question',
    repeat: 'a few times',
  });
  // The overloaded and unreachable ones share a count and reach five of eight. The two refused
  // ones are counted apart, so neither count runs out.
  const failures = [overloaded, overloaded, overloaded, unreachable, broken, unreachable, broken];
  await startRun().askUntil(() => failures.shift() ?? null);
  expect(failures).toEqual([]);
});

test('a server that is off is explained within ten seconds, also if it has worked before', async () => {
  const { toldAt, ask } = startRun();
  const first = clock.now;
  await expect(ask(9)).rejects.toThrow("can't be reached");
  expect(clock.now - first).toBeLessThan(10_000);
  await ask(0);
  const later = clock.now;
  // The waits of 1 and 4 seconds pass silently; the third, of 15, is announced as it begins, five
  // seconds in.
  await ask(8);
  expect(toldAt[0]).toBeLessThan(later + 10_000);
});
