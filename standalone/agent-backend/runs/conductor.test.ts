import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Records } from '#disk/records.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { Conductor } from './conductor.ts';
import { RunStore } from './run-store.ts';

async function openRuns(): Promise<RunStore> {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-conductor-'));
  const records = new Records(join(folder, 'records'));
  onTestFinished(async () => {
    records.close();
    await rm(folder, { recursive: true });
  });
  return new RunStore(records, join(folder, 'runs'));
}

test('the steps of a session that no page has had open for long are removed from memory', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const conductor = new Conductor(await openRuns(), async () => {});
  const open = (id: string) => conductor.open(plainRequest({ project_id: id, run_id: id }), null);
  const leave = open('left').read(() => {});
  open('read').read(() => {});
  await vi.waitUntil(() => !conductor.isBusy('left') && !conductor.isBusy('read'));

  leave();
  vi.setSystemTime(Date.now() + 3_600_000);
  open('new');
  expect(conductor.runOf('left')).toBeNull();
  expect(conductor.runOf('read')).not.toBeNull();
});

test('agents are told the latest runs of their session', async () => {
  const runs = await openRuns();
  for (let run = 1; run <= 10; run += 1) {
    runs.begin(plainRequest({ project_id: 'p', run_id: `${run}`, question: `${run}` }));
    runs.update(`${run}`, { answer: 'Done' });
  }
  const told = runs.conversationBefore('10').map(({ question }) => question);
  expect(told).toEqual(['2', '3', '4', '5', '6', '7', '8', '9']);
});
