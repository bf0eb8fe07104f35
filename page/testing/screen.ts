import type { Page } from 'puppeteer-core';
import { inject } from 'vitest';
import { startBrowser } from '#host/platform/drawn/layer-in-browser.ts';
import { serveScreens } from './built-screens.ts';

const ORIGIN = 'https://page.test';
const SERVICES = '/services';
const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css' };

type Services = (request: string, body: string | undefined) => unknown;
export type Screen = Awaited<ReturnType<typeof startScreen>>;

/**
 * A part of the page, built as the application is, in a browser of its own. What its source (named
 * "…-in-browser") exports is the page's global `tested`.
 */
export async function startScreen(
  source: string,
  switches: string[] = [],
  screens = inject('screens'),
) {
  const load = (path: string) => loadFrom(screens, path);
  const [html, browser] = await Promise.all([load(`/${source}`), startBrowser(switches)]);
  if (!html) throw new Error(`There is no screen ${source}`);

  /**
   * `services` answers what the page asks of backend and cloud; nothing: the request fails. `prepare` runs
   * in the page before its own code.
   */
  async function open(services: Services = () => undefined, prepare = () => {}): Promise<Page> {
    const page = await browser.newPage();
    await page.evaluateOnNewDocument(prepare);
    await page.evaluateOnNewDocument((address) => {
      const quelixSettings = { cloudBaseUrl: address, localBackendEndpoint: address };
      Object.assign(window, { quelixSettings });
    }, `${ORIGIN}${SERVICES}`);
    await page.setRequestInterception(true);
    page.on('request', async (request) => {
      const { origin, pathname } = new URL(request.url());
      if (pathname.startsWith(SERVICES)) {
        const sent = request.postData();
        const answer = services(`${request.method()} ${pathname.slice(SERVICES.length)}`, sent);
        const status = answer === undefined ? 500 : 200;
        const body = JSON.stringify(answer ?? {});
        void request.respond({ status, contentType: 'application/json', body });
        return;
      }
      const isPage = origin === ORIGIN && pathname === '/';
      const body = isPage ? html : origin === ORIGIN ? await load(pathname) : undefined;
      const contentType = TYPES[pathname.split('.').at(-1) ?? ''] ?? 'text/html';
      // The page may have been closed meanwhile.
      await request
        .respond(body === undefined ? { status: 404 } : { contentType, body })
        .catch(() => {});
    });
    await page.goto(ORIGIN);
    // Chromium draws only the page in front, and waits with it for keys.
    await page.bringToFront();
    return page;
  }
  return { open, close: () => browser.close() };
}

/** The same outside of tests, to be measured. The source may have any name. */
export async function startMeasuredScreen(source: string, switches: string[] = []) {
  const screens = await serveScreens(() => [source]);
  const { open, close } = await startScreen(source, switches, screens.address);
  return {
    open,
    async close() {
      screens.close();
      await close();
    },
  };
}

/** Fails where the screen can't be built. */
async function loadFrom(screens: string, path: string): Promise<Buffer | undefined> {
  const answer = await fetch(screens + path);
  if (answer.status === 404) return;
  if (!answer.ok) throw new Error(await answer.text());
  return Buffer.from(await answer.arrayBuffer());
}

/** Nothing moves any more: whoever clicks hits what they see. */
export async function atRest(page: Page): Promise<void> {
  await page.waitForFunction(() => document.getAnimations().length === 0);
}
