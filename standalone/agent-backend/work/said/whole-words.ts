const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u;

/**
 * Splits a text wherever it has these words, of which there must be some. Parts of words don't count: with
 * single letters, agents could spell out anything.
 */
export function splitAtWords(text: string, words: string): string[] {
  const parts: string[] = [];
  let end = 0;
  for (const at of placesOf(words, text)) {
    parts.push(text.slice(end, at));
    end = at + words.length;
  }
  return [...parts, text.slice(end)];
}

/** Many languages change the ends of words, or write without spaces. In these, only short parts of words don't count. */
export function hasWords(text: string, words: string): boolean {
  if (words === '') return true;
  const isLong = words.length >= (UNSPACED.test(words) ? 2 : 4);
  for (const at of placesOf(words, text)) {
    if (isLong || !/[\p{L}\p{M}]/u.test(besides(words, text, at))) return true;
  }
  return false;
}

function* placesOf(words: string, text: string): Generator<number> {
  let end = 0;
  // An expression can't hold as many words as agents write at once.
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, Math.max(at + 1, end))) {
    if (/\w/.test(besides(words, text, at))) continue;
    end = at + words.length;
    yield at;
  }
}

/** Returns the characters just before and after the words. */
function besides(words: string, text: string, at: number): string {
  return text.charAt(at - 1) + text.charAt(at + words.length);
}
