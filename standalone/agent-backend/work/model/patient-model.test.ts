import { expect, test, vi } from 'vitest';
import type { Run } from '../../runs/run.ts';
import { ModelFailed } from './failures.ts';
import type { Answer, Question } from './model.ts';
import { patientModel } from './patient-model.ts';

vi.mock('node:timers/promises', () => ({ setTimeout: () => Promise.resolve() }));

const unreachable = new ModelFailed("tea can't be reached.", {
  repeat: 'a few times',
  advice: 'Is it running?',
});

const question = { tools: {} } as Question;

function startRun() {
  const run = { signal: new AbortController().signal, unlessStopped: (work) => work } as Run;
  const told: string[] = [];
  /** An agent's question, which is answered after so many failures. */
  async function ask(failures: number): Promise<void> {
    let left = failures;
    const model = {
      name: 'tea',
      service: '',
      id: 'tea',
      async ask() {
        if (left-- > 0) throw unreachable;
        return {} as Answer;
      },
    };
    await patientModel(model, run, (notice) => told.push(notice)).ask(question);
  }
  return { told, ask };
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
  expect(told).toEqual(["tea can't be reached. Trying again."]);
  // Another outage is news again.
  await ask(8);
  expect(told).toHaveLength(2);
});
