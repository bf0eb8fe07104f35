/*
 * Checks that folders read through workers give the same contents as `readFolders` on this thread.
 * The worker is bundled in memory and started from a data URL, as are two tiny scripts that break
 * on purpose. The test fills a temporary folder, takes the direct answer as the expected one and
 * compares each reader's answer with it, after reducing both to sorted summaries.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type FolderContent, isLink, readFolders } from '../read-folders.ts';
import { createFolderReader } from './folder-workers.ts';

const inWorker = (code: string) => new URL(`data:text/javascript,${encodeURIComponent(code)}`);

async function bundleWorker(): Promise<URL> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('folder-worker.ts', import.meta.url))],
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
  });
  return inWorker(outputFiles[0]?.text ?? '');
}

/**
 * A string stands for a folder that couldn't be read and is compared as it is. Entries are sorted,
 * so their order in a listing doesn't matter.
 */
const summaryOf = (content: FolderContent) =>
  typeof content === 'string'
    ? content
    : content
        .map(({ name, stats }) => {
          if (!stats) return [name];
          const { size, mtimeMs, ctimeMs, birthtimeMs, blocks } = stats;
          return [name, isLink(stats), size, mtimeMs, ctimeMs, birthtimeMs, blocks];
        })
        .sort();

test('workers find the same in folders as this thread, which reads them if the workers fail', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-folders-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, 'Räume'));
  await mkdir(join(folder, 'empty'));
  await writeFile(join(folder, 'Räume', 'two\nlines.txt'), 'text');
  await writeFile(join(folder, 'tea.txt'), '');
  if (process.platform === 'linux') {
    await symlink('nowhere', join(folder, 'link'));
    await writeFile(Buffer.from(`${folder}/th\xE9`, 'latin1'), 'damaged');
  }
  const places = ['', 'empty/', 'Räume/', 'missing/', 'tea.txt/'].map(
    (path) => `${folder}/${path}`,
  );
  const expected = (await readFolders(places)).map(summaryOf);
  expect(expected[0]).toHaveLength(process.platform === 'linux' ? 5 : 3);

  const read = createFolderReader(await bundleWorker());
  // The second request is sent before the first is answered, so mixed-up answers would show in the
  // reversed order.
  const answers = await Promise.all([read(places), read(places.toReversed())]);
  expect(answers[0].map(summaryOf)).toEqual(expected);
  expect(answers[1].map(summaryOf)).toEqual(expected.toReversed());

  const report = vi.spyOn(console, 'error').mockReturnValue();
  for (const code of ['throw new Error("damaged")', 'process.exit()']) {
    const readAnyway = createFolderReader(inWorker(code));
    expect((await readAnyway(places)).map(summaryOf)).toEqual(expected);
  }
  // Only the script that throws causes an error event. `process.exit()` just ends its worker,
  // which leads to the same fallback without a report.
  expect(report).toHaveBeenCalledOnce();
});
