import { setTimeout as sleep } from 'node:timers/promises';
import type { Browser, Page } from 'puppeteer-core';
import { realPlace } from '#disk/inside.ts';
import type { MadeFiles } from '../../agents-own-files.ts';
import { type Browsers, controlOf } from '../../browsers/browsers.ts';
import type { OpenedTabs } from './new-tabs.ts';

/** Small files are there by then. */
const ARRIVAL_LIMIT_MS = 2000;
const STEP_MS = 100;
const HELD_BACK =
  'The browser holds a file back until the user allows it there, in the list of downloads:';

interface Download {
  name: string;
  /** Whether all of it has come, so that the browser itself must be holding it back. */
  isWhole: boolean;
}

/** Tells an agent about the files that the browser saves instead of showing them on its pages. */
export class Downloads {
  /** The files that the agent knows nothing of yet. */
  private readonly coming = new Set<Download>();
  private readonly watched = new Set<Browser>();

  constructor(
    private readonly tabs: OpenedTabs,
    private readonly browsers: Browsers,
    /** Receives the files that were saved. */
    private readonly saved: MadeFiles,
    private readonly note: (told: string) => void,
  ) {}

  async watch(tab: Page): Promise<void> {
    const browser = tab.browser();
    if (this.watched.has(browser)) return;
    this.watched.add(browser);
    const hasViews = this.browsers.hasViews(browser);
    const session = await controlOf(browser);
    const own = new Map<string, Download>();
    session.on('Browser.downloadWillBegin', ({ guid, frameId, suggestedFilename: name }) => {
      // The browser tells about all pages.
      if (!this.tabs.hasFrame(frameId)) return;
      const download = { name, isWhole: false };
      own.set(guid, download);
      this.coming.add(download);
      this.tabs.emit('opened');
    });
    session.on('Browser.downloadProgress', async (event) => {
      const { guid, state, filePath, receivedBytes, totalBytes } = event;
      const download = own.get(guid);
      if (!download) return;
      download.isWhole = receivedBytes > 0 && receivedBytes >= totalBytes;
      if (state === 'inProgress') return;
      own.delete(guid);
      if (state === 'completed') {
        const path = hasViews ? await this.browsers.findDownload(guid) : filePath;
        if (path) await this.saved.add(await realPlace(path)).catch(console.error);
        // Not all browsers say where the file is.
        const place = path || `${download.name}, in its folder for downloads`;
        this.note(`The browser has saved a file: ${place}`);
      }
      this.coming.delete(download);
    });
    // In their own browsers, the users' settings hold. In the agents', the host saves the files.
    const events = { behavior: 'default', eventsEnabled: true } as const;
    if (!hasViews) await session.send('Browser.setDownloadBehavior', events);
  }

  /** Waits a little for files that are coming, and tells about those that aren't there then. */
  async arrived(): Promise<void> {
    const limit = performance.now() + ARRIVAL_LIMIT_MS;
    while (this.coming.size > 0 && performance.now() < limit) await sleep(STEP_MS);
    for (const { name, isWhole } of this.coming) {
      this.note(isWhole ? `${HELD_BACK} ${name}` : `The browser is still loading a file: ${name}`);
    }
    this.coming.clear();
  }
}
