/**
 * Splits a text wherever it has these words, of which there must be some. Parts of words don't count: with
 * single letters, agents could spell out anything.
 */
export function splitAtWords(text: string, words: string): string[] {
  const parts: string[] = [];
  let end = 0;
  // An expression can't hold as many words as agents write at once.
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, Math.max(at + 1, end))) {
    const next = at + words.length;
    if (/\w/.test(text.charAt(at - 1) + text.charAt(next))) continue;
    parts.push(text.slice(end, at));
    end = next;
  }
  return [...parts, text.slice(end)];
}

export function hasWords(text: string, words: string): boolean {
  return words === '' || splitAtWords(text, words).length > 1;
}
