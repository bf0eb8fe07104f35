import { EventEmitter } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, Page } from 'puppeteer-core';
import { controlOf, idOf } from '../../browsers/browsers.ts';
import type { FullFrame } from '../reading/unheard-by-screen-readers.ts';

/** How long a new tab gets to show a page, or to close. */
const ARRIVAL_LIMIT_MS = 10_000;
const STEP_MS = 100;

/**
 * The tabs that an agent's pages open. Puppeteer knows them when they show a page, and some get a file instead.
 * "opened" comes at once for both, and also for files that come without a tab.
 */
export class OpenedTabs extends EventEmitter<{ opened: [] }> {
  private readonly tabs: Page[] = [];
  private readonly browsers = new Set<Browser>();
  /** The ids of those that are still open. */
  private readonly opened = new Set<string>();
  private readonly late = new Set<string>();

  /** Call this for each tab that the agent uses. */
  async watch(tab: Page): Promise<void> {
    this.tabs.push(tab);
    const browser = tab.browser();
    if (this.browsers.has(browser)) return;
    this.browsers.add(browser);
    const session = await controlOf(browser);
    session.on('Target.targetCreated', ({ targetInfo: { targetId, openerId = '' } }) => {
      if (!this.hasFrame(openerId)) return;
      this.opened.add(targetId);
      this.emit('opened');
    });
    session.on('Target.targetDestroyed', ({ targetId }) => this.opened.delete(targetId));
    await session.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
  }

  /** Whether the frame is in one of the agent's tabs, or in one that they have opened. */
  hasFrame(id: string): boolean {
    const frames = this.tabs.flatMap((tab) => tab.frames()) as FullFrame[];
    // A tab has the same id as its main frame.
    return this.opened.has(id) || frames.some((frame) => frame._id === id);
  }

  /** Waits a little for those that are still empty, but only once for each. Returns whether any is left. */
  async areLoading(): Promise<boolean> {
    const limit = performance.now() + ARRIVAL_LIMIT_MS;
    const isAwaited = () => this.empty.some((id) => !this.late.has(id));
    while (isAwaited() && performance.now() < limit) await sleep(STEP_MS);
    for (const id of this.empty) this.late.add(id);
    return this.empty.length > 0;
  }

  private get empty(): string[] {
    const known = new Set([...this.browsers].flatMap((one) => one.targets()).map(idOf));
    return [...this.opened].filter((id) => !known.has(id));
  }
}
