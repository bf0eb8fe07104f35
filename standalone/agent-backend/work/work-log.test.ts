import { mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { WorkLog } from './work-log.ts';

test('a fact that grows with each of thousands of files leaves the log short, and all that was said in it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-log-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'log');
  const log = new WorkLog(file);
  const lead = log.of('lead');
  const call = { id: '1', name: 'write_file', input: {} };
  lead.add({ told: 'Write them', task: 't1' }, { result: 'Written', call });
  lead.add({ summary: 'One is written.' }, { result: 'Written', call });
  const files: string[] = [];
  for (let index = 0; index < 3000; index++) {
    files.push(`${'photos/'.repeat(5)}${index}.jpg`);
    log.remember('files', files);
  }
  expect((await stat(file)).size).toBeLessThan(10_000_000);
  log.close();

  const next = new WorkLog(file);
  expect(next.recall('files')).toEqual(files);
  expect(next.of('lead')).toMatchObject({ entries: lead.entries, resultCount: 2 });

  // What its deleted session was still doing, or a call that ends after it, doesn't bring it back.
  await rm(file);
  for (let index = 0; index < 100; index++) next.remember('files', files);
  next.close();
  next.remember('files', files);
  expect(await readdir(folder)).toEqual([]);
});
