/*
 * Builds the page once in memory and answers the requests of each browser page out of a map from
 * path to content, so no server has to run. Whatever the map lacks, or lies at another origin,
 * gets a 404.
 */
import type { Browser, Page } from 'puppeteer-core';
import { build, type Rolldown } from 'vite';

const ORIGIN = 'https://markdown.test';
const TYPES: Record<string, string> = { js: 'text/javascript', css: 'text/css' };

/** Builds markdown-in-browser.tsx, and gives what opens a fresh page with it. */
export async function buildMarkdownPage(): Promise<(browser: Browser) => Promise<Page>> {
  const files = await bundleScreen();
  return async (browser) => {
    const page = await browser.newPage();
    // Has to precede the navigation, since the origin is answered only by the handler below.
    await page.setRequestInterception(true);
    page.on('request', (request) => {
      const { origin, pathname } = new URL(request.url());
      const body = origin === ORIGIN ? files.get(pathname) : undefined;
      // For "/" the split gives "/" itself, which is no key of TYPES, so the page is sent as HTML.
      const contentType = TYPES[pathname.split('.').at(-1) ?? ''] ?? 'text/html';
      void request.respond(body === undefined ? { status: 404 } : { contentType, body });
    });
    await page.goto(ORIGIN);
    return page;
  };
}

async function bundleScreen(): Promise<Map<string, string>> {
  const { output } = (await build({
    logLevel: 'error',
    build: {
      write: false,
      rollupOptions: { input: 'kit/markdown/markdown-in-browser.tsx' },
    },
  })) as Rolldown.RolldownOutput;
  const files = new Map<string, string>();
  let head = '';
  for (const file of output) {
    files.set(`/${file.fileName}`, String(file.type === 'chunk' ? file.code : file.source));
    // Other chunks need no tag, because the entry imports them.
    if (file.type === 'chunk' && file.isEntry) {
      head += `<script type="module" src="/${file.fileName}"></script>`;
    }
    if (file.fileName.endsWith('.css')) head += `<link rel="stylesheet" href="/${file.fileName}">`;
  }
  return files.set('/', `<!doctype html><meta charset="utf-8">${head}<body>`);
}
