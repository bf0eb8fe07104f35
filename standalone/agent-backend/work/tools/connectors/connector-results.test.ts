/*
 * Keeps four files through keepIn, one after another, in one temporary work folder, and checks
 * which land there and which go to the results folder. The order counts, since whether a name is
 * let in depends on what the folder already holds. Each question would be answered with a
 * rejection, so a file in the work folder got there without a yes.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { RunChanges } from '../../../changes/run-changes.ts';
import type { Run } from '../../../runs/run.ts';
import { Permissions } from '../../approvals/permissions.ts';
import { MadeFiles } from '../agents-own-files.ts';
import { keepIn } from './connector-results.ts';

test('a connector’s files land in the folder unasked, except those that make it a Git directory', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-received-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [work, results] = [join(folder, 'work'), join(folder, 'results')];
  await mkdir(work);
  const ask = async () => ({ decision: { decision: 'rejected' } });
  const run = { ask, signal: new AbortController().signal } as unknown as Run;
  const prepared: unknown[] = [];
  const keep = keepIn({
    run,
    asker: { agent: 'a' } as never,
    permissions: new Permissions(run, { profile: 'auto_reviewer' }),
    changes: { during: (act: () => unknown) => act() } as unknown as RunChanges,
    folder: work,
    results,
    madeFiles: new MadeFiles(),
    programs: [],
    prepared: { noteWrittenBy: ({ details }) => prepared.push(details) },
  });
  const receive = (name: string) => keep(name, Buffer.from('x'));
  expect(await receive('chart.png')).toBe(join(work, 'chart.png'));
  expect(prepared).toEqual([]);
  expect(await receive('config')).toBe(join(work, 'config'));
  // Commands may run that.
  expect(prepared).toEqual(['x']);
  // The folder holds config by now, and head counts as HEAD although its case differs.
  expect(await receive('head')).toBe(join(results, 'head'));
  // The same pair in the other order: HEAD is there first, so config is refused.
  await rm(join(work, 'config'));
  await writeFile(join(work, 'HEAD'), '');
  expect(await receive('config')).toBe(join(results, 'config'));
});
