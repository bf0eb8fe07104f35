import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { test as base, chromium, expect, type Page } from '@playwright/test';
import { freePort } from '../tools/services.mjs';
import { rememberAnn } from './ann.ts';
import { FirstRun } from './first-run.ts';

const run = promisify(execFile);
const HOST = join(import.meta.dirname, '../dist/host/main.js');
/**
 * A start is the work of several programs, so a busy machine takes longer for it than for all else.
 */
const START_LIMIT_MS = 90_000;

type WindowPlace = {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
};

/** One user's computer: a home folder, and the application in it as often as it is started. */
export class DesktopApplication {
  page!: Page;
  output = '';
  /** The environment variables that this user has set. */
  readonly settings: NodeJS.ProcessEnv = {};
  private process: ChildProcess | undefined;

  constructor(
    readonly home: string,
    readonly cloudPort: number,
  ) {}

  get userData(): string {
    return join(this.home, 'user-data');
  }

  private get env(): NodeJS.ProcessEnv {
    return {
      ...process.env,
      HOME: this.home,
      XDG_CONFIG_HOME: join(this.home, '.config'),
      XDG_CACHE_HOME: join(this.home, '.cache'),
      XDG_DATA_HOME: join(this.home, '.local/share'),
      PATH: `${join(this.home, 'bin')}:${process.env.PATH}`,
      QUELIX_USER_DATA: this.userData,
      QUELIX_CLOUD_PORT: String(this.cloudPort),
      ...this.settings,
    };
  }

  /** Starts the application and waits for its page. */
  async start(...parameters: string[]): Promise<void> {
    await rm(this.portFile, { force: true });
    await this.startUnwatched(
      { QUELIX_TEST_DEBUGGABLE: '1', QUELIX_TEST_CONTROL: '1' },
      ...parameters,
    );
    await this.connect();
  }

  /** Opens the workspace as Ann, a returning user. */
  async enter(): Promise<void> {
    await this.openEmptyPage();
    await rememberAnn(this.page, `http://127.0.0.1:${this.cloudPort}`);
    await this.page.goto(new URL('/', this.page.url()).href);
    await new FirstRun(this.page).expectOver();
  }

  /** The same where others have been before her: nothing is left of them. */
  async enterAfterOthers(): Promise<void> {
    await this.openEmptyPage();
    await this.page.evaluate(async () => {
      localStorage.clear();
      sessionStorage.clear();
      for (const { name = '' } of await indexedDB.databases()) indexedDB.deleteDatabase(name);
    });
    for (const service of [`http://127.0.0.1:${this.cloudPort}`, await this.backend()]) {
      await fetch(`${service}/__control/reset`, { method: 'POST' });
    }
    await this.noteOpenedAddresses();
    await this.enter();
  }

  /**
   * Opens a page with the host's script but without the application, which would respond before the
   * test.
   */
  async openEmptyPage(): Promise<void> {
    await this.page.goto(new URL('/stopped', this.page.url()).href);
  }

  /** Waits until one application has ended and the next one shows its page. */
  async restartBy(action: () => Promise<unknown>): Promise<void> {
    await rm(this.portFile, { force: true });
    await action();
    await this.ended();
    await this.connect();
  }

  /** Starts the application again after its window was closed while a task was running. */
  async openWindowAgain(): Promise<void> {
    await rm(this.portFile, { force: true });
    await this.startAgain();
    await this.connect();
  }

  /** As users start it: nobody but the host can drive the window. */
  async startUnwatched(env: NodeJS.ProcessEnv = {}, ...parameters: string[]): Promise<void> {
    this.process = this.spawn(parameters, env);
    await this.waitFor(() => {
      if (!this.isRunning) throw new Error(this.output);
      return this.output.includes('[WINDOW] Page painted');
    });
  }

  /** Chromium writes here how its window can be driven. */
  private get portFile(): string {
    return join(this.userData, 'profiles/window/DevToolsActivePort');
  }

  private async connect(): Promise<void> {
    let port: string | undefined;
    await this.waitFor(async () => {
      // It is there a moment before its lines are.
      const [first, second] = (await readFile(this.portFile, 'utf8').catch(() => '')).split('\n');
      port = first;
      return Boolean(second);
    });
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const [page] = browser.contexts().flatMap((context) => context.pages());
    if (!page) throw new Error('The application shows no page');
    this.page = page;
    await page.emulateMedia({ reducedMotion: 'reduce' });
    // Without a listener the test runner would answer the window's veto itself.
    page.on('dialog', () => {});
  }

  /** Runs the application to its end, as on a machine that lacks something. */
  async startAndEnd(env: NodeJS.ProcessEnv, ...parameters: string[]) {
    const child = this.spawn(parameters, env);
    const [code] = await once(child, 'exit');
    return { code: code as number, output: this.output };
  }

  private spawn(parameters: string[], env: NodeJS.ProcessEnv = {}): ChildProcess {
    const child = spawn(process.execPath, [HOST, ...parameters], {
      env: { ...this.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    this.output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (text) => {
        this.output += text;
      });
    }
    return child;
  }

  /** A second start, as a click on the application's icon or on one of its links. */
  async startAgain(...parameters: string[]): Promise<void> {
    await run(process.execPath, [HOST, ...parameters], { env: this.env });
  }

  /** The address of the agents' backend, once it runs. */
  async backend(): Promise<string> {
    const port = () => this.page.evaluate(() => desktopApi.getBackendPort());
    await expect.poll(port).toBeGreaterThan(0);
    return `http://127.0.0.1:${await port()}`;
  }

  /** What the window's close button does. */
  async clickClose(): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page);
    // Never answered when the page is closed by it.
    void session.send('Page.close').catch(() => {});
  }

  /** Closes the window while nothing runs. Returns the exit code. */
  async close(): Promise<number | null> {
    // On a busy machine the application can't always find out in time that nothing runs.
    const question = this.page.getByRole('alertdialog').filter({ hasText: "couldn't check" });
    const confirmation = question.getByRole('button', { name: 'Close Window' });
    void confirmation.click({ timeout: 0 }).catch(() => {});
    await this.clickClose();
    return this.ended();
  }

  /** Drops a file where the page has no use for it. */
  async dropFile(path: string): Promise<void> {
    await writeFile(path, '');
    const session = await this.page.context().newCDPSession(this.page);
    const data = { items: [], files: [path], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: 100, y: 100, data });
    }
  }

  async placeWindow(bounds: WindowPlace): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page);
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds });
    // The window manager takes its time.
    await expect.poll(() => this.windowPlace()).toMatchObject(bounds);
  }

  async windowPlace(): Promise<WindowPlace> {
    const session = await this.page.context().newCDPSession(this.page);
    return (await session.send('Browser.getWindowForTarget')).bounds;
  }

  /** Ends the page's process, and waits until something is shown again. */
  async crashPage(): Promise<void> {
    const before = this.timesPainted;
    const session = await this.page.context().newCDPSession(this.page);
    void session.send('Page.crash').catch(() => {});
    await this.waitFor(() => this.timesPainted > before);
    // The test runner has given up the page that crashed.
    await this.connect();
  }

  get timesPainted(): number {
    return this.output.split('Page painted').length - 1;
  }

  async ended(): Promise<number | null> {
    const child = this.process;
    if (child && child.exitCode === null) await once(child, 'exit');
    return child?.exitCode ?? null;
  }

  get isRunning(): boolean {
    return this.process?.exitCode === null;
  }

  async quit(): Promise<void> {
    if (!this.isRunning) return;
    this.process?.kill('SIGTERM');
    await this.ended();
  }

  kill(): void {
    this.process?.kill('SIGKILL');
  }

  /** The addresses that the system's browser was asked to open. */
  async openedOutside(): Promise<string[]> {
    const text = await readFile(join(this.home, 'opened'), 'utf8').catch(() => '');
    return text.split('\n').filter(Boolean);
  }

  /** From now on, in place of opening them. */
  async noteOpenedAddresses(): Promise<void> {
    await rm(join(this.home, 'opened'), { force: true });
    await this.installOpener(`echo "$1" >> "${join(this.home, 'opened')}"`);
  }

  /** What the system does to open an address. */
  async installOpener(script: string): Promise<void> {
    const opener = join(this.home, 'bin/xdg-open');
    await mkdir(dirname(opener), { recursive: true });
    await writeFile(opener, `#!/bin/sh\n${script}\n`);
    await chmod(opener, 0o755);
  }

  /** Processes that still use the window's profile. */
  async processesLeft(): Promise<string[]> {
    const { stdout } = await run('ps', ['-eo', 'args']);
    return stdout.split('\n').filter((line) => line.includes(this.userData));
  }

  private async waitFor(condition: () => boolean | Promise<boolean>): Promise<void> {
    // The usual intervals soon grow to a second, which many starts would each wait in vain.
    const options = { timeout: START_LIMIT_MS, intervals: [100] };
    try {
      await expect.poll(condition, options).toBe(true);
    } catch (error) {
      throw new Error(this.output, { cause: error });
    }
  }
}

async function onNewComputer(use: (application: DesktopApplication) => Promise<void>) {
  const home = await mkdtemp(join(tmpdir(), 'quelix-user-'));
  // Each application of the tests has a cloud of its own.
  const application = new DesktopApplication(home, await freePort());
  await application.noteOpenedAddresses();
  await use(application);
  await application.quit();
  await rm(home, { recursive: true, force: true, maxRetries: 5 });
}

export const test = base.extend<{ quelix: DesktopApplication }, { running: DesktopApplication }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads what is asked for from it.
  quelix: ({}, use) => onNewComputer(use),
  /** Already started, and shared by tests that leave it usable. */
  running: [
    // biome-ignore lint/correctness/noEmptyPattern: likewise.
    ({}, use) =>
      onNewComputer(async (application) => {
        await application.start();
        await use(application);
      }),
    { scope: 'worker' },
  ],
});

export { expect } from '@playwright/test';
