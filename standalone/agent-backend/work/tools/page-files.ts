import type { Page } from 'puppeteer-core';
import { keepResult } from './kept-result.ts';

/** Calls `tell` for each file that the browser saves instead of showing it on the page. */
export async function watchDownloads(open: Page, tell: (told: string) => void): Promise<void> {
  const session = await open.createCDPSession();
  // The browser also tells about the downloads of other pages.
  const own = new Map<string, string>();
  session.on('Page.downloadWillBegin', ({ guid, suggestedFilename }) => {
    own.set(guid, suggestedFilename);
  });
  session.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
    const name = own.get(guid);
    if (state !== 'completed' || name === undefined) return;
    // Not all browsers say where it is.
    tell(`The browser has saved a file: ${filePath || `${name}, in its folder for downloads`}`);
  });
  await session.send('Page.enable');
  await session.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
}

/** If the page is a PDF, which has no text for agents, keeps it in `folder` and returns its path. */
export async function keepPdf(open: Page, folder: string): Promise<string | null> {
  const address = await open.evaluate(async () => {
    if (document.contentType !== 'application/pdf') return null;
    const content = await (await fetch(location.href)).blob();
    return new Promise<string>((resolve) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result));
      reader.readAsDataURL(content);
    });
  });
  if (!address) return null;
  const bytes = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
  return keepResult(folder, bytes, '.pdf');
}
