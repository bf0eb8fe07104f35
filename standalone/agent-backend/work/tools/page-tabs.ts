import type { Dialog, Page, Target } from 'puppeteer-core';
import type { Asker, Run } from '../../runs/run.ts';
import type { Permissions } from '../permissions.ts';
import type { Browsers } from './browsers.ts';
import { approvalToConfirm } from './page-approvals.ts';
import { watchDownloads } from './page-files.ts';

const TAKEN_OVER =
  'The user made you wait, and may have used the browser meanwhile. Go on from what is there now.';
const MOST_NOTES = 10;

interface TabUser {
  run: Pick<Run, 'pauses'>;
  browsers: Browsers;
  permissions: Permissions;
  asker: Asker;
}

/** An agent's tabs: the first one, and those that were opened from them. */
export class PageTabs {
  /** The tab in use. */
  private page: Page | null = null;
  private tabs: Page[] = [];
  private told: string[] = [];
  /** Resolves when the open dialog has been answered. Until then, nothing else works on its page. */
  private answering: Promise<void> | null = null;
  /** Whether the user has refused a question of a page since the agent last did something there. */
  private hasRefused = false;
  /** Those after which the agent has used a page. */
  private knownPauses;

  constructor(private readonly user: TabUser) {
    this.knownPauses = user.run.pauses;
  }

  /** What has happened and the page doesn't show. */
  get notes(): readonly string[] {
    return this.told;
  }

  get count(): number {
    return this.tabs.length;
  }

  /** Null if no page is open. */
  get current(): Page | null {
    // Tabs can close themselves, and the user can close them.
    this.tabs = this.tabs.filter((tab) => !tab.isClosed());
    if (this.page?.isClosed()) this.page = this.tabs.at(-1) ?? null;
    return this.page;
  }

  /** Returns the page in use. Throws if there is none. */
  opened(): Page {
    const { run } = this.user;
    if (run.pauses > this.knownPauses) this.note(TAKEN_OVER);
    this.knownPauses = run.pauses;
    if (this.current) return this.current;
    throw this.failure('No page is open. Use open_page.');
  }

  /** Returns the page in use, or else a new one. */
  async take(): Promise<Page> {
    return this.current ?? (await this.enter(await this.user.browsers.take()));
  }

  async enterNew(): Promise<void> {
    const all = this.current?.browser().targets() ?? [];
    for (const opened of all.filter((one) => this.isNew(one))) {
      const tab = await opened.page().catch(() => null);
      if (tab) await this.enter(tab);
    }
  }

  isNew(one: Target): boolean {
    const known = new Set<Target | undefined>(this.tabs.map((tab) => tab.target()));
    return known.has(one.opener()) && !known.has(one);
  }

  /** Goes on in the tab with this number. */
  async change(number: number): Promise<void> {
    const tab = this.tabs[number - 1];
    if (!tab) throw new Error(`There is no tab ${number}, only ${this.count}.`);
    this.page = tab;
    await this.opened().bringToFront();
  }

  /** Returns the number of the first tab for which this is true, or 0. */
  numberOf(isMeant: (tab: Page) => unknown): number {
    return this.tabs.findIndex(isMeant) + 1;
  }

  readonly note = (told: string): void => {
    this.told = [...this.told, told].slice(-MOST_NOTES);
  };

  /** Call this when the agent gets to read the notes. */
  forgetNotes(): void {
    this.told = [];
  }

  /** The notes may say why something is missing. */
  failure(reason: string): Error {
    return new Error([...this.notes, reason].join('\n'));
  }

  async untilAnswered(): Promise<void> {
    await this.answering;
  }

  /** Ignores that an action has taken too long if the user had to answer a dialog. */
  async unlessAnswering(action: Promise<unknown>): Promise<void> {
    this.hasRefused = false;
    await action.catch((error) => {
      if (!this.answering) throw error;
      return this.answering;
    });
  }

  private async enter(tab: Page): Promise<Page> {
    if (!this.page) this.knownPauses = this.user.run.pauses;
    tab.on('dialog', (dialog) => {
      this.answering = this.answer(dialog, tab.url()).finally(() => {
        this.answering = null;
      });
    });
    this.tabs.push(tab);
    this.page = tab;
    // Some tabs close again at once.
    await watchDownloads(tab, this.note).catch(() => {});
    return tab;
  }

  private async answer(dialog: Dialog, address: string): Promise<void> {
    const message = dialog.message();
    const isQuestion = dialog.type() === 'confirm' || dialog.type() === 'prompt';
    // Some pages ask until they get what they want.
    const isAgreed = !isQuestion || (!this.hasRefused && (await this.agrees(address, message)));
    if (!isAgreed) this.hasRefused = true;
    const reply = isAgreed ? 'OK' : 'Cancel, because the user refused it';
    this.note(`The page said: "${message}". It was answered with ${reply}.`);
    await (isAgreed ? dialog.accept(dialog.defaultValue()) : dialog.dismiss()).catch(() => {});
  }

  private agrees(address: string, message: string): Promise<boolean> {
    const { permissions, asker } = this.user;
    return permissions.obtain(approvalToConfirm(address, message), asker).then(
      () => true,
      () => false,
    );
  }
}
