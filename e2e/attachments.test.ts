/*
 * Follows pasted text files on disk through a draft's life: they turn up in the uploads folder
 * once attached, outlast a quit, and vanish when detached or when their session is deleted. The
 * folder is polled because files come and go a moment after the click.
 */
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './desktop-application.ts';
import { Home } from './home.ts';
import { Session } from './session.ts';

test('a pasted file lasts as long as the draft or the session that it belongs to', async ({
  quelix,
}) => {
  const folder = join(quelix.home, '.quelix/backend/uploads');
  const pasted = async () => {
    const names = await readdir(folder, { recursive: true }).catch(() => []);
    // Names may be paths with other characters before the file's own, so only the last word
    // counts: "a/1-black.txt" gives "black.txt". Folders match nothing and drop out.
    return names.flatMap((name) => /\w+\.txt$/.exec(name) ?? []).sort();
  };
  await quelix.start();
  await quelix.enter();
  for (const name of ['black.txt', 'green.txt', 'white.txt']) {
    await new Session(quelix.page).attach(name);
  }
  await expect.poll(pasted).toEqual(['black.txt', 'green.txt', 'white.txt']);

  await quelix.quit();
  const all = await readdir(folder, { recursive: true });
  // If the file isn't found, the made-up name lets rm fail, and the test with it.
  await rm(join(folder, all.find((name) => name.endsWith('black.txt')) ?? 'none'));
  await quelix.start();
  const session = new Session(quelix.page);
  await session.expectToSee('Missing files: black.txt');
  await session.detach('black.txt');
  await session.detach('white.txt');
  await expect.poll(pasted).toEqual(['green.txt']);

  await session.runCommand('hostname');
  await session.attach('late.txt');
  await expect.poll(pasted).toEqual(['green.txt', 'late.txt']);
  const home = new Home(quelix.page);
  await home.open();
  await home.openSpace('Untitled Space');
  await home.showTab('Sessions');
  await home.delete('Run `hostname`');
  await expect.poll(pasted).toEqual([]);
});
