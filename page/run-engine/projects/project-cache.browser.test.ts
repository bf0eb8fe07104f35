import { build } from 'esbuild';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
// biome-ignore lint/style/noRestrictedImports: the test starts the browser, the page doesn't.
import { startBrowser } from '#host/platform/drawn/layer-in-browser.ts';

declare const cache: typeof import('./project-cache.ts');

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const bundle = build({
    entryPoints: [`${import.meta.dirname}/project-cache.ts`],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'cache',
  });
  browser = await startBrowser();
  page = await browser.newPage();
  await page.setRequestInterception(true);
  page.on('request', (request) => void request.respond({ contentType: 'text/html', body: '' }));
  // Only a page with an address has a database.
  await page.goto('https://cache.test');
  await page.evaluate((await bundle).outputFiles[0]?.text ?? '');
});
afterAll(() => browser.close());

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
      (await cache.readProjectCache(cache.projectCacheKey(userId, projectId)))?.projectName ?? null;
    const write = (userId: number, projectId: string) =>
      cache.writeProjectCache(cache.projectCacheKey(userId, projectId), entry);

    await write(7, 'oldest');
    await new Promise((resolve) => setTimeout(resolve, 5));
    for (let count = 0; count < 199; count += 1) await write(7, `p${count}`);
    const beforeTheLast = await read(7, 'oldest');
    await write(70, 'last');
    const afterTheLast = [await read(7, 'oldest'), await read(7, 'p198')];
    await cache.clearProjectCache(7);
    return [beforeTheLast, ...afterTheLast, await read(7, 'p198'), await read(70, 'last')];
  });
  expect(kept).toEqual(['Notes', null, 'Notes', null, 'Notes']);
});
