import type { CDPSession } from 'puppeteer-core';
import { catchUpOnDeletions } from '#browsers/deleted-cookies.ts';
import type { BrowserCookie } from './views.ts';

export async function putInCookies(control: CDPSession, cookies: BrowserCookie[]): Promise<void> {
  // One by one: a single bad one would keep out all.
  await Promise.allSettled(
    cookies.map((cookie) => control.send('Storage.setCookies', { cookies: [cookie] })),
  );
}

/** Deletes what the user has deleted from the saved cookies since this profile was last used. */
export function dropDeletedCookies(
  control: CDPSession,
  savedCookies: string,
  profileFolder: string,
): Promise<void> {
  return catchUpOnDeletions(savedCookies, profileFolder, async (isDeleted) => {
    const { cookies } = await control.send('Storage.getCookies');
    const deleted = cookies.filter(({ domain }) => isDeleted(domain));
    // An expired cookie takes the place of the one with its name, and is gone at once.
    await putInCookies(
      control,
      deleted.map((cookie) => ({ ...cookie, expires: 1 })),
    );
  });
}

/** Returns the cookies that the browser forgets when it ends. */
export async function readSessionCookies(control: CDPSession): Promise<BrowserCookie[]> {
  const { cookies } = await control.send('Storage.getCookies');
  return cookies.filter(({ session }) => session);
}
