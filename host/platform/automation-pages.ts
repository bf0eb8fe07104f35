import type { CDPSession } from 'puppeteer-core';
import type { SurfacePlace } from './drawn-over-page/views/surface-contract.ts';
import { ignoreGone } from './ignore-gone.ts';
import { PaintedView, type ViewWindow } from './views/painted-view.ts';
import type { Screens } from './views/screens.ts';
import type { AutomationViewEvents } from './views.ts';

/** Agents that follow many links leave a window open for each. */
const MOST_PAGES = 10;

interface AutomationPage {
  session: CDPSession;
  targetId: string;
  address: string;
  picture: PaintedView;
}

interface AutomationPagesOptions {
  /** The session of the pages' browser. */
  control: CDPSession;
  screens: Screens;
  /** Returns the open window, if any. */
  window(): ViewWindow | null;
  events: AutomationViewEvents;
}

/**
 * The pages of one view of the agents' browser. A page opened by another one, for example to choose
 * something for it, covers it until it closes, or until an agent goes back to the other.
 */
export class AutomationPages {
  /** The last one is shown. */
  private pages: AutomationPage[] = [];
  private place: SurfacePlace | null = null;

  constructor(private readonly options: AutomationPagesOptions) {}

  get last(): AutomationPage | undefined {
    return this.pages.at(-1);
  }

  get targetIds(): string[] {
    return this.pages.map(({ targetId }) => targetId);
  }

  async add(session: CDPSession, targetId: string, address: string): Promise<void> {
    const picture = new PaintedView({ ...this.options, session, targetId });
    const page: AutomationPage = { session, targetId, address, picture };
    const navigated = (next: string) => {
      page.address = next;
      if (page === this.last) this.options.events.onNavigated(next);
    };
    session.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId) navigated(frame.url + (frame.urlFragment ?? ''));
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === targetId) navigated(url);
    });
    session.on('Inspector.targetCrashed', () => {
      this.remove(session.id());
      this.closePage(targetId);
    });
    const covered = this.last;
    this.pages.push(page);
    if (covered) ignoreGone(covered.picture.hide());
    // The first one often waits for what is chosen in the others.
    if (this.pages.length > MOST_PAGES) this.closePage(this.pages[1]?.targetId);
    await Promise.all([picture.start(), session.send('Inspector.enable')]);
    if (covered) this.paintLast();
  }

  /** Call when a page's session has ended. The view goes with its last page. */
  remove(sessionId: string): void {
    const gone = this.pages.find(({ session }) => session.id() === sessionId);
    if (!gone) return;
    const wasLast = gone === this.last;
    this.pages = this.pages.filter((page) => page !== gone);
    ignoreGone(gone.picture.hide());
    if (!this.last) this.options.events.onGone();
    else if (wasLast) this.showLast();
  }

  /** Call when the browser has ended. */
  end(): void {
    if (this.takeAll().length > 0) this.options.events.onGone();
  }

  /** Call when an agent goes to one of the pages. */
  bringToFront(targetId: string): void {
    const page = this.pages.find((one) => one.targetId === targetId);
    const { last } = this;
    if (!page || page === last) return;
    this.pages = [...this.pages.filter((one) => one !== page), page];
    if (last) ignoreGone(last.picture.hide());
    this.showLast();
  }

  async show(place: SurfacePlace): Promise<void> {
    this.place = place;
    await this.last?.picture.show(place);
  }

  async move(place: SurfacePlace): Promise<void> {
    if (!this.place) return;
    this.place = place;
    await this.last?.picture.move(place);
  }

  async hide(): Promise<void> {
    this.place = null;
    await this.last?.picture.hide();
  }

  /** Also deletes the browser's cache. */
  async close(): Promise<void> {
    const pages = this.takeAll();
    await pages[0]?.session.send('Network.clearBrowserCache');
    const { control } = this.options;
    await Promise.all(
      pages.map(({ targetId }) => control.send('Target.closeTarget', { targetId })),
    );
  }

  private closePage(targetId = ''): void {
    ignoreGone(this.options.control.send('Target.closeTarget', { targetId }));
  }

  private takeAll(): AutomationPage[] {
    const { pages } = this;
    this.pages = [];
    // A hanging page doesn't answer.
    for (const { picture } of pages) ignoreGone(picture.hide());
    return pages;
  }

  private showLast(): void {
    this.paintLast();
    if (this.last) this.options.events.onNavigated(this.last.address);
  }

  private paintLast(): void {
    if (this.last && this.place) ignoreGone(this.last.picture.show(this.place));
  }
}
