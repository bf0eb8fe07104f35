import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { CDPSession, Protocol } from 'puppeteer-core';
import { localFilePath } from '#bridge/local-file-address.ts';
import { whenFree } from '#disk/when-free.ts';
import { fill, texts, toldOf } from '#host/texts/index.ts';
import type { DrawnLayer } from './drawn-over-page/contract.ts';
import { listPlaces } from './drawn-over-page/places.ts';
import type { PageRequests } from './page-requests.ts';

interface DownloadOptions extends Partial<PageRequests> {
  /** Holds files until the user has chosen where to save them. Emptied at each start. */
  folder: string;
  /** Throws while no window is open. */
  layer(): Pick<DrawnLayer, 'ask' | 'chooseSavePath'>;
  /**
   * Returns null if the user hasn't asked for the file: a script could ask without end, and nothing else
   * in the window could be used. Otherwise the signal fires when the frame's document is left.
   */
  claim(frameId: string): Promise<AbortSignal | null>;
}

/** Asks where to save each file that a browser downloads. `control` is the browser's own session. */
export async function askWhereToSave(
  control: CDPSession,
  { folder, layer, claim, findLocalFile }: DownloadOptions,
): Promise<void> {
  const ends = new Map<string, (isComplete: boolean) => void>();
  let lastFolder: string | undefined;
  /** One question at a time. */
  let answered: Promise<unknown> = Promise.resolve();

  async function choosePath(fileName: string, left: AbortSignal): Promise<string | null> {
    lastFolder ??= (await listPlaces()).find(({ name }) => name === texts.downloads)?.path;
    const dialog = { title: texts.saveFile, action: texts.save, startIn: lastFolder, fileName };
    const path = await layer().chooseSavePath(dialog, left);
    if (path) lastFolder = dirname(path);
    return path;
  }

  /** It may have finished already. */
  const cancel = (guid: string) => control.send('Browser.cancelDownload', { guid }).catch(() => {});

  async function readLocalFile(address: string, waiting: string): Promise<void> {
    const answer = await fetch(address);
    if (!answer.ok || !answer.body) throw new Error(texts.downloadInterrupted);
    await mkdir(folder, { recursive: true });
    await writeFile(waiting, answer.body);
  }

  async function save(download: Protocol.Browser.DownloadWillBeginEvent): Promise<void> {
    const { frameId, guid, url, suggestedFilename } = download;
    const waiting = join(folder, guid);
    const ended = new Promise<boolean>((resolve) => ends.set(guid, resolve));
    // The host doesn't get to answer Chromium's requests for downloads.
    const localFile = await findLocalFile?.(url).catch(() => null);
    const fileName = localFile ? basename(localFilePath(url) ?? '') : suggestedFilename;
    try {
      const left = await claim(frameId).catch(() => null);
      if (!left) return await cancel(guid);
      const choice = answered.then(() => choosePath(fileName, left)).catch(() => null);
      answered = choice;
      const path = await choice;
      if (!path) return await cancel(guid);
      if (localFile) await readLocalFile(localFile, waiting);
      else if (!(await ended)) throw new Error(texts.downloadInterrupted);
      await move(waiting, path);
    } catch (error) {
      const message = fill(texts.notSaved, fileName);
      const detail = toldOf(error);
      await layer().ask({ title: texts.saveFile, message, detail, buttons: [texts.ok] });
    } finally {
      ends.delete(guid);
      await rm(waiting, { force: true });
    }
  }

  control.on('Browser.downloadWillBegin', (download) => {
    // The window may close in the meantime.
    save(download).catch(() => {});
  });
  control.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state !== 'inProgress') ends.get(guid)?.(state === 'completed');
  });
  await rm(folder, { recursive: true, force: true });
  await control.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  });
}

async function move(from: string, to: string): Promise<void> {
  try {
    await whenFree(to, () => rename(from, to));
  } catch (error) {
    // The place may be on another drive.
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    const copy = join(dirname(to), `.${randomUUID()}.tmp`);
    try {
      await copyFile(from, copy);
      await whenFree(to, () => rename(copy, to));
    } finally {
      await rm(copy, { force: true });
    }
  }
}
