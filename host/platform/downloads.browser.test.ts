import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'puppeteer-core';
import { afterEach, expect, test, vi } from 'vitest';
import { askWhereToSave } from './downloads.ts';
import { launchForTest } from './testing.ts';

let home: string;
let browser: Browser;
afterEach(async () => {
  await browser?.close();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
});

test('a downloaded file goes where the user says, or nowhere', async () => {
  home = await mkdtemp(join(tmpdir(), 'quelix-downloads-'));
  browser = await launchForTest(join(home, 'profile'));
  const folder = join(home, 'waiting');
  const answers = [join(home, 'kept.txt'), null, join(home, 'missing', 'lost.txt')];
  const chooseSavePath = vi.fn(async () => answers.shift() ?? null);
  const ask = vi.fn(async () => 0);
  await askWhereToSave(await browser.target().createCDPSession(), {
    folder,
    layer: () => ({ chooseSavePath, ask }),
    claim: async () => new AbortController().signal,
  });

  const [page] = await browser.pages();
  for (const name of ['a.txt', 'b.txt', 'c.txt']) {
    await page?.evaluate((name) => {
      const link = document.createElement('a');
      link.href = URL.createObjectURL(new Blob([`This is ${name}`]));
      link.download = name;
      link.click();
    }, name);
    await vi.waitFor(() =>
      expect(chooseSavePath).toHaveBeenLastCalledWith(
        expect.objectContaining({ fileName: name }),
        expect.anything(),
      ),
    );
  }

  await vi.waitFor(async () => {
    expect(ask).toHaveBeenCalledOnce();
    expect(await readdir(folder)).toEqual([]);
  });
  expect(await readFile(join(home, 'kept.txt'), 'utf8')).toBe('This is a.txt');
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ message: '“c.txt” was not saved.' }));
});
