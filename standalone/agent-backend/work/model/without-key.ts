/** Shorter ones may also be a part of ordinary words. */
const SHORTEST_KEY = 8;

/** For what services say: some repeat the key that they refuse. */
export function withoutKey(text: string, key: string | undefined): string {
  return key && key.length >= SHORTEST_KEY ? text.replaceAll(key, '…') : text;
}
