import { createHash, timingSafeEqual } from 'node:crypto';

/** Compares in a time that tells nothing of the secret, nor of its length. */
export function isSameSecret(one: string, other: string): boolean {
  const digest = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(digest(one), digest(other));
}
