import { randomBytes } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import type { CdpBrowserEntry } from '#bridge/records.ts';

export function createEntry(browser: Omit<CdpBrowserEntry, 'id' | 'addedAt'>): CdpBrowserEntry {
  const addedAt = Date.now();
  const letters = Array.from(randomBytes(9), (byte) => (byte % 36).toString(36)).join('');
  return { id: `cdp-${addedAt}-${letters}`, ...browser, addedAt };
}

export function isPort(port: unknown): port is number {
  return Number.isInteger(port) && Number(port) > 0 && Number(port) < 65_536;
}

/**
 * The browsers that were there when the application ended; it no longer knows which of them it had
 * launched. A file that can't be understood is kept aside.
 */
export async function readEntries(file: string): Promise<CdpBrowserEntry[]> {
  try {
    const entries: CdpBrowserEntry[] = JSON.parse(await readFile(file, 'utf8'));
    if (!entries.every(({ id, port }) => typeof id === 'string' && isPort(port))) {
      throw new Error('An entry has no id or port');
    }
    return entries.map((entry) => ({ ...entry, isExternal: true }));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    const aside = `${file}.unreadable-${Date.now()}`;
    await rename(file, aside);
    throw new Error(`The list was unreadable and lies in ${aside} now`, { cause: error });
  }
}
