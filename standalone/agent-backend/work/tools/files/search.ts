import { execFile } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import { decodeText } from '#api/decode-text.ts';
import { literalPattern } from '#api/literal-pattern.ts';
import { windowsEncoding } from '#api/windows-encodings.ts';
import { NOT_THE_USERS } from '../../../list-files.ts';
import { askIgnored, isInRepository } from '../../../versions/ignored-files.ts';

const LIMIT_MS = 60_000;
const LARGEST_LIST = 64 * 1024 * 1024;
const LARGEST_MATCHES = 1024 * 1024;
const MOST_MATCHES = 200;
const MOST_PROBLEMS = 5;
/** How many characters of a long line are shown on each side of a match. */
const CONTEXT = 250;
/** In an expression: the first character of the line ends of Windows, as in "\r", "\x0D", "\x{d}" or "\u000D". */
const RETURN = /\r|\\(r|[xu][{0]*d)/i;
/** In a glob. Not "./" or "../". */
const HIDDEN_NAME = /(^|[/{,])\.(?!\.?\/)/;

interface Place {
  /** A file, or a folder that is searched with everything below it. */
  path: string;
  /** Leaves out all other files, as in '*.md' or 'src/**'. */
  glob?: string;
  signal: AbortSignal;
}

export interface Found {
  lines: string[];
  /** Whether there may be more. */
  isCut: boolean;
  /** For example files that can't be read. */
  problems: string[];
}

/**
 * Lists the paths of the user's own files, and of hidden ones that the glob names. Those that Git ignores come
 * last.
 */
export async function findFiles(place: Place): Promise<Found> {
  const { folder, lines, ...found } = await searchAll(place, ['--files'], LARGEST_LIST);
  return { ...found, lines: lines.map((line) => resolve(folder, line.toString())) };
}

/**
 * Lists the lines that match an expression, each with its number, and with `before` in front of it. Those
 * in hidden files come after the others, and those in files that Git ignores come last. An expression that
 * isn't valid is taken as it stands.
 */
export async function findText(
  expression: string,
  place: Place,
  before: (path: string) => string,
): Promise<Found> {
  const any = `(?:.|(?-u:[\\x80-\\xFF])){0,${CONTEXT}}`;
  const inForms = (pattern: string) => inBothForms(pattern, (forms) => `(?:${forms.join('|')})`);
  const wanted = inForms(expression);
  const literal = inForms(literalPattern(expression));
  const ways = [
    [`${any}(?:${inOldTextsToo(wanted)})${any}`],
    // Slower, but it can look ahead and behind.
    [`.{0,${CONTEXT}}(?:${wanted}).{0,${CONTEXT}}`, '--pcre2'],
    [`${any}(?:${inOldTextsToo(literal)})${any}`],
  ];
  const options = [
    '--ignore-case',
    '--only-matching',
    '--line-number',
    '--with-filename',
    '--null',
    // Lets "$" match at the line ends of Windows, too. But then, ripgrep refuses to look for parts of them.
    ...(RETURN.test(expression) ? [] : ['--crlf']),
  ];
  for (const [pattern, ...engine] of ways) {
    const more = [...options, ...engine, `--regexp=${pattern}`];
    const found = await searchAll(place, more, LARGEST_MATCHES);
    const { folder, problems } = found;
    if (problems.some((one) => /regex parse error|error compiling/.test(one))) continue;
    const old = /[^\0-\x7F]/.test(expression) ? await searchOldTexts(place, more) : null;
    const lines = old ? joinMatches(found.lines, old.lines) : found.lines;
    const isCut = found.isCut || old?.isCut === true;
    return {
      lines: lines.slice(0, MOST_MATCHES).map((line) => {
        const end = line.indexOf(0);
        // A remark about the search.
        if (end < 0) return line.toString();
        const path = resolve(folder, line.toString('utf8', 0, end));
        const text = decodeText(line.subarray(end + 1));
        return before(path) + text.trimEnd();
      }),
      isCut: isCut || lines.length > MOST_MATCHES,
      problems,
    };
  }
  throw new Error("The expression can't be understood.");
}

/** An expression's sets of characters, and single letters beyond English. */
const LETTERS = /\[[^\]]*\]|[^\0-\x7F]/g;

function inBothForms(pattern: string, either: (forms: string[]) => string): string {
  return pattern.normalize('NFC').replace(LETTERS, (part) => {
    const apart = part.normalize('NFD');
    return part.startsWith('[') || apart === part ? part : either([part, apart]);
  });
}

const OLD_LETTERS = new TextDecoder('windows-1252').decode(
  Uint8Array.from({ length: 256 }, (_, byte) => byte),
);

/** Lets an expression also match texts that have one byte for a letter such as "ü". */
function inOldTextsToo(expression: string): string {
  return expression.replace(LETTERS, (part) => {
    const bytes = [part.toLowerCase(), part.toUpperCase()]
      .map((letter) => OLD_LETTERS.indexOf(letter))
      // Lower ones are also part of other letters.
      .filter((byte) => byte >= 0xc0)
      .map((byte) => `\\x${byte.toString(16)}`);
    return bytes.length > 0 ? `(?:${part}|(?-u:[${bytes.join('')}]))` : part;
  });
}

interface Lines {
  /** The paths in the lines are relative to it. */
  folder: string;
  lines: Buffer[];
  isCut: boolean;
  problems: string[];
}

/** What programs make, such as reports of tests, would otherwise fill the list before the user's work. */
async function searchAll(place: Place, options: string[], maxBuffer: number): Promise<Lines> {
  const [first, hidden, all] = await Promise.all([
    search(place, ['--no-ignore-dot', ...options], maxBuffer),
    searchHidden(place, options, maxBuffer),
    search(place, ['--no-ignore', ...options], maxBuffer),
  ]);
  const lines = addFiles(addFiles(first.lines, hidden.lines), all.lines);
  return { ...all, lines, isCut: first.isCut || hidden.isCut || all.isCut };
}

/**
 * Includes the hidden files that the glob names. If it names none, a text is also searched in those that a
 * repository doesn't ignore, but not in Python's packages.
 */
async function searchHidden(place: Place, options: string[], maxBuffer: number): Promise<Lines> {
  const { path, glob = '' } = place;
  const isNamed = HIDDEN_NAME.test(glob) && !glob.startsWith('!');
  const isWanted = isNamed || (!options.includes('--files') && isInRepository(path));
  if (!isWanted) return { folder: path, lines: [], isCut: false, problems: [] };
  const rules = isNamed ? ['--no-ignore'] : ['--no-ignore-dot', '--glob=!.venv'];
  const found = await search(place, ['--hidden', ...rules, ...options], maxBuffer);
  if (isNamed || !glob) return found;
  // What a glob finds, ripgrep takes although Git ignores it.
  const files = [...new Set(found.lines.map(fileOf))];
  const ignored = new Set(await askIgnored(found.folder, files).catch(() => files));
  const lines = found.lines.filter((line) => !ignored.has(fileOf(line)));
  return { ...found, lines };
}

/** Adds the lines about other files. */
function addFiles(lines: Buffer[], others: Buffer[]): Buffer[] {
  const known = new Set(lines.map(fileOf));
  return [...lines, ...others.filter((line) => !known.has(fileOf(line)))];
}

/** Returns the path in a line, without the "./" before it. */
function fileOf(line: Buffer): string {
  const end = line.indexOf(0);
  return line.toString('utf8', 2, end < 0 ? line.length : end);
}

/** Searches the texts that aren't in UTF-8 as what they usually are on this system. */
async function searchOldTexts(place: Place, options: string[]): Promise<Lines | null> {
  const encoding = windowsEncoding();
  // The expression already matches its letters.
  if (encoding === 'windows-1252') return null;
  const notInUtf8 = ['--files-with-matches', '--invert-match', '--line-regexp', '--regexp=.*'];
  const [found, old] = await Promise.all([
    search(place, ['--no-ignore', `--encoding=${encoding}`, ...options], LARGEST_MATCHES),
    search(place, ['--no-ignore', '--encoding=none', ...notInUtf8], LARGEST_LIST),
  ]);
  const files = new Set(old.lines.map(String));
  const lines = found.lines.filter((line) => files.has(line.toString('utf8', 0, line.indexOf(0))));
  return { ...found, lines };
}

/** Adds the lines that are only among the `others`. */
function joinMatches(lines: Buffer[], others: Buffer[]): Buffer[] {
  const placeOf = (line: Buffer) => /^.*?\0\d+/s.exec(line.toString('latin1'))?.[0];
  const known = new Set(lines.map(placeOf));
  return [...lines, ...others.filter((line) => !known.has(placeOf(line)))];
}

/** Asks ripgrep. */
async function search(
  { path, glob, signal }: Place,
  options: string[],
  maxBuffer: number,
): Promise<Lines> {
  const { rgPath } = await import('@vscode/ripgrep');
  const stats = await stat(path).catch(() => null);
  if (!stats) throw new Error(`There is no ${path}.`);
  const isFile = stats.isFile();
  const folder = isFile ? dirname(path) : path;
  const globs = [
    ...(glob ? [inBothForms(glob.replace(/^\.?\//, ''), (forms) => `{${forms.join(',')}}`)] : []),
    // The last glob that fits a file decides about it.
    ...[options.includes('--hidden') ? '.git' : '.*', ...NOT_THE_USERS].map((name) => `!${name}`),
  ];
  const parameters = [
    ...['--no-config', '--sort=path', '--path-separator=/', '--glob-case-insensitive'],
    ...globs.map((one) => `--glob=${one}`),
    ...options,
    `./${isFile ? basename(path) : ''}`,
  ];
  return new Promise((resolve, reject) => {
    const limits = { maxBuffer, timeout: LIMIT_MS, signal };
    execFile(
      rgPath,
      parameters,
      { cwd: folder, encoding: 'buffer', ...limits },
      (error, output, errors) => {
        // Not even the search program may start there.
        if (error?.code === 'EACCES') {
          return reject(new Error(`The system doesn't let Quelix read ${folder}.`));
        }
        const isCut = error?.killed || error?.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER';
        // Without matches, the program ends with an exit code, too.
        if (error && !isCut && typeof error.code !== 'number') return reject(error);
        const lines = output.toString('latin1').split('\n');
        resolve({
          folder,
          // The last line is empty or incomplete.
          lines: lines.slice(0, -1).map((line) => Buffer.from(line, 'latin1')),
          isCut: isCut === true,
          problems: errors.toString().split('\n').filter(Boolean).slice(0, MOST_PROBLEMS),
        });
      },
    );
  });
}

/** A search for text finds nothing in these. */
const UNSEARCHED = /\.(doc[xm]?|xls[xm]?|ppt[xm]?|od[tsp]|pdf|epub|eml|mbox|msg)$/i;
const MOST_UNSEARCHED = 10;

/** Says which of the files a search for text can't read. */
export function describeUnsearched(files: string[], show: (path: string) => string): string[] {
  const documents = files.filter((file) => UNSEARCHED.test(file)).map(show);
  if (documents.length === 0) return [];
  const rest = documents.length - MOST_UNSEARCHED;
  const names = documents.slice(0, MOST_UNSEARCHED).join(', ');
  const all = rest > 0 ? `${names} and ${rest} more` : names;
  return [`Documents aren't searched, and mails only in part. Read those that matter: ${all}`];
}

export function describeFound(
  { lines, isCut, problems }: Found,
  more = '… There may be more. Choose a smaller folder, or fewer files.',
): string {
  return [...lines, ...problems, ...(isCut ? [more] : [])].join('\n');
}

/** In a single file, what comes after the last line found can be read. */
export function describeRest({ lines }: Found): string {
  const last = Number.parseInt(lines.at(-1) ?? '', 10) || 0;
  return `… There may be more after line ${last}. Read on with read_file, offset ${last + 1}, or look for something rarer.`;
}
