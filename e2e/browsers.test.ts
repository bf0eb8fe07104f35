/*
 * Checks which cookies a site gets when agents and users of the desktop application visit it. The
 * site fixture is a small local server that notes the cookie header of each visit and hands out a
 * cookie at "/sign-in/<name>", so a test reads from site.visits who the site took the visitor for.
 * The tests cover a browser that the user connects, a sign-in made on the agents' behalf, and
 * several people on one computer. Visits are compared in order, so any additional page load would
 * show up as a difference.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { findFreePort } from '#loopback/free-port.mjs';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findBrowserPath } from '../host/platform/browser-places.mjs';
import { freePort } from '../tools/services.mjs';
import { test as base, type DesktopApplication, expect } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { Home } from './home.ts';
import { Session } from './session.ts';
import { SettingsScreen } from './settings-screen.ts';
import { SignIn } from './sign-in.ts';

interface Site {
  address: string;
  /** The cookies of each. */
  visits: (string | undefined)[];
}

/** Whoever asks for "/sign-in/ann" is signed in as Ann. */
const test = base.extend<{ site: Site }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads what is asked for from it.
  site: async ({}, use) => {
    const visits: Site['visits'] = [];
    const server = createServer(({ url, headers }, response) => {
      // Browsers ask for the icon on their own, which would add visits that nobody made. A visit
      // without cookies is noted as undefined.
      if (url !== '/favicon.ico') visits.push(headers.cookie);
      const name = url?.match(/^\/sign-in\/(.+)/)?.[1];
      // "/sign-in/ann" gives "who=ann". Max-Age makes the cookie last beyond the end of the
      // browser. Without it, it would be a session cookie and not outlive the restarts in these
      // tests.
      if (name) response.setHeader('Set-Cookie', `who=${name}; Path=/; Max-Age=3600`);
      response.setHeader('Content-Type', 'text/html');
      response.end('<title>Shop</title>Welcome');
    });
    const port = await listenOnLoopback(server);
    await use({ address: `http://127.0.0.1:${port}/`, visits });
    // Browsers may hold their connections open, which would keep the server from closing.
    server.closeAllConnections();
    server.close();
  },
});

async function openSettings(quelix: DesktopApplication, section: string) {
  await quelix.enter();
  const screen = new SettingsScreen(quelix.page);
  await screen.open();
  await screen.openSection(section);
  return screen;
}

test("agents use the user's own browser, which stays open until it is removed", async ({
  quelix,
  site,
}) => {
  const port = await freePort();
  const browser = spawn(findBrowserPath(process) ?? '', [
    ...['--headless', '--no-sandbox', '--no-first-run', `--remote-debugging-port=${port}`],
    `--user-data-dir=${join(quelix.home, 'own')}`,
    'about:blank',
  ]);
  // Listens from the start, so that the exit isn't missed if it comes before the test awaits it.
  const ended = once(browser, 'exit');
  // Lists the open pages of the browser through its debugging port, with their addresses. It
  // rejects until the browser listens, which the first poll takes for an empty list.
  const pages = async () => (await fetch(`http://127.0.0.1:${port}/json/list`)).text();
  await expect.poll(() => pages().catch(() => '')).toContain('about:blank');

  await quelix.start();
  const screen = await openSettings(quelix, 'Browser');
  await screen.press('Connect Existing Browser');
  // Nothing listens on this other port, so the check has to fail.
  await screen.fill('Enter Port Number', String(await freePort()));
  await screen.press('Check & Connect');
  await screen.expectNotice('No browser found on port');
  // As copied from a text.
  await screen.fill('Enter Port Number', ` ${port}, headless`);
  await screen.press('Check & Connect');
  await screen.expectNotice(`Connected to browser on port ${port}`);

  await screen.leave();
  const session = new Session(quelix.page);
  await session.say(`Open ${site.address}`);
  await session.expectToSee('Welcome');
  await expect.poll(pages).toContain(site.address);

  await screen.open();
  await screen.openSection('Browser');
  await screen.press('Remove Browser');
  await screen.expectNotice(`on port ${port}. Are you sure?`);
  await screen.press('Remove');
  // Removing the browser has to end its process, not just take it off the list.
  await ended;
  await screen.expectNotice('No browsers in pool');
});

test('agents are signed in where the user signed in for them, until those cookies are deleted', async ({
  quelix,
  site,
}) => {
  await quelix.start();
  const screen = await openSettings(quelix, 'Cookies');
  // Looked up before the button is pressed, while the port is still free. Afterwards the login
  // browser is expected there, and the test steers it through that port.
  const port = await findFreePort(9300);
  await screen.press('Open Browser');
  await screen.expectNotice('Browser opened successfully for login');
  const login = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [window] = login.contexts()[0]?.pages() ?? [];
  await window?.goto(`${site.address}sign-in/ann`);
  // Cookies may reach the list some time after the page was loaded. The short timeout makes room
  // for another refresh soon.
  await expect(async () => {
    await screen.press('Refresh');
    await expect(quelix.page.getByText('1 Cookie', { exact: true })).toBeVisible({ timeout: 1000 });
  }).toPass();
  await window?.close();
  await screen.expectNotice('Added 1 cookie(s)');
  await quelix.restartBy(() => screen.press('Yes, Restart'));

  const visit = async () => {
    await new FirstRun(quelix.page).expectOver();
    const session = new Session(quelix.page);
    await session.begin();
    await session.say(`Open ${site.address}`);
    await session.expectToSee('Welcome');
  };
  await visit();
  // The first visit is the sign-in itself, which comes without a cookie and gets one. The second
  // is the agent's, which already carries it.
  expect(site.visits).toEqual([undefined, 'who=ann']);

  const again = new SettingsScreen(quelix.page);
  await again.open();
  await again.openSection('Cookies');
  await again.press('Delete All');
  await again.expectNotice('Deleted all cookies');
  await quelix.restartBy(() => again.press('Yes, Restart'));
  await visit();
  expect(site.visits).toEqual([undefined, 'who=ann', undefined]);
});

test('people who share a computer find their own work, and sites know them apart', async ({
  quelix,
  site,
}) => {
  const people = ['ann', 'bob', 'cem'];
  await quelix.start();
  await quelix.enter();
  for (const name of people) {
    if (name !== 'ann') {
      await logOut(quelix.page);
      await new SignIn(quelix.page).signUp(`${name}@example.test`, 'long enough');
      await new FirstRun(quelix.page).expectOver();
    }
    await visit(quelix, `${site.address}sign-in/${name}`);
    // Taking the visits out empties the list for the next person. Two undefined mean that neither
    // the agent's browser nor the user's preview knew a cookie: not the previous person's, and not
    // each other's.
    expect(site.visits.splice(0)).toEqual([undefined, undefined]);
  }

  await quelix.close();
  await quelix.start();
  // Whoever was last is still signed in.
  for (const name of people.reverse()) {
    if (name !== 'cem') {
      await logOut(quelix.page);
      await new SignIn(quelix.page).logIn(`${name}@example.test`, 'long enough');
    }
    await new FirstRun(quelix.page).expectOver();
    await visit(quelix, site.address);
    // Everyone gets their own cookie back in both places. After the reversal the order is cem,
    // bob, ann, so the first round expects "who=cem" twice.
    expect(site.visits.splice(0)).toEqual([`who=${name}`, `who=${name}`]);
    const home = new Home(quelix.page);
    await home.open();
    // One session from the first round and one from this.
    await home.expectSpaces('2 sessions');
  }
});

/** Once as an agent, once as the user. */
async function visit({ page }: DesktopApplication, address: string): Promise<void> {
  const session = new Session(page);
  await session.begin();
  await session.say(`Open ${address}`);
  await session.expectToSee('Welcome');
  // The preview opens in the page itself. The promise resolves when loading has stopped, so the
  // site has noted the visit before visit returns.
  await page.evaluate((url) => {
    const place = document.body.appendChild(document.createElement('div'));
    return new Promise<void>((resolve) => {
      desktopApi.openPreviewView(place, url).on('loading-stopped', resolve);
    });
  }, address);
}

async function logOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Account', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Log out' }).click();
}
