import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PreviewViewPlace } from '#bridge/preview-view.ts';
import { startBrowser } from './drawn-over-page/layer-in-browser.ts';
import { PAGE_ORIGIN } from './page-address.ts';

const PAGE = '<div id="parent"><div id="box"></div></div>';

let browser: Browser;
let page: Page;
/** The page's calls to the host, without the view's id. */
const asked: unknown[][] = [];

beforeAll(async () => {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('../../bridge/preview-view.ts', import.meta.url))],
    bundle: true,
    write: false,
    globalName: 'preview',
  });
  browser = await startBrowser();
  page = await browser.newPage();
  await page.exposeFunction('ask', (...call: unknown[]) => void asked.push(call));
  await page.setRequestInterception(true);
  page.on('request', (request) => void request.respond({ contentType: 'text/html', body: PAGE }));
  await page.goto(PAGE_ORIGIN);
  await page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
  await page.evaluate(`
    const call = (name) => async (id, ...rest) => { viewId = id; ask(name, ...rest); };
    views = preview.createPreviewViews(
      Object.fromEntries(['load', 'go', 'place', 'close'].map((name) => [name, call(name)])));
    box.style.cssText = 'position: fixed; left: -9999px; top: 10px; width: 200px; height: 100px;'
      + 'border-radius: 12px';
    view = views.open(box, 'https://example.test/');`);
});
afterAll(() => browser?.close());

const nextCall = async (...call: unknown[]) => {
  await vi.waitFor(() => expect(asked.at(-1)).toEqual(call));
  asked.length = 0;
};

const frames = (count: number) =>
  page.evaluate(`new Promise((resolve) => {
    let left = ${count};
    const next = () => (left-- > 0 ? requestAnimationFrame(next) : resolve());
    next();
  })`);

test('a view follows its element and its look, until it is out of sight', async () => {
  const place: PreviewViewPlace = { x: 30, y: 10, width: 200, height: 100, radius: 12, opacity: 1 };
  await nextCall('load', 'https://example.test/');
  await page.evaluate("box.style.left = '30px'");
  await nextCall('place', place);
  // Enough for the element to count as still.
  await frames(40);
  expect(asked).toEqual([]);
  await page.evaluate(
    "box.style.width = '300px'; document.getElementById('parent').style.opacity = 0.5",
  );
  await nextCall('place', { ...place, width: 300, opacity: 0.5 });
  await page.evaluate("box.style.visibility = 'hidden'");
  await nextCall('place', null);
  await page.evaluate("box.style.visibility = ''");
  await nextCall('place', { ...place, width: 300, opacity: 0.5 });
  await page.evaluate("box.style.left = '-9999px'");
  await nextCall('place', null);
});

test('listeners see the state that belongs to the event', async () => {
  const heard = await page.evaluate(`
    heard = [];
    stop = view.on('title-changed', () => heard.push(view.state.title));
    views.changed(viewId, 'title-changed', { title: 'First' });
    views.changed(viewId, 'navigated', { title: 'Second' });
    stop();
    views.changed(viewId, 'title-changed', { title: 'Third' });
    [...heard, view.state.title]`);
  expect(heard).toEqual(['First', 'Third']);
  await page.evaluate("view.close(); view.close(); box.style.left = '30px'");
  await nextCall('close');
  await frames(10);
  expect(asked).toEqual([]);
});
