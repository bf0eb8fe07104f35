import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, CDPSession } from 'puppeteer-core';
import { createTurns } from '#api/turns.ts';
import type { AccountId } from '#api/user.ts';
import { claimCookies, cookiesOf, profilesOf } from '#browsers/account-places.ts';
import { type BrowserPrograms, launchBrowser } from '#browsers/launch.ts';
import { findFreePort } from '#loopback/free-port.mjs';
import { type Cookie, SavedCookies } from './saved-cookies.ts';

/** Above the ports of the browsers that agents control. */
const FIRST_PORT = 9300;
const CHECK_MS = 500;

interface Opened {
  browser: Browser;
  control: CDPSession;
  /** Resolves when the user has closed it and its cookies are saved. */
  closed: Promise<void>;
}

/** Each account has its own saved cookies, and its own window to sign in to sites. */
export class LoginBrowsers {
  private readonly known = new Map<AccountId, Promise<LoginBrowser>>();

  constructor(
    private readonly programs: BrowserPrograms,
    /** For the browsers' profiles. */
    private readonly folder: string,
  ) {}

  of(account: AccountId): Promise<LoginBrowser> {
    const browser = this.known.get(account) ?? this.create(account);
    this.known.set(account, browser);
    return browser;
  }

  /** Call this when the account has logged out: the next user must not find its sites open. */
  async end(account: AccountId): Promise<void> {
    await (await this.known.get(account))?.close();
  }

  async close(): Promise<void> {
    await Promise.all([...this.known.keys()].map((account) => this.end(account)));
  }

  private async create(account: AccountId): Promise<LoginBrowser> {
    const { programs, folder } = this;
    if (account !== null) await claimCookies(programs.cookies, account);
    const cookies = cookiesOf(programs.cookies, account);
    return new LoginBrowser(
      new SavedCookies(cookies),
      { ...programs, cookies },
      profilesOf(folder, account),
    );
  }
}

/**
 * The window in which the user signs in to sites for the agents. It starts with only the saved
 * cookies, and saves them again whenever they change.
 */
class LoginBrowser {
  private opened: Promise<Opened> | null = null;
  private readonly inTurn = createTurns();

  constructor(
    readonly cookies: SavedCookies,
    private readonly programs: BrowserPrograms,
    /** For the browser's profile, which is deleted when the window closes. */
    private readonly folder: string,
  ) {}

  get isOpen(): boolean {
    return this.opened !== null;
  }

  /** Brings the window to the front if it is already open. */
  async open(): Promise<void> {
    if (this.opened) return bringToFront((await this.opened).control);
    this.opened = this.start();
    await this.opened.catch((error) => {
      this.opened = null;
      throw error;
    });
  }

  /**
   * Deletes the domain's cookies, or all, from the file and the open window at once, and from the agents'
   * browsers when they next start.
   */
  deleteCookies(domain: string | null): Promise<void> {
    return this.inTurn(async () => {
      const { control } = (await this.opened) ?? {};
      const isKept = (cookie: Cookie) => domain !== null && cookie.domain !== domain;
      const left = (await this.cookies.read()).filter(isKept);
      await this.cookies.noteDeletion(domain);
      await control?.send('Storage.clearCookies');
      await control?.send('Storage.setCookies', { cookies: left });
      await this.cookies.write(left);
    });
  }

  async close(): Promise<void> {
    const opened = await this.opened?.catch(() => null);
    await opened?.browser.close().catch(() => {});
    await opened?.closed;
  }

  private async start(): Promise<Opened> {
    // Left over if this program ended while the window was open.
    await rm(this.folder, { recursive: true, force: true });
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    const profile = await mkdtemp(join(this.folder, 'profile-'));
    const port = await findFreePort(FIRST_PORT);
    const { process: launched } = await launchBrowser(this.programs, port, profile);
    const { connect } = await import('puppeteer-core');
    const browser = await connect({
      browserURL: `http://127.0.0.1:${port}`,
      // Sites must not notice that the browser is being controlled.
      targetFilter: (target) => target.type() === 'browser',
    }).catch((error) => {
      // Puppeteer would otherwise leave it running.
      launched.kill();
      throw error;
    });
    const control = await browser.target().createCDPSession();
    const closed = this.follow(control)
      // The window is gone.
      .catch(() => {})
      .then(() => browser.close())
      .catch(() => {})
      .then(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }))
      .catch(() => {})
      .then(() => {
        this.opened = null;
      });
    return { browser, control, closed };
  }

  /** Runs until the last page is closed. Not every system ends the browser then. */
  private async follow(control: CDPSession): Promise<void> {
    let last = '';
    do {
      const { cookies } = await control.send('Storage.getCookies');
      const text = JSON.stringify(cookies);
      if (text !== last) await this.cookies.write(cookies);
      last = text;
      await sleep(CHECK_MS);
    } while (await findPage(control));
  }
}

async function bringToFront(control: CDPSession): Promise<void> {
  const targetId = await findPage(control);
  if (targetId) await control.send('Target.activateTarget', { targetId });
}

async function findPage(control: CDPSession): Promise<string | undefined> {
  const { targetInfos } = await control.send('Target.getTargets');
  return targetInfos.find(({ type }) => type === 'page')?.targetId;
}
