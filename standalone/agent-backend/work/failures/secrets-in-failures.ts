/** A shorter key could also be part of an ordinary word. */
const SHORTEST_KEY = 8;

/** Removes the key from a service's message. Some repeat the key that they refuse. */
export function withoutKey(text: string, key: string | undefined): string {
  return key && key.length >= SHORTEST_KEY ? text.replaceAll(key, '…') : text;
}
