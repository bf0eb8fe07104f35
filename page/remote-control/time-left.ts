/** Browsers treat longer delays as zero. */
const LONGEST_DELAY_MS = 2 ** 31 - 1;

/** Returns in how many milliseconds a link expires, as far as a timer can wait for it; 0 if it has expired. */
export function timeLeft(expiresAt: string): number {
  return Math.min(Math.max(0, Date.parse(expiresAt) - Date.now()), LONGEST_DELAY_MS);
}
