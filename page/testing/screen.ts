import type { Page } from 'puppeteer-core';
import { build, type Rolldown } from 'vite';
import { startBrowser } from '#host/platform/drawn/layer-in-browser.ts';

const ORIGIN = 'https://page.test';
const SERVICES = '/services';
const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css' };

type Services = (request: string, body: string | undefined) => unknown;
export type Screen = Awaited<ReturnType<typeof startScreen>>;

/**
 * A part of the page, built as the application is, in a browser of its own. What the entry exports is
 * the page's global `tested`.
 */
export async function startScreen(entry: string, switches: string[] = []) {
  const [files, browser] = await Promise.all([bundle(entry), startBrowser(switches)]);

  /** `services` answers what the page asks of backend and cloud; nothing: the request fails. */
  async function open(services: Services = () => undefined): Promise<Page> {
    const page = await browser.newPage();
    await page.evaluateOnNewDocument((address) => {
      const quelixSettings = { cloudBaseUrl: address, localBackendEndpoint: address };
      Object.assign(window, { quelixSettings });
    }, `${ORIGIN}${SERVICES}`);
    await page.setRequestInterception(true);
    page.on('request', (request) => {
      const { origin, pathname } = new URL(request.url());
      if (pathname.startsWith(SERVICES)) {
        const sent = request.postData();
        const answer = services(`${request.method()} ${pathname.slice(SERVICES.length)}`, sent);
        const status = answer === undefined ? 500 : 200;
        const body = JSON.stringify(answer ?? {});
        void request.respond({ status, contentType: 'application/json', body });
        return;
      }
      const body = origin === ORIGIN ? files.get(pathname) : undefined;
      const contentType = TYPES[pathname.split('.').at(-1) ?? ''] ?? 'text/html';
      void request.respond(body === undefined ? { status: 404 } : { contentType, body });
    });
    await page.goto(ORIGIN);
    // Chromium draws only the page in front, and waits with it for keys.
    await page.bringToFront();
    return page;
  }
  return { open, close: () => browser.close() };
}

async function bundle(entry: string) {
  const result = (await build({
    logLevel: 'error',
    build: {
      write: false,
      rolldownOptions: { input: entry, preserveEntrySignatures: 'strict' },
    },
  })) as Rolldown.RolldownOutput;
  const files = new Map<string, string>();
  let head = '';
  for (const file of result.output) {
    files.set(`/${file.fileName}`, String(file.type === 'chunk' ? file.code : file.source));
    if (file.type === 'chunk' && file.isEntry) {
      head += `<script type="module">import * as tested from '/${file.fileName}'; Object.assign(window, { tested })</script>`;
    }
    if (file.fileName.endsWith('.css')) head += `<link rel="stylesheet" href="/${file.fileName}">`;
  }
  return files.set('/', `<!doctype html><meta charset="utf-8">${head}<body>`);
}

/** Nothing moves any more: whoever clicks hits what they see. */
export async function atRest(page: Page): Promise<void> {
  await page.waitForFunction(() => document.getAnimations().length === 0);
}
