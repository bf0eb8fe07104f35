/** Shorter ones may also be a part of ordinary words. */
const SHORTEST_KEY = 8;

/** Removes the key from a service's messages: some repeat the one that they refuse. */
export function withoutKey(text: string, key: string | undefined): string {
  return key && key.length >= SHORTEST_KEY ? text.replaceAll(key, '…') : text;
}
