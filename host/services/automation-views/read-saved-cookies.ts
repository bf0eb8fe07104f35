import { readFile } from 'node:fs/promises';
import type { Log } from '#host/log.ts';
import type { BrowserCookie } from '#host/platform/index.ts';

/** Reads the cookies of the sites that the user signed in to for the agents. */
export async function readSavedCookies(file: string, log: Log): Promise<BrowserCookie[]> {
  try {
    const saved: unknown = JSON.parse(await readFile(file, 'utf8'));
    if (Array.isArray(saved)) return saved.filter(isCookie);
    log.warn(`[PROJECT BROWSER] ${file} holds no list of cookies`);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // A parser's message would quote part of the file.
    const reason = code ?? 'not JSON';
    if (code !== 'ENOENT') log.warn(`[PROJECT BROWSER] ${file} can't be read: ${reason}`);
  }
  return [];
}

function isCookie(value: unknown): value is BrowserCookie {
  const { name, value: content } = (value ?? {}) as Partial<BrowserCookie>;
  return typeof name === 'string' && typeof content === 'string';
}
