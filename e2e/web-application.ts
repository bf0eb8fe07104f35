import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type BrowserContext, test as base, expect, type Page, type Route } from '@playwright/test';
import type { BuildSettings } from '../page/foundation/build-settings.ts';
import {
  type OutsideStandIn,
  startOutsideServices,
} from '../standalone/agent-backend/trial-tasks/outside-stand-in.ts';
import { rememberAnn } from './ann.ts';
import { FirstRun } from './first-run.ts';
import { Home } from './home.ts';
import { SignIn } from './sign-in.ts';

export interface Addresses {
  page: string;
  cloud: string;
  backend: string;
}

const CLOUDS = {
  slow: async (route) => {
    await sleep(3000);
    await route.continue();
  },
  refusing: (route) =>
    route.fulfill({ status: 503, headers: { 'Access-Control-Allow-Origin': '*' } }),
  away: (route) => route.abort('connectionreset'),
  /** It does what it is asked for, and goes away before it can say so. */
  'cut off': async (route) => {
    await route.fetch();
    await route.abort('connectionreset');
  },
} satisfies Record<string, (route: Route) => Promise<void>>;
type Cloud = keyof typeof CLOUDS;

/** The application as a page in one user's browser. */
export class WebApplication {
  constructor(
    public page: Page,
    private readonly context: BrowserContext,
    private readonly addresses: Addresses,
  ) {}

  async open(path = '/'): Promise<void> {
    await this.page.goto(this.addresses.page + path);
  }

  /** Opens the application as Ann, a returning user. */
  async enter(): Promise<void> {
    await this.openEmptyPage();
    await rememberAnn(this.page, this.addresses.cloud);
    await this.open();
    await new FirstRun(this.page).expectOver();
  }

  /** Closes the page and opens it again, as on the next day. */
  async reopen(): Promise<void> {
    await this.page.close({ runBeforeUnload: true });
    this.page = await this.context.newPage();
    await this.open();
  }

  async signUp(email: string): Promise<void> {
    await new SignIn(this.page).signUp(email, 'long enough');
  }

  async passFirstRun(): Promise<void> {
    await new FirstRun(this.page).pass();
  }

  /** Also interrupts agents that are still at work. */
  async logOut(): Promise<void> {
    await this.page.getByRole('button', { name: 'Account' }).click();
    await this.page.getByRole('menuitem', { name: 'Log out' }).click();
    const login = this.page.getByRole('heading', { name: 'Login' });
    const question = this.page.getByRole('alertdialog', { name: 'Log out' });
    await expect(login.or(question)).toBeVisible();
    if (await question.isVisible()) await question.getByRole('button', { name: 'Log out' }).click();
    await expect(login).toBeVisible();
  }

  async createSpace(): Promise<void> {
    await this.page.getByRole('button', { name: 'Current Space' }).click();
    await this.page.getByRole('button', { name: 'Create new space' }).click();
    await this.page.getByRole('button', { name: 'Start from scratch' }).click();
  }

  async renameSpace(name: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Current Space' }).click();
    await this.page.getByRole('button', { name: 'More actions for Untitled Space' }).click();
    await this.page.getByRole('menuitem', { name: 'Rename' }).click();
    await this.page.getByRole('alertdialog').getByRole('textbox').fill(name);
    await this.page.keyboard.press('Enter');
    await this.expectInSpace(name);
  }

  async deleteSpace(name: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Current Space' }).click();
    await this.page.getByRole('button', { name: `More actions for ${name}` }).click();
    await this.page.getByRole('menuitem', { name: 'Delete' }).click();
    await this.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  }

  async openFromHome(name: string): Promise<void> {
    await new Home(this.page).openWorkspace(name);
    await this.expectInSpace(name);
  }

  async expectInSpace(name: string): Promise<void> {
    await expect(
      this.page.getByRole('button', { name: `Current Space: ${name}`, exact: true }),
    ).toBeVisible();
  }

  /** Goes there with Tab, as whoever has no mouse. */
  async reach(name: string): Promise<void> {
    const target = this.page.getByLabel(name).or(this.page.getByText(name, { exact: true }));
    const isThere = () =>
      target.evaluateAll((found) =>
        found.some((one) => document.activeElement === one.closest('a, button, input')),
      );
    await expect(target.first()).toBeVisible();
    for (let steps = 0; steps < 30; steps++) {
      if (await isThere()) return;
      await this.page.keyboard.press('Tab');
    }
    throw new Error(`The keyboard does not reach "${name}"`);
  }

  /** Changes what the application keeps on the computer. */
  async changeRecords(change: (text: string, name: string) => string): Promise<void> {
    await this.openEmptyPage();
    const records = await this.page.evaluate(() => Object.entries<string>({ ...localStorage }));
    const changed = records.map(([name, text]) => [name, change(text, name)] as const);
    await this.page.evaluate((all) => {
      for (const [name, text] of all) localStorage.setItem(name, text);
    }, changed);
  }

  /** Opens a page without the application, which saves its records again when it closes. */
  private async openEmptyPage(): Promise<void> {
    const answer = { contentType: 'text/html' };
    // Only once, because the browser doesn't use its cache while requests are intercepted.
    await this.page.route('**/empty', (route) => route.fulfill(answer), { times: 1 });
    await this.open('/empty');
  }

  /** Until it is well again. It doesn't answer at all before `begin` resolves. */
  async cloudIs(cloud: Cloud, path = '/api/', begin = Promise.resolve()): Promise<void> {
    await this.context.route(
      (url) => url.href.startsWith(this.addresses.cloud + path),
      // A page that has been closed meanwhile waits for nothing.
      (route) => begin.then(() => CLOUDS[cloud](route)).catch(() => {}),
    );
  }

  /** The services do what they are asked for, but the page doesn't hear of it. */
  async loseAnswers(path: RegExp, times?: number): Promise<void> {
    await this.context.route(path, (route) => CLOUDS['cut off'](route).catch(() => {}), { times });
  }

  async cloudIsWell(): Promise<void> {
    await this.context.unrouteAll({ behavior: 'ignoreErrors' });
  }
}

/** In place of what the server writes into its pages. */
export async function changeSettings(context: BrowserContext, own: object): Promise<void> {
  await context.addInitScript((changed) => {
    let settings: object | undefined;
    Object.defineProperty(globalThis, 'quelixSettings', {
      get: () => settings,
      set: (given) => {
        settings = { ...given, ...changed };
      },
    });
  }, own);
}

/** One server for the tests of a worker; each test begins with empty services and a new profile. */
export const test = base.extend<
  { quelix: WebApplication; settings: Partial<BuildSettings> },
  { outside: OutsideStandIn; addresses: Addresses }
>({
  settings: [{}, { option: true }],
  /** What agents find in place of the internet's services. */
  outside: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads what is asked for from it.
    async ({}, use) => {
      const outside = await startOutsideServices();
      await use(outside);
      outside.close();
    },
    { scope: 'worker' },
  ],
  addresses: [
    async ({ outside }, use) => {
      const data = await mkdtemp(join(tmpdir(), 'quelix-web-'));
      const script = fileURLToPath(new URL('../tools/web.mjs', import.meta.url));
      const server = spawn(process.execPath, [script, '--port', '0', '--data', data], {
        env: {
          ...process.env,
          ...outside.env,
          QUELIX_TEST_CONTROL: '1',
          QUELIX_WEBSITE_URL: 'https://website.test',
        },
        stdio: ['ignore', 'pipe', 'inherit'],
      });
      const gone = once(server, 'exit');
      const ended = gone.then(() => {
        throw new Error('The server could not start');
      });
      const [line] = await Promise.race([once(createInterface(server.stdout), 'line'), ended]);
      await use(JSON.parse(line));
      server.kill('SIGTERM');
      await gone;
      await rm(data, { recursive: true, force: true, maxRetries: 10 });
    },
    { scope: 'worker' },
  ],
  quelix: async ({ context, page, addresses, settings }, use) => {
    await changeSettings(context, settings);
    for (const service of [addresses.cloud, addresses.backend]) {
      await fetch(`${service}/__control/reset`, { method: 'POST' });
    }
    await use(new WebApplication(page, context, addresses));
  },
});

export { expect } from '@playwright/test';
