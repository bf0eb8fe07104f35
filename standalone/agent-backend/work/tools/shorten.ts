const LONGEST = 150;
const LONGEST_QUOTE = 1000;

export const onOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Returns the beginning of a text that others have written, for a question to the user. */
export function shortLine(text: string, longest = LONGEST): string {
  const line = onOneLine(text);
  return line.length > longest ? `${line.slice(0, longest)}…` : line;
}

/** Returns a text without its middle if it is longer than both ends together. For models. */
export function bothEnds(text: string, length: number): string {
  return text.length > 2 * length ? `${text.slice(0, length)}\n[…]\n${text.slice(-length)}` : text;
}

/** On one line and in quotation marks, so that nothing in it can seem to come from anybody else. For agents. */
export function quoteBriefly(said: string): string {
  const isLong = said.length > LONGEST_QUOTE;
  return JSON.stringify(isLong ? `${said.slice(0, LONGEST_QUOTE)}…` : said);
}
