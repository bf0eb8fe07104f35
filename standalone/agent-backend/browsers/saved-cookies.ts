import type { Protocol } from 'puppeteer-core';
import type { CookieDomain } from '#api/backend.ts';
import { noteDeletion } from '#browsers/deleted-cookies.ts';
import { removeDamagedCopies, setDamagedAside } from '#disk/damaged-copy.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';

export type Cookie = Protocol.Network.Cookie;

/** The cookies of the sites that the user signed in to for the agents. */
export class SavedCookies {
  constructor(private readonly file: string) {}

  async read(): Promise<Cookie[]> {
    const text = (await readTextIfAny(this.file)) ?? '[]';
    try {
      const saved: unknown = JSON.parse(text);
      if (Array.isArray(saved)) return saved;
    } catch {
      // The parser's error would quote part of the file.
    }
    console.error('The file of saved cookies is damaged');
    setDamagedAside(this.file);
    return [];
  }

  write(cookies: Cookie[]): Promise<void> {
    return writeWholeFile(this.file, JSON.stringify(cookies));
  }

  /** Browsers that keep their profile learn from this what to delete there. */
  noteDeletion(domain: string | null): Promise<void> {
    // They may hold the deleted cookies, too.
    removeDamagedCopies(this.file);
    return noteDeletion(this.file, domain);
  }

  async count(): Promise<CookieDomain[]> {
    const counts = new Map<string, number>();
    for (const { domain } of await this.read()) counts.set(domain, (counts.get(domain) ?? 0) + 1);
    return [...counts].map(([domain, cookie_count]) => ({ domain, cookie_count }));
  }
}
