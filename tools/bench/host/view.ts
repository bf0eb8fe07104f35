/*
 * Counts how many pictures per second of a constantly moving page reach the application's window.
 * A local server delivers the animated page, the automation browser opens it as a view, and an
 * otherwise empty window shows that view. The window's surfaces are wrapped on their way to the
 * automation browser, so that each picture reported as visible raises one shared counter. The
 * measurement resets this counter, waits three seconds and divides.
 */
import { once } from 'node:events';
import { copyFile, mkdtemp } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseFirstPaint } from '#bridge/first-paint.ts';
import { createAutomationBrowser } from '../../../host/platform/automation-browser.ts';
import { findBrowser } from '../../../host/platform/find-browser.ts';
import type { WindowSurfaces } from '../../../host/platform/views/window-surfaces.ts';
import { type AppWindow, openWindow } from '../../../host/platform/window.ts';
import type { Bench } from '../../bench.mjs';

const SECONDS = 3;

/** Text, a gradient and two shapes that move with every frame. */
const ANIMATED_PAGE = `<!doctype html><body style="margin:0;background:linear-gradient(#fed,#def)">
  <h1 id=count></h1><p>${'Some text to read. '.repeat(200)}</p>
  <div id=a style="position:fixed;width:300px;height:300px;background:#2a7;border-radius:50%"></div>
  <div id=b style="position:fixed;width:200px;height:200px;background:#a2f8"></div>
  <script>
    let n = 0;
    const step = () => {
      count.textContent = ++n;
      a.style.translate = (n * 7) % 700 + 'px 60px';
      b.style.translate = '400px ' + (n * 5) % 500 + 'px';
      requestAnimationFrame(step);
    };
    step();
  </script>`;

/** How closely a view of the agents' browser follows its page. */
export async function measure({ env, figure, median }: Bench): Promise<void> {
  // Some of the functions called below, such as findBrowser, aren't handed the environment, so it
  // is set for the whole process. It stays that way after the measurement.
  Object.assign(process.env, env);
  // The window looks for this file next to its own code.
  await copyFile(
    new URL('../host/drawn-layer.js', import.meta.url),
    new URL('./drawn-layer.js', import.meta.url),
  );
  const home = await mkdtemp(join(env.HOME ?? tmpdir(), 'view-'));
  const server = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html').end(ANIMATED_PAGE);
  }).listen(0, '127.0.0.1');
  // The port is chosen by the system and is only known once the server listens.
  await once(server, 'listening');
  const window = await openEmptyWindow(join(home, 'window'));

  let painted = 0;
  const automation = await createAutomationBrowser({
    browser: findBrowser(),
    // The profile and its cookies lie in the new temporary folder, and no cookies are brought in
    // from elsewhere.
    openProfile: async () => ({
      folder: join(home, 'automation'),
      savedCookies: join(home, 'cookies.json'),
      readCookies: async () => [],
    }),
    firstPort: 9222,
    // The copy of the window differs only in its surfaces. The original stays in use for closing.
    window: () => ({
      ...window,
      surfaces: countPictures(window.surfaces, () => painted++),
    }),
    openViews: async () => {},
  });
  try {
    const { port } = server.address() as AddressInfo;
    const address = `http://127.0.0.1:${port}/`;
    const view = await automation.openView(address, { onNavigated() {}, onGone() {} });
    await view.show({ x: 100, y: 50, width: 1000, height: 700 });
    // Gives the view a second to settle, so that opening it and drawing its first pictures don't
    // affect the count.
    await sleep(1000);
    figure({
      name: "pictures of a shown view's moving page",
      value: await median(3, async () => {
        // Each round starts from zero. With 90 pictures in 3 seconds the result is 30 per second,
        // which just reaches the lower limit.
        painted = 0;
        await sleep(SECONDS * 1000);
        return painted / SECONDS;
      }),
      unit: '/s',
      atLeast: 30,
    });
  } finally {
    // The server closes last, so the page stays available until the automation browser is gone.
    await Promise.all([automation.close(), window.close()]);
    server.close();
  }
}

/**
 * Opens a real window whose callbacks do nothing or return an empty answer, so that only the view
 * causes work in it. It is loaded before it is returned.
 */
async function openEmptyWindow(profileFolder: string): Promise<AppWindow> {
  const window = await openWindow({
    title: 'View',
    browser: findBrowser(),
    profileFolder,
    firstPaint: parseFirstPaint(null),
    bounds: { x: 0, y: 0, width: 1280, height: 900, maximized: false },
    minimumSize: { width: 0, height: 0 },
    // Keeps the requested bounds whatever the display is, so the view that is 1000 by 700 at 100,
    // 50 fits inside the 1280 by 900 window.
    placeOnDisplay: (_display, bounds) => bounds,
    pageScript: '',
    // Whatever file is requested, the answer is the same blank document.
    readPageFile: async () => ({ type: 'text/html', body: Buffer.from('<!doctype html>') }),
    findLocalFile: async () => null,
    onCall: async () => null,
    refusal: () => '',
    onMenuItem() {},
    onCloseRequested() {},
    onBoundsChanged() {},
    onOutsideAddress() {},
    onPageLost() {},
  });
  if (!window) throw new Error('The window was closed');
  await window.load();
  return window;
}

/** Only counts the pictures that the window reports as painted. */
function countPictures(surfaces: WindowSurfaces, count: () => void): WindowSurfaces {
  return {
    ...surfaces,
    // Defined after the spread, so it replaces the original method, while the other members are
    // passed through. The same goes for the method below.
    open(place, onInput) {
      const surface = surfaces.open(place, onInput);
      return {
        ...surface,
        async paint(picture, width) {
          // The result is handed back unchanged, so the caller behaves as it would without the
          // counter. Pictures that aren't visible are painted but not counted.
          const isVisible = await surface.paint(picture, width);
          if (isVisible) count();
          return isVisible;
        },
      };
    },
  };
}
