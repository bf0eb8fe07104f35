/*
 * Measures how long the file service takes to read parts of a 2 GB file, and how much memory this
 * adds to the process. The service runs right here, with stubs for the log, the account and the
 * window. Text and table are requested through its operations, the megabyte from the middle
 * through the address that it gives out for the file. A reading returns whether it got the
 * expected amount, and its time counts only then.
 */
import { mkdtemp, open, rm, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { toLocalFileUrl } from '#bridge/local-file-address.ts';
import { findFolders } from '#host/folders.ts';
import { createFiles } from '#host/services/files/index.ts';
import type { Bench } from '../../bench.mjs';

const SIZE = 2 * 1024 ** 3;
const RANGE = 1024 ** 2;

/** Previewing a huge file should only cost as much as the part that is shown. */
export async function measure({ env, figure, median }: Bench): Promise<void> {
  const home = await mkdtemp(join(env.HOME ?? '', 'preview-'));
  const path = join(home, 'large.csv');
  const file = await open(path, 'w');
  await file.writeFile('2024-05-06,"A note, and more",12.5\n'.repeat(200_000));
  await file.close();
  // The rows written so far take 35 bytes each, about 7 MB together. Growing the file adds zero
  // bytes up to 2 GB without writing them one by one.
  await truncate(path, SIZE);

  const nothing = () => {};
  const files = createFiles(
    {
      folders: findFolders({ platform: process.platform, env, home }),
      log: { info: nothing, warn: nothing, error: console.error },
      notify: nothing,
    },
    {
      appFolder: home,
      pageOrigin: 'https://page.test',
      documentScript: pathToFileURL(home),
      account: () => null,
      window: () => null,
    },
  );
  const { operations } = files;
  await operations['declare-preview-roots']?.([home]);
  const address = (await files.findLocalFile(toLocalFileUrl(path))) ?? '';
  const readings = {
    'text of a 2 GB file': async () => {
      const preview = await operations['read-text-preview']?.(path);
      return preview?.bytesRead === 1024 ** 2;
    },
    'table of a 2 GB file': async () => {
      const preview = await operations['read-csv-preview']?.(path);
      return preview?.rows.length === 500;
    },
    'a megabyte from the middle of a 2 GB file': async () => {
      // Both ends of a byte range are included, hence the - 1: bytes 1073741824 to 1074790399 are
      // exactly 1048576. An answer with the whole file would fail the length check.
      const headers = { Range: `bytes=${SIZE / 2}-${SIZE / 2 + RANGE - 1}` };
      const answer = await fetch(address, { headers });
      return (await answer.arrayBuffer()).byteLength === RANGE;
    },
  };

  try {
    // The first request loads Node's HTTP client, which isn't part of the measurement.
    await (await fetch(address, { method: 'HEAD' })).text();
    const memoryBefore = process.memoryUsage.rss();
    let memory = memoryBefore;
    for (const [name, read] of Object.entries(readings)) {
      const value = await median(5, async () => {
        const startedAt = performance.now();
        if (!(await read())) throw new Error(`Did not get the ${name}`);
        const time = performance.now() - startedAt;
        // Memory is sampled after each run and only the highest value is kept, so the last figure
        // covers all three readings together.
        memory = Math.max(memory, process.memoryUsage.rss());
        return time;
      });
      figure({ name, value, unit: 'ms', atMost: 50 });
    }
    figure({
      name: 'memory taken by these previews',
      value: (memory - memoryBefore) / 1024 ** 2,
      unit: 'MB',
      atMost: 128,
    });
  } finally {
    await files.stop?.();
    await rm(home, { recursive: true });
  }
}
