/** A text that stays in this browser; null without one, or where pages may not keep any. */
export function readKeptText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** For unimportant choices: if storing fails, the previous one stays. */
export function keepText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    // The screen itself remembers it until the page is closed.
  }
}
