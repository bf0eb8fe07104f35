/*
 * Runs dropped and pasted files through a host that has just the methods a case needs, and checks
 * the attachment or error that comes back. The last test covers the merging of attachment lists,
 * where the path decides what counts as the same file.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi } from '#bridge/contract.ts';
import { mergeAttachments } from '#page/run-engine/control/index.ts';
import { attachDroppedFile, attachPastedFile } from './attach-files.ts';

// The case without a path logs an error on purpose.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());

const host = (desktopApi: Partial<DesktopApi>) => ({ desktopApi: desktopApi as DesktopApi });
const file = (name: string, type = '') => new File(['x'], name, { type });

test('a dropped file is attached from where it is, unless that is unknown', async () => {
  const desktop = host({
    async getPathForFile({ name }) {
      // Thrown in an async method, this arrives as a rejected promise, which the code under test
      // turns into a missing path.
      if (name === 'lost') throw new Error('No path');
      return `/home/${name}`;
    },
    async processDroppedFiles(files) {
      const admitted = files.map(({ name, path }) => ({ fileName: name, filePath: path }));
      return { success: true, files: admitted };
    },
  });
  expect(await attachDroppedFile(file('a.txt'), desktop)).toEqual({
    success: true,
    attached: { fileName: 'a.txt', filePath: '/home/a.txt' },
  });
  expect(await attachDroppedFile(file('lost'), desktop)).toEqual({
    success: false,
    error: 'Unable to access file paths. Please use the file picker instead.',
  });
});

// A picture named "image.png" or nothing is renamed after its type, with signs such as "+"
// removed; a name of its own is kept.
test.each([
  ['image.png', 'image/png', 'pasted-image.png'],
  ['image.png', 'image/svg+xml', 'pasted-image.svgxml'],
  ['', '', 'pasted-image.png'],
  ['chart.png', 'image/png', 'chart.png'],
])('the pasted file %j of type %j is saved as %j', async (name, type, saved) => {
  const desktop = host({
    savePastedFile: async (name) => ({
      success: true,
      // Two of the same name must not overwrite each other.
      fileName: `1-${name}`,
      filePath: `/1-${name}`,
    }),
  });
  expect(await attachPastedFile(file(name, type), desktop)).toEqual({
    success: true,
    attached: { fileName: saved, filePath: `/1-${saved}`, source: 'local' },
  });
});

// The entry named 'again' has the path of `a`, so the one already in the list wins.
test('a file is attached once', () => {
  const [a, b] = ['a', 'b'].map((name) => ({ fileName: name, filePath: `/${name}` }));
  if (!a || !b) throw new Error('There are two');
  expect(mergeAttachments([a], [{ ...a, fileName: 'again' }, b])).toEqual([a, b]);
});
