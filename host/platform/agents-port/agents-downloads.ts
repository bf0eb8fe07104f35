import { rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { CDPSession } from 'puppeteer-core';
import { reserveName } from '#disk/free-name.ts';
import { findOwnFolder } from '#disk/own-folders.ts';

/** Returns where a download is, once it has been saved. The ids are the browser's. */
export type FindDownload = (id: string) => Promise<string | null>;

/**
 * Saves all that agents download in the user's own folder for that. By itself, a browser without a window
 * would wait for ever for somebody to allow what comes without encryption. `control` is the browser's own
 * session.
 */
export async function saveDownloads(control: CDPSession): Promise<FindDownload> {
  const begun = new Map<string, { name: string; end(path: string | null): void }>();
  const paths = new Map<string, Promise<string | null>>();
  control.on('Browser.downloadWillBegin', ({ guid, suggestedFilename: name }) => {
    paths.set(guid, new Promise((end) => begun.set(guid, { name, end })));
  });
  control.on('Browser.downloadProgress', async ({ guid, state, filePath }) => {
    const download = begun.get(guid);
    if (!download || state === 'inProgress') return;
    begun.delete(guid);
    const isThere = state === 'completed' && filePath;
    download.end(isThere ? await giveName(filePath, download.name).catch(() => filePath) : null);
  });
  await control.send('Browser.setDownloadBehavior', {
    // Under their own names, files would replace others.
    behavior: 'allowAndName',
    downloadPath: await findOwnFolder('DOWNLOAD'),
    eventsEnabled: true,
  });
  return async (id) => (await paths.get(id)) ?? null;
}

async function giveName(path: string, name: string): Promise<string> {
  const named = await reserveName(dirname(path), name);
  await rename(path, named);
  return named;
}
