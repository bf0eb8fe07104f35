import { randomBytes } from 'node:crypto';
import { rename } from 'node:fs/promises';
import type { PoolBrowser } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { readTextIfAny } from '#disk/whole-file.ts';

export function createEntry(browser: Omit<PoolBrowser, 'id' | 'addedAt'>): PoolBrowser {
  const addedAt = Date.now();
  const letters = Array.from(randomBytes(9), (byte) => (byte % 36).toString(36)).join('');
  return { id: `cdp-${addedAt}-${letters}`, ...browser, addedAt };
}

export function ownedBy(account: AccountId, browsers: PoolBrowser[]): PoolBrowser[] {
  return browsers.filter((browser) => (browser.account ?? null) === account);
}

export function isPort(port: unknown): port is number {
  return Number.isInteger(port) && Number(port) > 0 && Number(port) < 65_536;
}

export async function readEntries(file: string): Promise<PoolBrowser[]> {
  const text = await readTextIfAny(file);
  if (text === null) return [];
  const entries: PoolBrowser[] = JSON.parse(text);
  if (!entries.every(({ id, port }) => typeof id === 'string' && isPort(port))) {
    throw new Error('An entry has no id or port');
  }
  return entries;
}

/**
 * Returns the browsers that were listed when the application ended. They all count as external,
 * because the application no longer knows which of them it had launched. An unreadable file is
 * renamed, not deleted.
 */
export async function takeUpEntries(file: string): Promise<PoolBrowser[]> {
  try {
    return (await readEntries(file)).map((entry) => ({ ...entry, isExternal: true }));
  } catch (error) {
    const aside = `${file}.unreadable-${Date.now()}`;
    await rename(file, aside);
    throw new Error(`The list was unreadable and lies in ${aside} now`, { cause: error });
  }
}
