/*
 * Runs the project cache inside a browser page and checks its limit of 200 entries and the
 * clearing by user. The work is done in one `evaluate` call, which returns the names it read, with
 * null for an entry that is gone.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';

declare const tested: typeof import('./project-cache.ts');

let screen: Screen;
let page: Page;

beforeAll(async () => {
  screen = await startScreen('run-engine/projects/project-cache.ts');
  page = await screen.open();
});
afterAll(() => screen.close());

test('sessions are kept by user, and the oldest make room', async () => {
  const kept = await page.evaluate(async () => {
    const entry = {
      serverUpdatedAt: 1,
      localCanonicalUpdatedAt: null,
      taskIds: [],
      tasks: {},
      projectName: 'Notes',
    };
    const read = async (userId: number, projectId: string) =>
      (await tested.readProjectCache(tested.projectCacheKey(userId, projectId)))?.projectName ??
      null;
    const write = (userId: number, projectId: string) =>
      tested.writeProjectCache(tested.projectCacheKey(userId, projectId), entry);

    await write(7, 'oldest');
    // What is kept in the same millisecond is equally old.
    const written = Date.now();
    while (Date.now() === written) await read(7, 'oldest');
    // With 'oldest' these make 1 + 199 = 200 entries, exactly the limit, so nothing is removed
    // yet. The write for user 70 makes 201, and the excess of 1 takes 'oldest'.
    for (let count = 0; count < 199; count += 1) await write(7, `p${count}`);
    const beforeTheLast = await read(7, 'oldest');
    await write(70, 'last');
    const afterTheLast = [await read(7, 'oldest'), await read(7, 'p198')];
    // User 70 shows that the separator counts: the prefix `7|` doesn't match `70|last`.
    await tested.clearProjectCache(7);
    return [beforeTheLast, ...afterTheLast, await read(7, 'p198'), await read(70, 'last')];
  });
  expect(kept).toEqual(['Notes', null, 'Notes', null, 'Notes']);
});
