const LONGEST = 150;

/** Returns the beginning of a text that others have written, for a question to the user. */
export function shortLine(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > LONGEST ? `${line.slice(0, LONGEST)}…` : line;
}
