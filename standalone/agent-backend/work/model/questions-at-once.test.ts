import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ModelFailed } from './model-failed.ts';
import { inTurn } from './questions-at-once.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ANSWER_MS = 1000;

/** A service that answers in a second, and refuses more than `most` questions at once. */
function startService(most: number, { isOwn = false } = {}) {
  const counts = { open: 0, mostOpen: 0, refused: 0 };
  const model = { service: `http${isOwn ? '' : 's'}://tea.example/${Math.random()}` };
  async function answer() {
    counts.open += 1;
    counts.mostOpen = Math.max(counts.mostOpen, counts.open);
    try {
      if (counts.open > most) {
        counts.refused += 1;
        throw new ModelFailed('Too many', { repeat: 'until answered' });
      }
      await new Promise((resolve) => setTimeout(resolve, ANSWER_MS));
    } finally {
      counts.open -= 1;
    }
  }
  /** Repeats a refused question, as agents do. */
  async function ask(how = {}): Promise<void> {
    await inTurn(model, answer, how).catch(async () => {
      await new Promise((resolve) => setTimeout(resolve, ANSWER_MS));
      await ask(how);
    });
  }
  return { counts, ask };
}

async function untilDone(asking: Promise<void>[]): Promise<void> {
  let isDone = false;
  void Promise.all(asking).then(() => {
    isDone = true;
  });
  while (!isDone) await vi.advanceTimersByTimeAsync(100);
}

test.each([
  ['takes 50 questions at once', 50, {}, { mostOpen: 30, refused: 0 }],
  ["is the user's own computer", 50, { isOwn: true }, { mostOpen: 4, refused: 0 }],
])('thirty agents ask a service that %s', async (_what, most, how, expected) => {
  const { counts, ask } = startService(most, how);
  await untilDone(Array.from({ length: 30 }, () => ask()));
  expect(counts).toMatchObject(expected);
});

test('a service that refuses the fifth question is asked four at once, and later carefully more', async () => {
  const { counts, ask } = startService(4);
  await untilDone(Array.from({ length: 30 }, () => ask()));
  expect(counts.refused).toBe(26);
  await vi.advanceTimersByTimeAsync(90_000);
  await untilDone(Array.from({ length: 30 }, () => ask()));
  expect(counts.refused).toBe(27);
});

test('who waits for long learns it, and what is urgent comes first', async () => {
  const { ask } = startService(50, { isOwn: true });
  const ended: string[] = [];
  const onLongWait = vi.fn();
  const first = Array.from({ length: 48 }, () => ask({ onLongWait }));
  const later = ask().then(() => void ended.push('later'));
  const urgent = ask({ isUrgent: true }).then(() => void ended.push('urgent'));
  await untilDone([...first, later, urgent]);
  expect(ended).toEqual(['urgent', 'later']);
  expect(onLongWait).toHaveBeenCalled();
});

test('after a refusal, long answers hold up the next question only until more may be tried', async () => {
  const model = { service: 'https://slow.example' };
  const refuse = async () => {
    throw new ModelFailed('Too many', { repeat: 'until answered' });
  };
  await inTurn(model, refuse).catch(() => {});
  for (let count = 0; count < 4; count++) void inTurn(model, () => new Promise(() => {}));
  const ask = vi.fn(async () => {});
  void inTurn(model, ask);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(ask).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(ask).toHaveBeenCalled();
});
