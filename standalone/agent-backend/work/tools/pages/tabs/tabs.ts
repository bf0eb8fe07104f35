import type { Page, Target } from 'puppeteer-core';
import type { Asker, Run } from '../../../../runs/run.ts';
import type { Permissions } from '../../../approvals/permissions.ts';
import type { OutsideWords } from '../../../said/outside-words.ts';
import type { MadeFiles } from '../../agents-own-files.ts';
import type { Browsers } from '../../browsers/browsers.ts';
import type { LeftTabs, SessionPages } from '../../browsers/left-tabs.ts';
import { OwnPages } from '../../browsers/local-pages/held-back-requests.ts';
import type { ToolUse } from '../../tool.ts';
import { giveUpSilent, watchRequests } from '../waiting/until-loaded.ts';
import { watchWork } from '../waiting/until-still.ts';
import { PageDialogs } from './dialogs.ts';
import { Downloads } from './downloads.ts';
import { OpenedTabs } from './new-tabs.ts';

const TAKEN_OVER =
  'The user made you wait, and may have used the browser meanwhile. Go on from what is there now.';
const UNWATCHED =
  'A tab was closed, because the browser does not tell what its page loads from other sites.';
const STILL_LOADING = 'A new tab is still loading. read_page shows it when it is there.';
const MOST_NOTES = 10;

interface TabUser {
  run: Pick<Run, 'pauses'>;
  /** Whether the agent's tabs close with its task. Otherwise, the session's next task goes on there. */
  isWatched: boolean;
  session: SessionPages;
  browsers: Browsers;
  permissions: Permissions;
  asker: Asker;
  outsideWords: OutsideWords;
  /** Receives the files that the browser saves. */
  savedFiles: MadeFiles;
}

/** An agent's tabs: the first one, and those that were opened from them. */
export class PageTabs {
  /** The tab in use. */
  private page: Page | null = null;
  private tabs: Page[] = [];
  private told: string[] = [];
  /** Resolves when the tabs of the last task are in use again. */
  private resuming: Promise<void> | null = null;
  /** Those after which the agent has used a page. */
  private knownPauses;

  readonly openedTabs = new OpenedTabs();
  readonly downloads: Downloads;
  readonly ownPages: OwnPages;
  readonly dialogs: PageDialogs;

  constructor(private readonly user: TabUser) {
    this.ownPages = new OwnPages(user, this.note);
    this.downloads = new Downloads(this.openedTabs, user.browsers, user.savedFiles, this.note);
    this.dialogs = new PageDialogs(user, this.note);
    this.knownPauses = user.run.pauses;
    user.browsers.beforeLeaving(() => {
      this.dialogs.leave(this.tabs);
      return this.ownPages.leave();
    });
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
    this.noteLoss();
    throw this.failure('No page is open. Use open_page.');
  }

  /** Returns the page in use, or else a new one. */
  async take(how: ToolUse): Promise<Page> {
    await this.resume();
    if (this.current) return this.current;
    this.noteLoss();
    const { browsers, session } = this.user;
    await this.enter(await browsers.take(how, session.left?.used));
    return this.opened();
  }

  /** Call this before anything else: the agent goes on in the tabs that the last task has left. */
  async resume(): Promise<void> {
    this.resuming ??= this.enterLeft();
    await this.resuming;
  }

  /** Call this after each action: the session's next task goes on from here. */
  keep(): void {
    const { current: used } = this;
    const { isWatched, browsers, session } = this.user;
    if (!used || isWatched) return;
    session.leave({ ...browsers.placeOf(this.tabs, used), address: used.url() });
  }

  /** The tabs of the last task, or as they were after the agent's last action. */
  private get left(): LeftTabs | undefined {
    return this.user.isWatched ? undefined : this.user.session.left;
  }

  private async enterLeft(): Promise<void> {
    const { left } = this;
    if (!left) return;
    const { tabs, used } = await this.user.browsers.find(left);
    for (const tab of tabs) await this.enter(tab);
    if (used) this.page = used;
    else this.noteLoss();
  }

  private noteLoss(): void {
    const { left } = this;
    if (!left) return;
    const loss = `The page ${left.address} is gone, and with it whatever was filled in there.`;
    if (!this.told.includes(loss)) this.note(loss);
  }

  async enterNew(): Promise<void> {
    if (await this.openedTabs.areLoading()) this.note(STILL_LOADING);
    const all = this.current?.browser().targets() ?? [];
    for (const opened of all.filter((one) => this.isNew(one))) {
      const tab = await opened.page().catch(() => null);
      if (tab) await this.enter(tab);
    }
  }

  private isNew(one: Target): boolean {
    const known = new Set<Target | undefined>(this.tabs.map((tab) => tab.target()));
    return known.has(one.opener()) && !known.has(one);
  }

  /** Goes on in the tab with this number. */
  async change(number: number): Promise<void> {
    await this.resume();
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

  private async enter(tab: Page): Promise<void> {
    if (!this.page) this.knownPauses = this.user.run.pauses;
    watchRequests(tab);
    giveUpSilent(tab, (address) =>
      this.note(`${address} didn't answer for two minutes, so it was given up.`),
    );
    this.dialogs.watch(tab);
    this.tabs.push(tab);
    this.page = tab;
    await Promise.all([
      // The browser may be ending.
      this.openedTabs.watch(tab).catch(() => {}),
      this.downloads.watch(tab).catch(() => {}),
      watchWork(tab).catch(() => {}),
      this.ownPages.watch(tab).catch(() => this.closeUnwatched(tab)),
      // In the user's own browser, they and other agents use tabs, too. Clicks in those behind would never end.
      !this.user.browsers.hasViews(tab.browser()) && tab.emulateFocusedPage(true).catch(() => {}),
    ]);
  }

  /** The page of an unwatched tab could tell other sites anything. */
  private async closeUnwatched(tab: Page): Promise<void> {
    const wasOpen = await tab.close().then(
      () => true,
      () => false,
    );
    if (wasOpen) this.note(UNWATCHED);
  }
}
