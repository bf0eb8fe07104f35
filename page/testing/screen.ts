import type { Page } from 'puppeteer-core';
import { inject } from 'vitest';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { serveScreens } from './built-screens.ts';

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
  // A browser would not wait as long as building them may take.
  const built = await fetch(`${screens}/${source}/`);
  if (!built.ok) throw new Error(`There is no screen ${source}: ${await built.text()}`);
  // Not the usual name of this computer, by which the page knows its own backend.
  const origin = screens.replace('127.0.0.1', 'page.localhost');
  // The world outside isn't there.
  const alone = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE *.localhost';
  const browser = await startBrowser([alone, ...switches]);
  let page: Page | undefined;
  let visits = 0;
  let leave = async () => {};

  /**
   * Begins anew, in the same tab unless it has been closed. `services` answers what the page asks of
   * backend and cloud; nothing: the request fails. `prepare` runs in the page before its own code.
   */
  async function open(services: Services = () => undefined, prepare = () => {}): Promise<Page> {
    await leave();
    page = page?.isClosed() === false ? page : await browser.newPage();
    const opened = page;
    // What the last visit still asks for is not for these services.
    const base = `/services/${++visits}`;
    const scripts = [
      await opened.evaluateOnNewDocument(prepare),
      await opened.evaluateOnNewDocument((services) => {
        const quelixSettings = { cloudBaseUrl: services, localBackendEndpoint: services };
        Object.assign(window, { quelixSettings });
      }, origin + base),
    ];
    const devTools = await opened.createCDPSession();
    devTools.on('Fetch.requestPaused', ({ requestId, request }) => {
      const path = new URL(request.url).pathname.slice(base.length);
      const answer = services(`${request.method} ${path}`, request.postData);
      devTools
        .send('Fetch.fulfillRequest', {
          requestId,
          responseCode: answer === undefined ? 500 : 200,
          responseHeaders: [{ name: 'Content-Type', value: 'application/json' }],
          body: Buffer.from(JSON.stringify(answer ?? {})).toString('base64'),
        })
        // The page may have been closed meanwhile.
        .catch(() => {});
    });
    await devTools.send('Fetch.enable', { patterns: [{ urlPattern: `${origin}${base}/*` }] });
    leave = async () => {
      if (opened.isClosed()) return;
      for (const { identifier } of scripts) {
        await opened.removeScriptToEvaluateOnNewDocument(identifier);
      }
      await devTools.detach();
    };
    await opened.goto(`${origin}/${source}/`);
    // Chromium draws only the page in front, and waits with it for keys.
    await opened.bringToFront();
    return opened;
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

/** Nothing moves any more: whoever clicks hits what they see. */
export async function atRest(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    // A panel waits there until its place is known, and only then begins to move.
    const waiting = document.querySelector('[data-radix-popper-content-wrapper][style*="-200%"]');
    return !waiting && document.getAnimations().length === 0;
  });
}
