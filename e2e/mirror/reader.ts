import { setTimeout as sleep } from 'node:timers/promises';
import { type BrowserContext, expect, type Page } from '@playwright/test';
import { FirstRun } from '../first-run.ts';
import { Session } from '../session.ts';
import { SignIn } from '../sign-in.ts';
import { changeSettings } from '../web-application.ts';
import type { Course, Mishap, Scene } from './course.ts';
import type { OwnBackend } from './own-backend.ts';
import type { WeakConnection } from './weak-connection.ts';

const CUT_MS = 1500;
/** Longer than what follows takes, so that it meets the slow backend too. */
const SLOW_MS = 5000;
const HANDS_MS = 100;
/** How long a page may take to show what has happened. */
export const CATCH_UP_MS = 30_000;

interface World {
  context: BrowserContext;
  address: string;
  backend: OwnBackend;
  connection: WeakConnection;
  cloudConnection: WeakConnection;
}

/** A user at a page of their own, who reads and clicks what a course asks for. */
export class Reader {
  /** Open as well, and used in turn with the page. */
  private other: Page | undefined;
  /** What the pages have complained about in their consoles. */
  private complaints: string[] = [];

  private constructor(
    private page: Page,
    private readonly world: World,
  ) {
    world.context.on('console', (message) => {
      const isComplaint = message.type() === 'error' || message.type() === 'warning';
      const at = new Date().toISOString().slice(11, 23);
      if (isComplaint) this.complaints.push(`${at} ${message.text()}`);
    });
  }

  static async arrive(world: World, email: string): Promise<Reader> {
    const { context, address, connection, cloudConnection, backend } = world;
    // In place of what stands in the page: the common backend, and the way to the cloud.
    await changeSettings(context, {
      cloudBaseUrl: cloudConnection.address,
      localBackendEndpoint: connection.address,
      localCapability: backend.capability,
    });
    const page = await context.newPage();
    await page.goto(address);
    await new SignIn(page).signUp(email, 'long enough');
    await new FirstRun(page).pass();
    return new Reader(page, world);
  }

  get backend(): OwnBackend {
    return this.world.backend;
  }

  async begin(mode: Course['mode']): Promise<void> {
    this.complaints = [];
    await this.other?.close();
    this.other = undefined;
    const session = new Session(this.page);
    await session.begin();
    const other = mode === 'workforce' ? 'Single Agent' : 'Workforce';
    const toggle = this.page.getByRole('button', { name: /^Session mode/ });
    if ((await toggle.textContent())?.includes(other)) await toggle.click();
    await expect(toggle).not.toContainText(other);
  }

  async attach(name: string): Promise<void> {
    await new Session(this.page).attach(name);
  }

  async say(text: string): Promise<void> {
    const composer = this.page.locator('[role=textbox][contenteditable=true]');
    await composer.click();
    await this.page.keyboard.insertText(text);
    await this.page.keyboard.press('Enter');
    await expect(composer.getByText(text)).toBeHidden();
    // Until then a reload brings the words back into the composer, for the user to send.
    await expect(this.page.getByRole('heading', { name: 'Cowork with' })).toBeHidden();
  }

  async respondTo(scene: Scene): Promise<void> {
    if (this.other) {
      [this.page, this.other] = [this.other, this.page];
      // The browser draws a tab in the background once a second only.
      await this.page.bringToFront();
    }
    const session = new Session(this.page);
    switch (scene.kind) {
      case 'plan':
        return session.startPlan();
      case 'question':
        return this.say(scene.reply);
      case 'approval': {
        const name = scene.isAllowed ? 'Approve once' : 'Reject';
        return this.page.getByRole('button', { name, exact: true }).click();
      }
      case 'pause':
        await session.pause();
        return session.resume();
      case 'restart':
        return session.takeUpAgain();
    }
  }

  /** Keeps the end of the step, by which the test knows it. */
  async editPlan(): Promise<void> {
    const step = this.page.getByRole('textbox', { name: 'Task step 1' });
    await new Session(this.page).changeStep(1, `Edited | ${await step.inputValue()}`);
  }

  async stop(): Promise<void> {
    await new Session(this.page).stop();
  }

  /** Waits until it stands there, as a text or in a field. */
  async expectToSee(text: string): Promise<void> {
    await expect
      .poll(() => readSession(this.page), { message: `"${text}" appears`, timeout: CATCH_UP_MS })
      .toContain(text);
  }

  /** What the pages have complained about, and what is on the screen. */
  async report(): Promise<string> {
    const screen = await this.page.locator('body').ariaSnapshot();
    return [...this.complaints, screen].join('\n');
  }

  /** All that a user can read of the session, here and in the list of sessions. */
  async read(title: string): Promise<string> {
    return this.readTab(this.page, title);
  }

  async readAllTabs(title: string): Promise<string[]> {
    const tabs = this.other ? [this.page, this.other] : [this.page];
    return Promise.all(tabs.map((tab) => this.readTab(tab, title)));
  }

  private async readTab(tab: Page, title: string): Promise<string> {
    return `${await readSession(tab)}
${await rowOf(tab, title).ariaSnapshot()}`;
  }

  private async openTab(title: string): Promise<Page> {
    const tab = await this.world.context.newPage();
    await tab.goto(this.world.address);
    await rowOf(tab, title).getByRole('button', { name: title }).click();
    return tab;
  }

  async suffer(mishap: Mishap, title: string): Promise<void> {
    // A page that goes with the very click that it was given has written nothing down. No user is
    // so quick.
    await sleep(HANDS_MS);
    switch (mishap) {
      case 'reload':
        await this.page.reload();
        break;
      case 'second tab': {
        const first = this.page;
        this.page = await this.openTab(title);
        await first.close();
        break;
      }
      case 'both tabs':
        await this.other?.close();
        this.other = this.page;
        this.page = await this.openTab(title);
        break;
      case 'elsewhere':
        await this.page.getByRole('button', { name: 'New', exact: true }).click();
        await rowOf(this.page, title).getByRole('button', { name: title }).click();
        break;
      case 'cut':
        await this.world.connection.cut(CUT_MS);
        break;
      case 'lost answer':
        this.world.connection.loseNextAnswer();
        break;
      case 'slow backend':
        this.world.connection.slowDown(SLOW_MS);
        break;
      case 'cloud cut':
        await this.world.cloudConnection.cut(CUT_MS);
        break;
      case 'cloud lost answer':
        this.world.cloudConnection.loseNextAnswer();
    }
  }
}

/** Without what only tells the time. */
async function readSession(tab: Page): Promise<string> {
  const main = await tab.locator('main').ariaSnapshot();
  return main.replace(/\b\d+(\.\d+)?(ms|s|m|h)\b( \d+s)?/g, '…').replaceAll(' [active]', '');
}

function rowOf(tab: Page, title: string) {
  return tab.getByRole('complementary').getByRole('listitem').filter({ hasText: title });
}
