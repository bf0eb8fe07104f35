import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Records } from '#disk/records.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { Conductor } from './conductor.ts';
import { RunStore } from './run-store.ts';

test('the steps of a session that no page has had open for long are removed from memory', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-conductor-'));
  const records = new Records(join(folder, 'records'));
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(async () => {
    vi.useRealTimers();
    records.close();
    await rm(folder, { recursive: true });
  });
  const conductor = new Conductor(new RunStore(records, join(folder, 'runs')), async () => {});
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
