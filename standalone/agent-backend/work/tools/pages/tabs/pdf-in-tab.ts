import type { Page } from 'puppeteer-core';
import { keepResult } from '../../long-results.ts';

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
