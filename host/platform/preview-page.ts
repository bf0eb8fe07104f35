import { setTimeout as delay } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import type { PreviewViewEvent, PreviewViewState, PreviewViewStep } from '#bridge/preview-view.ts';
import { fill, texts } from '#host/texts/index.ts';
import type { SurfacePlace } from './drawn-over-page/views/surface-contract.ts';
import { ignoreGone } from './ignore-gone.ts';
import { PaintedView, type ViewWindow } from './views/painted-view.ts';
import type { Screens } from './views/screens.ts';

const HISTORY_PAUSE_MS = 50;

export interface PreviewPageOptions {
  /** The session of the page's browser. */
  control: CDPSession;
  screens: Screens;
  userAgent: string;
  /** Returns the open window, if any. */
  window(): ViewWindow | null;
  /** The user has chosen an address, or pressed something in a page. */
  onUserAct(): void;
}

/** One page of the user's own browsing. */
export class PreviewPage {
  /** As the document last reported it. */
  private title: string | undefined;
  private onEvent: (event: PreviewViewEvent) => void = () => {};
  private readonly picture: PaintedView;
  private isLoading = true;
  private isShown = false;

  constructor(
    private readonly session: CDPSession,
    /** Also the id of the page's top frame. */
    readonly targetId: string,
    private readonly options: PreviewPageOptions,
  ) {
    const { control, screens, window, onUserAct } = options;
    this.picture = new PaintedView({
      control,
      session,
      targetId,
      screens,
      window,
      onPress: onUserAct,
      onTitle: (title) => {
        this.title = title;
        this.onEvent('title-changed');
      },
    });
  }

  async start(onEvent: (event: PreviewViewEvent) => void): Promise<void> {
    this.onEvent = onEvent;
    const { session, targetId } = this;
    const onLoading = (isLoading: boolean) => (frame: { frameId: string }) => {
      if (frame.frameId !== targetId) return;
      this.isLoading = isLoading;
      onEvent(isLoading ? 'loading-started' : 'loading-stopped');
    };
    session.on('Page.frameStartedLoading', onLoading(true));
    session.on('Page.frameStoppedLoading', onLoading(false));
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      this.title = undefined;
      onEvent('navigated');
    });
    session.on('Page.navigatedWithinDocument', ({ frameId }) => {
      if (frameId === targetId) onEvent('navigated-in-page');
    });
    session.on('Page.domContentEventFired', () => onEvent('document-ready'));
    await Promise.all([
      this.picture.start(),
      session.send('Emulation.setUserAgentOverride', { userAgent: this.options.userAgent }),
    ]);
  }

  async readState(): Promise<PreviewViewState> {
    const { entries, current } = await this.readHistory();
    const entry = entries[current];
    const { url = '' } = entry ?? {};
    // The history misses what a page calls itself later.
    const title = this.title ?? entry?.title ?? '';
    return {
      url,
      // Chromium uses the address as the title of a page that has none.
      title: url.includes(title) ? '' : title,
      // Read last, so that a slow answer can't bring back an old state.
      isLoading: this.isLoading,
      canGoBack: current > 0,
      canGoForward: current < entries.length - 1,
    };
  }

  async load(url: string): Promise<void> {
    this.options.onUserAct();
    const { errorText } = await this.session.send('Page.navigate', { url });
    // Aborted: the address was a download, or the user has already gone elsewhere.
    if (!errorText || errorText === 'net::ERR_ABORTED') return;
    throw new Error(`${fill(texts.unreadable, url)} (${errorText.replace('net::', '')})`);
  }

  /** Returns false when there is nowhere to go in that direction. */
  async go(step: PreviewViewStep): Promise<boolean> {
    this.options.onUserAct();
    if (step === 'reload') {
      await this.session.send('Page.reload');
      return true;
    }
    const { entries, current } = await this.readHistory();
    const entry = entries[current + (step === 'back' ? -1 : 1)];
    if (entry) await this.session.send('Page.navigateToHistoryEntry', { entryId: entry.id });
    return entry !== undefined;
  }

  /** Hides the page when `place` is null. */
  place(place: SurfacePlace | null): void {
    const wasShown = this.isShown;
    this.isShown = place !== null;
    if (!place) {
      if (wasShown) ignoreGone(this.picture.hide());
    } else ignoreGone(wasShown ? this.picture.move(place) : this.picture.show(place));
  }

  close(): void {
    this.place(null);
    ignoreGone(this.options.control.send('Target.closeTarget', { targetId: this.targetId }));
  }

  /** Leaves out the blank page that every view starts with. */
  private async readHistory() {
    const read = () => this.session.send('Page.getNavigationHistory');
    // Chromium has none for a moment while a page changes its process.
    const { entries, currentIndex } = await read().catch(() => delay(HISTORY_PAUSE_MS).then(read));
    const start = entries[0]?.url === 'about:blank' ? 1 : 0;
    return { entries: entries.slice(start), current: currentIndex - start };
  }
}
