/*
 * Measures how much time is added to a command when the large folder it runs in is watched for
 * changes. It fills a temporary folder, begins a watched run on it and repeats a command that only
 * rewrites one small file. Nearly all of the measured time is therefore spent on finding the
 * change. The run's manifest is checked at the end, and the folder is removed even after a
 * failure.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { createFolderReader } from '../../standalone/agent-backend/changes/folder-workers.ts';
import { WatchedFolders } from '../../standalone/agent-backend/changes/watched-folders.ts';
import type { Bench } from '../bench.mjs';

const FOLDERS = 4500;
const FILES_IN_EACH = 11;
/** As short as a model ever takes. */
const THINKING_MS = 500;
/** As seen from the bundle of this benchmark. */
const WORKER = new URL('../host/agents-folder-worker.js', import.meta.url);

/** How long a command takes in a large folder, besides its own work. */
export async function measure({ figure, median }: Bench): Promise<void> {
  const place = await mkdtemp(join(tmpdir(), 'quelix-bench-'));
  const folder = join(place, 'Space');
  for (let index = 0; index < FOLDERS; index++) {
    // Spreads the folders over 20 areas with 225 parts each, which makes 49,500 files in all.
    const inner = join(folder, `area ${index % 20}`, `part ${index}`);
    mkdirSync(inner, { recursive: true });
    for (let file = 0; file < FILES_IN_EACH; file++) {
      writeFileSync(join(inner, `${file}.txt`), `${index}\n`);
    }
  }
  const watched = new WatchedFolders(join(place, 'copies'), createFolderReader(WORKER));
  const run = watched.begin('run', folder, join(place, 'run'));
  // The current time is written so that the content differs with each command.
  const change = async () => writeFileSync(join(folder, 'changed.txt'), `${performance.now()}`);
  const command = () => run.during(change, undefined, { isCommand: true });
  try {
    // The first command isn't measured, so that work done only once stays out of the median.
    await command();
    const value = await median(9, async () => {
      await sleep(THINKING_MS);
      const startedAt = performance.now();
      await command();
      return performance.now() - startedAt;
    });
    const name = `Command in a folder of ${FOLDERS * FILES_IN_EACH} files`;
    figure({ name, value, unit: 'ms', atMost: 400 });
    const { artifacts } = await run.manifest();
    // Ten commands changed the same file, so the run has to list it exactly once.
    if (artifacts.length !== 1) throw new Error('The review is wrong');
  } finally {
    run.end();
    await rm(place, { recursive: true });
  }
}
