import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { checkWritable } from '#disk/whole-file.ts';
import type { Log } from '#host/log.ts';
import type { AppWindow, WindowOptions } from '#host/platform/index.ts';
import { fill, texts } from '#host/texts/index.ts';
import { EMPTY_PAGE } from './page-files.ts';

/** More than the browser writes while it opens a profile. */
const ROOM_BYTES = 8 * 1024 * 1024;
/** On Linux, temporary files may be on the same disk, but these are in memory. */
const ELSEWHERE = process.platform === 'linux' ? '/dev/shm' : tmpdir();

type ApartOptions = Pick<
  WindowOptions,
  'profileFolder' | 'onCall' | 'onCloseRequested' | 'onPageLost'
>;

interface RoomOptions {
  /** Holds the browser's profile. */
  folder: string;
  log: Log;
  /** Opens a window for a question alone. Returns null if the user has closed it right away. */
  openWindow(apart: ApartOptions): Promise<AppWindow | null>;
}

/**
 * Lets the user make room on a full disk before the browser opens its profile. It would replace what
 * it can't open there, and with it the user's session, drafts and tabs. Returns false if they give up.
 */
export async function waitForRoom({ folder, log, openWindow }: RoomOptions): Promise<boolean> {
  async function hasRoom(): Promise<boolean> {
    try {
      await checkWritable(folder, ROOM_BYTES);
      return true;
    } catch (error) {
      log.error(`[WINDOW] ${(error as Error).message}`);
      return false;
    }
  }

  if (await hasRoom()) return true;
  const profileFolder = await mkdtemp(join(ELSEWHERE, 'quelix-question-'));
  try {
    let pagePainted = () => {};
    const painted = new Promise<void>((resolve) => {
      pagePainted = resolve;
    });
    const window = await openWindow({
      profileFolder,
      onCall: async (name) => name === 'page-painted' && pagePainted(),
      onCloseRequested: () => void window?.close(),
      onPageLost() {},
    });
    await window?.load(EMPTY_PAGE);
    await Promise.race([painted, window?.closed]);
    let answer: number | null | undefined;
    do {
      const question = {
        title: texts.cannotSaveTitle,
        message: fill(texts.cannotSaveMessage, folder),
        detail: texts.makeRoomDetail,
        buttons: [texts.tryAgain, texts.quit],
      };
      // It fails when the user closes the window.
      answer = await window?.ask(question).catch(() => null);
    } while (answer === 0 && !(await hasRoom()));
    await window?.close();
    return answer === 0;
  } finally {
    await rm(profileFolder, { recursive: true, force: true, maxRetries: 5 });
  }
}
