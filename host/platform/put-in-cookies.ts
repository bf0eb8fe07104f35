import type { CDPSession } from 'puppeteer-core';
import type { BrowserCookie } from './views.ts';

export async function putInCookies(control: CDPSession, cookies: BrowserCookie[]): Promise<void> {
  // One by one: a single bad one would keep out all.
  await Promise.allSettled(
    cookies.map((cookie) => control.send('Storage.setCookies', { cookies: [cookie] })),
  );
}

/** Returns the cookies that the browser forgets when it ends. */
export async function readSessionCookies(control: CDPSession): Promise<BrowserCookie[]> {
  const { cookies } = await control.send('Storage.getCookies');
  return cookies.filter(({ session }) => session);
}
