import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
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

test('a task begins only when the one before has ended, also if its session was closed', async () => {
  const happened: string[] = [];
  const conductor = new Conductor(await openRuns(), async ({ id, signal }) => {
    happened.push(`${id} begins`);
    if (id === 'second') return;
    await new Promise((resolve) => signal.addEventListener('abort', resolve));
    await sleep(20);
    happened.push(`${id} ends`);
  });
  const open = (id: string) => conductor.open(plainRequest({ project_id: 'p', run_id: id }), null);
  open('first');
  expect(() => open('at the same moment')).toThrow();
  await vi.waitUntil(() => happened.length > 0);
  expect(() => open('while it is at work')).toThrow();
  conductor.end('p');
  open('second');
  await vi.waitUntil(() => !conductor.isBusy('p'));
  expect(happened).toEqual(['first begins', 'first ends', 'second begins']);
});
