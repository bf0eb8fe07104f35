export interface Read {
  value: unknown;
  /** Where the text goes on. */
  end: number;
}

const SPACE = /\s*/y;
const TEXT =
  /"""(.*?)"""|'''(.*?)'''|<escape>(.*?)<escape>|"([^"\\]*(?:\\.[^"\\]*)*)"|'([^'\\]*(?:\\.[^'\\]*)*)'/sy;
const WORD = /(?:true|false|null|none|-?\d+(?:\.\d+)?(?:e[+-]?\d+)?)(?![\w.])/iy;
const WORDS: Record<string, unknown> = { true: true, false: false, null: null, none: null };
const KEY = /[a-z_$][\w$-]*/iy;
const ESCAPED = /\\(u[\da-f]{4}|.)/gis;
const LETTERS: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f', '\n': '' };

/** Most brackets within each other. Nobody writes more, and the stack has an end. */
const DEEPEST = 50;
const CLOSING: Record<string, string> = { '{': '}', '[': ']', '(': ')' };

/**
 * Reads JSON as small models write it: with single quotes, line breaks within texts, a comma too many, or
 * Python's words. Returns null if it isn't complete.
 */
export function readLooseJson(text: string, start = 0, depth = 0): Read | null {
  const at = skipSpace(text, start);
  if (text[at] === '{' || text[at] === '[') return readEntries(text, at, depth);
  const [written, ...forms] = matchAt(TEXT, text, at) ?? [];
  if (written !== undefined) {
    const value = forms.find((form) => form !== undefined) ?? '';
    return { value: value.replace(ESCAPED, readEscaped), end: at + written.length };
  }
  const [word] = matchAt(WORD, text, at) ?? [];
  if (word === undefined) return null;
  const value = word.toLowerCase() in WORDS ? WORDS[word.toLowerCase()] : Number(word);
  return { value, end: at + word.length };
}

/** Returns undefined unless the whole text is a value. */
export function parseLooseJson(text: string): unknown {
  const read = readLooseJson(text);
  return read && skipSpace(text, read.end) === text.length ? read.value : undefined;
}

/** Also reads what stands in a code fence, or was written as a text of its own. */
export function parseArguments(text: string): unknown {
  const value = parseLooseJson(text.replace(/^\s*```\w*\s|\s```\s*$/g, ''));
  return typeof value === 'string' ? parseLooseJson(value) : value;
}

/**
 * Reads what stands in brackets of any kind, from the opening one on. Python's arguments become an object,
 * in which those without a name have their number.
 */
export function readEntries(text: string, start: number, depth = 0): Read | null {
  const opening = text[start] ?? '';
  const closing = CLOSING[opening];
  if (!closing || depth >= DEEPEST) return null;
  const entries: [key: string, value: unknown][] = [];
  let at = skipSpace(text, start + 1);
  while (text[at] !== closing) {
    const key = opening === '[' ? null : readKey(text, at, opening === '{' ? ':' : '=');
    if (!key && opening === '{') return null;
    const read = readLooseJson(text, key?.end ?? at, depth + 1);
    if (!read) return null;
    entries.push([key ? String(key.value) : String(entries.length), read.value]);
    at = skipSpace(text, read.end);
    if (text[at] === ',') at = skipSpace(text, at + 1);
    else if (text[at] !== closing) return null;
  }
  const value = opening === '[' ? entries.map(([, one]) => one) : Object.fromEntries(entries);
  return { value, end: at + 1 };
}

/** Also reads what separates the key from its value. */
function readKey(text: string, at: number, separator: string): Read | null {
  const [word] = matchAt(KEY, text, at) ?? [];
  const key =
    word === undefined ? readLooseJson(text, at, DEEPEST) : { value: word, end: at + word.length };
  if (!key) return null;
  const end = skipSpace(text, key.end);
  return text[end] === separator ? { value: key.value, end: end + 1 } : null;
}

function skipSpace(text: string, at: number): number {
  return at + (matchAt(SPACE, text, at)?.[0].length ?? 0);
}

/** `pattern` has the flag `y`. */
export function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

/** Patterns and Windows paths often have a single backslash. It stays. */
function readEscaped(written: string, letter: string): string {
  if (letter.length > 1) return String.fromCharCode(Number.parseInt(letter.slice(1), 16));
  return LETTERS[letter] ?? (/["'\\/]/.test(letter) ? letter : written);
}
