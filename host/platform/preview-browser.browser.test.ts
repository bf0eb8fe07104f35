/*
 * Runs a preview browser against a small loopback site, with a pretend window that records what it
 * is given instead of painting. Changes to a view come back through `onChanged` into `state` and
 * `events`, and the surface painted last is kept in `shown`. Clicks and keys go in through
 * `shown.input`, so a test places its view and waits for a first picture before it acts. All tests
 * share one browser and these variables; a test that places a view closes it at the end.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PreviewViewState } from '#bridge/preview-view.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import type { SurfaceInput, SurfacePlace } from './drawn-over-page/views/surface-contract.ts';
import { findBrowser } from './find-browser.ts';
import { createPreviewBrowser, type PreviewBrowser } from './preview-browser.ts';

/** The part of the window where the view is currently painted. */
interface Shown {
  place: SurfacePlace;
  pictures: number;
  input(input: SurfaceInput): void;
}

let folder: string;
let server: Server;
let site: string;
let browser: PreviewBrowser;
let shown: Shown | null = null;
/**
 * The latest state of whichever view reported last, so views must be tested one after another.
 */
let state: PreviewViewState;
const events: string[] = [];
const agents = new Set<string | undefined>();

/** The last file dialog. */
let asked: object;
/** What pages asked in dialogs of their own. */
const questions: string[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-preview-'));
  server = createServer(({ url, headers }, response) => {
    agents.add(headers['user-agent']);
    response.setHeader('Content-Type', 'text/html');
    // The input fills the page, so a click anywhere hits it. The chosen name goes into the hash,
    // where `stands` can see it as part of the address.
    if (url === '/upload') {
      response.end(`<input type=file accept=".txt, .md" style="position: fixed; inset: 0; font-size: 40px"
        onchange="location.hash = files[0].name">`);
      return;
    }
    if (url === '/typing') {
      response.end('<input autofocus oninput="document.title = value">');
      return;
    }
    if (url === '/asking') {
      response.end(`<script>
        onkeydown = () => { document.title = [confirm('Save?'), confirm('Close?')].join(); };
        onclick = () => {
          for (let count = 1; count <= 20; count += 1) alert('Look!');
          document.title = 'asked';
        };
      </script>`);
      return;
    }
    // The link covers the page too. `rel="opener"` keeps the relation that `target="_blank"` drops
    // by default, since `watchPages` finds the view of a new page by its opener.
    response.end(`<title>${url === '/untitled' ? '' : `Title of ${url}`}</title>
      <style>a { position: fixed; inset: 0; font-size: 40px }</style>
      <a href="/popup" target="_blank" rel="opener">${url}</a>
      <script>if (location.hash) setTimeout(() => { document.title = 'Later'; }, 100);</script>`);
  });
  site = `http://127.0.0.1:${await listenOnLoopback(server)}`;
  browser = createPreviewBrowser({
    browser: findBrowser(),
    openProfile: async () => join(folder, 'profile'),
    onChanged(_view, event, next) {
      events.push(event);
      state = next;
    },
    window: () => ({
      ask: async () => 0,
      async chooseFiles(dialog) {
        asked = dialog;
        // This test file serves as the chosen file, as it surely exists.
        return [import.meta.filename];
      },
      chooseFolder: async () => null,
      chooseSavePath: async () => null,
      surfaces: {
        async ask({ message }) {
          questions.push(message);
          // The release of a key reaches the page while its dialog is open. The counts expected
          // below hold only if that doesn't disturb the questions. The answer 0 makes `confirm`
          // return true.
          shown?.input({ key: { type: 'keyUp', key: 'Enter' } });
          return 0;
        },
        open(place, input) {
          const surface: Shown = { place, input, pictures: 0 };
          shown = surface;
          return {
            pixelRatio: Promise.resolve(1),
            async move(next) {
              surface.place = next;
              return 1;
            },
            async paint() {
              surface.pictures += 1;
              return true;
            },
            setCursor() {},
            openMenu() {},
            copy() {},
            close() {
              // A newer surface may already have taken the place of this one and must stay.
              if (shown === surface) shown = null;
            },
          };
        },
      },
    }),
  });
});
afterAll(async () => {
  await browser?.end();
  server?.close();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

/**
 * Fields that aren't named are ignored, but the page must have finished loading.
 */
const stands = (expected: Partial<PreviewViewState>) =>
  vi.waitFor(() => expect(state).toMatchObject({ isLoading: false, ...expected }));
const place = { x: 10, y: 20, width: 300, height: 200, radius: 12, opacity: 1 };

test('a view browses, reports its state, and is painted only while it has a place', async () => {
  const view = 'browsing';
  await browser.load(view, `${site}/one`);
  await stands({ url: `${site}/one`, title: 'Title of /one', canGoBack: false });
  expect(shown).toBeNull();

  browser.place(view, place);
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  expect(shown?.place).toEqual({ ...place, level: 30 });

  await browser.load(view, `${site}/untitled`);
  await stands({ title: '', canGoBack: true, canGoForward: false });
  // Compared as a sorted set, because the number and order of events vary. `navigated-in-page`
  // must not have occurred yet.
  const usual = ['document-ready', 'loading-started', 'loading-stopped', 'navigated'];
  await vi.waitFor(() =>
    expect([...new Set(events)].toSorted()).toEqual([...usual, 'title-changed']),
  );
  browser.go(view, 'back');
  await stands({ url: `${site}/one`, canGoBack: false, canGoForward: true });
  // Differs from the current address only in its hash, so the document stays and isn't loaded
  // again.
  await browser.load(view, `${site}/one#part`);
  await stands({ url: `${site}/one#part` });
  await vi.waitFor(() => expect(events).toContain('navigated-in-page'));

  // The page's script looks at the hash only while loading, so the title `Later` proves a real
  // reload.
  browser.go(view, 'reload');
  await stands({ url: `${site}/one#part`, title: 'Later' });

  // Without a place the surface closes, while the view itself lives on until `close`.
  browser.place(view, null);
  await vi.waitFor(() => expect(shown).toBeNull());
  browser.close(view);
});

test('a page opened by another one covers it until it closes', async () => {
  const view = 'popups';
  await browser.load(view, `${site}/opener`);
  browser.place(view, place);
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  const click = { x: 20, y: 20, button: 'left', clickCount: 1 } as const;
  shown?.input({ mouse: { ...click, type: 'mousePressed' } });
  shown?.input({ mouse: { ...click, type: 'mouseReleased' } });

  // The new page has no history of its own, yet the view can go back: that step closes it and
  // uncovers its opener.
  await stands({ url: `${site}/popup`, canGoBack: true });
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  browser.go(view, 'back');
  await stands({ url: `${site}/opener`, canGoBack: false });
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  browser.close(view);
  // Some servers reject headless browsers.
  expect([...agents].join()).not.toContain('Headless');
});

test("a page's file input is answered by the window's dialog", async () => {
  const view = 'upload';
  await browser.load(view, `${site}/upload`);
  browser.place(view, place);
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  const click = { x: 20, y: 20, button: 'left', clickCount: 1 } as const;
  shown?.input({ mouse: { ...click, type: 'mousePressed' } });
  shown?.input({ mouse: { ...click, type: 'mouseReleased' } });
  // The address shows that the page received the file the dialog returned.
  await stands({ url: `${site}/upload#${basename(import.meta.filename)}` });
  // `.txt, .md` arrives without dots and blanks.
  expect(asked).toMatchObject({ extensions: ['txt', 'md'], multiple: false });
  browser.close(view);
});

test('a page can ask again after each press, but not without end', async () => {
  const view = 'asking';
  await browser.load(view, `${site}/asking`);
  browser.place(view, place);
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  for (const round of [1, 2]) {
    shown?.input({ key: { type: 'keyDown', key: 'a' } });
    // Each press asks twice, and `questions` keeps growing: 2 after the first round, 4 after the
    // second.
    await vi.waitFor(() => expect(questions).toHaveLength(2 * round));
    await stands({ title: 'true,true' });
  }
  questions.length = 0;
  const click = { x: 20, y: 20, button: 'left', clickCount: 1 } as const;
  shown?.input({ mouse: { ...click, type: 'mousePressed' } });
  shown?.input({ mouse: { ...click, type: 'mouseReleased' } });
  await stands({ title: 'asked' });
  // The page calls `alert` 20 times after one click, but only three reach the window. The title
  // shows that the script still ran to its end.
  expect(questions).toEqual(['Look!', 'Look!', 'Look!']);
  browser.close(view);
});

test('what is typed right after pasting comes after it', async () => {
  await browser.load('typing', `${site}/typing`);
  browser.place('typing', place);
  await vi.waitFor(() => expect(shown?.pictures).toBeGreaterThan(0));
  // Nothing is awaited between these inputs, so the view has to keep their order itself.
  shown?.input({ pasted: 'green' });
  for (const text of [' tea', '!']) shown?.input({ text });
  await stands({ title: 'green tea!' });
  browser.close('typing');
});

test('only web pages open, and failures are explained', async () => {
  // Refused by the check of the address in `load`, before a view is created.
  await expect(browser.load('files', 'file:///etc/passwd')).rejects.toThrow('Only web pages');
  await expect(browser.load('nowhere', 'http://127.0.0.1:9/')).rejects.toThrow(/can’t be opened/);
});
