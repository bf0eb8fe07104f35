/*
 * Checks that a declaration that the host refused is sent again the next time somebody waits for
 * it.
 */
import { expect, test, vi } from 'vitest';

test('files can be shown once the disk with their folder is back', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  let isThere = false;
  let accepted: string[] = [];
  vi.stubGlobal('desktopIpc', {
    async invoke(_: string, folders: string[]) {
      if (!isThere) throw new Error('There is no such folder');
      accepted = folders;
    },
  });
  // Imported after the stub is in place, because the host's members are read once, on loading.
  const { holdPreviewRoot, previewRootsDeclared } = await import('./preview-roots.ts');
  holdPreviewRoot('/media/tea');
  await previewRootsDeclared();
  isThere = true;
  await previewRootsDeclared();
  expect(accepted).toEqual(['/media/tea']);
});
