/*
 * Gives an agent tools to list, read, search, write and edit files, with paths relative to its
 * working folder. Each tool has an approval step, which says what the user is to be asked, and a
 * use step, which does the work. The tools share a record of the text that the agent last saw in
 * each file. A file that exists can be changed only while its text on disk still equals that
 * record, which is checked both before asking and before writing. The functions at the end resolve
 * links, decode bytes, shorten output and build expressions.
 */
import { chmod, mkdir, readFile, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { runInNewContext } from 'node:vm';
import mime from 'mime';
import { decodeText } from '#api/decode-text.ts';
import { isInside } from '#disk/inside.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { say } from '../../../texts/index.ts';
import { readFolder } from '../changed-files.ts';
import { readDocument } from './documents.ts';
import { type Approval, createTool, type Label, type Tool } from './tool.ts';

/**
 * Counts the lines of a change in the question to the user, not those of the file.
 */
const MOST_ASKED_LINES = 500;
const MOST_LISTED = 500;
const MOST_FOUND = 200;
const LINES_AT_ONCE = 2000;
/**
 * Applies together with the number of lines, and whichever is reached first ends the output.
 */
const CHARACTERS_AT_ONCE = 60_000;
/**
 * Cuts the lines that are shown as well as those that are searched, so a match further along a
 * line isn't found.
 */
const LONGEST_LINE = 2000;
/**
 * In bytes. Reading a larger file fails with a message, while a search passes over it silently.
 */
const LARGEST_TEXT = 20 * 1024 * 1024;
const LARGEST_PICTURE = 5 * 1024 * 1024;
/**
 * For a whole search, not for each file.
 */
const SEARCH_LIMIT_MS = 2000;
const PICTURES = /^image\/(png|jpeg|gif|webp)$/;

interface Places {
  /** Where the agent works. Paths are relative to it. */
  folder: string;
  /** More files and folders that may be read without asking, such as attachments. */
  readable: string[];
}

export function fileTools(places: Places): Record<string, Tool> {
  const folder = places.folder;
  /** The text of each file when the agent last read or wrote it. */
  const seen = new Map<string, string>();
  // A tilde means the home folder only when it stands alone or before a slash: "~/a" is in there,
  // "~a" is a file in the working folder. Absolute paths stay as they are.
  const find = (path = '.') => resolve(folder, path.replace(/^~(?=$|[\\/])/, homedir()));
  // The folder itself would be an empty string, hence the dot. Paths outside stay absolute, so
  // that the user sees where they lead.
  const show = (path: string) =>
    isInside(folder, path) ? relative(folder, path).replaceAll(sep, '/') || '.' : path;
  const label = (method: string, input = '.'): Label => ({ kit: 'File Toolkit', method, input });

  // Returns null if nobody has to be asked. Links are resolved on both sides, so a link in the
  // folder that leads elsewhere still raises the question.
  async function approvalToRead(given: string | undefined): Promise<Approval | null> {
    const path = await realPlace(find(given));
    const roots = await Promise.all([folder, ...places.readable].map(realPlace));
    if (roots.some((root) => isInside(root, path))) return null;
    return {
      title: say('Read outside the folder'),
      question: say('Read {path}?', { path }),
      target: path,
      key: `read ${path}`,
      changesSomething: false,
      isRoutine: false,
    };
  }

  async function approvalToWrite(path: string, text: string): Promise<Approval> {
    // Throws for a file that isn't plain UTF-8, so the user is never asked about a change that
    // can't be made.
    const before = await readText(path);
    const { structuredPatch } = await import('diff');
    // A new file is compared with an empty text, so all its lines show up as added.
    const { hunks } = structuredPatch('', '', before ?? '', text, '', '', { context: 3 });
    const change = hunks.flatMap(({ newStart, lines }) => [
      ...(before === null ? [] : [say('Line {number}:', { number: String(newStart) })]),
      // Leaves out remarks about the end of the file, and carriage returns.
      ...lines.filter((line) => !line.startsWith('\\')).map((line) => line.replace('\r', '')),
    ]);
    // With links resolved, a file that is reached through a link out of the folder isn't routine.
    const isHere = isInside(await realPlace(folder), await realPlace(path));
    return {
      title: say(before === null ? 'Create a file' : 'Change a file'),
      question: `${say(before === null ? 'Create {path}?' : 'Change {path}?', { path: show(path) })}\n\n${cutLines(change)}`,
      target: path,
      key: `write ${path}`,
      changesSomething: true,
      writesFile: true,
      // A hidden file may be the settings of a program, which would then do what it says.
      isRoutine: isHere && !/(^|\/)\./.test(show(path)),
    };
  }

  /** Throws if the file has changed since the agent saw it. */
  async function knownText(path: string): Promise<string | null> {
    // Null means that there is no file yet, which needs no reading first. Texts are compared, not
    // times, so a file that was saved again without a change still passes.
    const text = await readText(path);
    if (text === null || text === seen.get(path)) return text;
    throw new Error(
      seen.has(path)
        ? `${show(path)} has changed since you read it. Read it again.`
        : `${show(path)} exists. Read it before you change it.`,
    );
  }

  // Returns the whole new text and writes nothing. Both approval and use call it, so the change is
  // worked out again from what is on disk after the user's answer.
  async function edited(input: {
    path: string;
    old_text: string;
    new_text: string;
    replace_all?: boolean;
  }): Promise<string> {
    const path = find(input.path);
    const text = await knownText(path);
    if (text === null) throw new Error(`There is no file ${show(path)}.`);
    // Models write plain line breaks, whatever the file uses.
    const asThere = (part: string) =>
      text.includes('\r\n') ? part.replace(/\r?\n/g, '\r\n') : part.replaceAll('\r\n', '\n');
    // There is one part more than there are places: "x=1;x=2" split at "x" gives three parts for
    // two places. Joining them also takes the new text literally, where replace would interpret
    // signs such as "$&".
    const parts = text.split(asThere(input.old_text));
    if (parts.length === 1) throw new Error(`old_text isn't in ${show(path)}.`);
    if (parts.length > 2 && !input.replace_all) {
      throw new Error(`old_text is in ${show(path)} ${parts.length - 1} times. Give more of it.`);
    }
    return parts.join(asThere(input.new_text));
  }

  async function write(path: string, text: string): Promise<void> {
    // Writing to the resolved path changes the file that a link points to and keeps the link.
    const target = await realPlace(path);
    // Read before the write, so that chmod can set the old mode again. The umask applies only to
    // new files: with 0o022 they get 0o644.
    const mode = (await stat(target).catch(() => null))?.mode ?? 0o666 & ~process.umask();
    await mkdir(dirname(target), { recursive: true });
    await writeWholeFile(target, text);
    await chmod(target, mode);
    // Uses the path as find returns it, which is also what knownText looks up. The agent can thus
    // go on changing the file without reading it again.
    seen.set(path, text);
  }

  async function filesBelow(given: string | undefined, pattern: string | undefined) {
    const start = find(given);
    const stats = await stat(start).catch(() => null);
    if (!stats) throw new Error(`There is no ${show(start)}.`);
    // A file that is named directly is returned whatever the pattern says.
    if (stats.isFile()) return [{ path: start, size: stats.size }];
    const fits = pattern ? globExpression(pattern) : /./;
    // Patterns apply to the path below the starting folder, not below the working folder. Sorting
    // gives the limits of the callers a fixed order to cut.
    return [...(await readFolder(start))]
      .map(([path, { size }]) => ({ path, size }))
      .filter(({ path }) => fits.test(relative(start, path).replaceAll(sep, '/')))
      .sort((a, b) => a.path.localeCompare(b.path));
  }

  return {
    list_files: createTool('list_files', {
      label: ({ path }) => label('list files', path),
      approval: ({ path }) => approvalToRead(path),
      async use({ path, pattern }) {
        const files = await filesBelow(path, pattern);
        if (files.length === 0) return 'No files.';
        const lines = files.slice(0, MOST_LISTED).map((one) => `${show(one.path)}  ${one.size}`);
        // With 620 files, 500 are listed and the last line says that there are 120 more.
        const rest = files.length - lines.length;
        return [...lines, ...(rest > 0 ? [`… and ${rest} more`] : [])].join('\n');
      },
    }),

    read_file: createTool('read_file', {
      label: ({ path }) => label('read file', path),
      approval: ({ path }) => approvalToRead(path),
      async use({ path: given, offset = 1, limit = LINES_AT_ONCE }) {
        const path = find(given);
        const stats = await stat(path).catch(() => null);
        if (!stats) throw new Error(`There is no file ${show(path)}.`);
        if (stats.isDirectory()) throw new Error(`${show(path)} is a folder. Use list_files.`);
        // Goes by the ending of the name, not by the content.
        if (PICTURES.test(mime.getType(path) ?? '')) {
          if (stats.size > LARGEST_PICTURE) throw new Error('The picture is too large to be seen.');
          return { text: 'The picture follows.', picture: path };
        }
        if (stats.size > LARGEST_TEXT) throw new Error('Too large to be read. Use a command.');
        const bytes = await readFile(path);
        const document = await readDocument(path, bytes);
        const text = document ?? decode(bytes);
        if (text === null)
          throw new Error(`${show(path)} is no text. Use a command to look at it.`);
        // The text taken from a document isn't what is on disk, so it must not count as seen. For
        // plain files the whole text is recorded, even if only some lines are shown.
        if (document === null) seen.set(path, text);
        return numbered(text, offset, limit);
      },
    }),

    search_files: createTool('search_files', {
      label: ({ pattern }) => label('search files', pattern),
      approval: ({ path }) => approvalToRead(path),
      async use({ pattern, path, glob }) {
        const expression = readExpression(pattern);
        const found: string[] = [];
        // Only the time spent matching counts. A slow disk doesn't block anything else.
        let leftMs = SEARCH_LIMIT_MS;
        for (const file of await filesBelow(path, glob)) {
          if (file.size > LARGEST_TEXT) continue;
          // A file that can't be read becomes a single zero byte, which decode takes for no text,
          // so the search goes on with the next file.
          const text = decode(await readFile(file.path).catch(() => Buffer.of(0)));
          if (text === null) continue;
          const lines = text.split(/\r?\n/).map((line) => line.slice(0, LONGEST_LINE));
          const startedAt = Date.now();
          const matching = matchingLines(expression, lines, leftMs);
          leftMs -= Date.now() - startedAt;
          for (const at of matching) {
            found.push(`${show(file.path)}:${at + 1}: ${lines[at]?.trim().slice(0, 300)}`);
          }
          // Checked after each file, so the matches of one file stay together and the result may
          // be longer than the limit: 199 and then 50 more give 249.
          if (found.length >= MOST_FOUND) return `${found.join('\n')}\n… There may be more.`;
        }
        return found.join('\n') || 'Nothing found.';
      },
    }),

    write_file: createTool('write_file', {
      label: ({ path }) => ({ kit: 'File Write Toolkit', method: 'write to file', input: path }),
      async approval({ path, content }) {
        // Fails before the user is asked, if the agent doesn't know the current text.
        await knownText(find(path));
        return approvalToWrite(find(path), content);
      },
      async use({ path: given, content }, { wrote }) {
        const path = find(given);
        // The file may have changed while the user was being asked.
        await knownText(path);
        await write(path, content);
        wrote(path);
        return `${show(path)} written.`;
      },
    }),

    edit_file: createTool('edit_file', {
      label: ({ path }) => ({ kit: 'File Write Toolkit', method: 'edit file', input: path }),
      approval: async (input) => approvalToWrite(find(input.path), await edited(input)),
      async use(input, { wrote }) {
        const path = find(input.path);
        // The new text is worked out before write starts, so a file that changed during the
        // question makes this fail with nothing written.
        await write(path, await edited(input));
        wrote(path);
        return `${show(path)} changed.`;
      },
    }),
  };
}

/** Resolves all links in a path, even if nothing exists there yet. */
async function realPlace(path: string): Promise<string> {
  // Fails for a path that doesn't exist yet. Then the nearest existing parent is resolved and the
  // other names are added again: if /a/link leads to /b, /a/link/new/x.txt becomes /b/new/x.txt.
  const found = await realpath(path).catch(() => null);
  if (found !== null) return found;
  const parent = dirname(path);
  return parent === path ? path : join(await realPlace(parent), basename(path));
}

/** Returns null if there is no such file. */
async function readText(path: string): Promise<string | null> {
  // Only a missing file counts as null. Other errors, such as missing rights, must not make it
  // look as if a new file could be created.
  const bytes = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
  // An empty file isn't caught here, since a buffer without bytes is still an object. It gives an
  // empty text.
  if (!bytes) return null;
  const text = decode(bytes);
  // Writing the text back would change the rest of the file.
  if (text === null || !Buffer.from(text).equals(bytes)) {
    throw new Error(`${basename(path)} is no plain UTF-8 text. Use a command to change it.`);
  }
  return text;
}

/** Returns null if the file isn't text. */
function decode(bytes: Buffer): string | null {
  // Only texts in UTF-16 have zeros, and a mark before them.
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
  if (!isUtf16 && bytes.includes(0)) return null;
  const text = decodeText(bytes, { ignoreBOM: true });
  return text.includes('\0') ? null : text;
}

/** Says how much it leaves out, so that the user knows that there is more to approve. */
function cutLines(lines: string[]): string {
  const rest = lines.length - MOST_ASKED_LINES;
  if (rest <= 0) return lines.join('\n');
  return `${lines.slice(0, MOST_ASKED_LINES).join('\n')}\n${say('… and {count} more lines', { count: rest })}`;
}

/**
 * The offset counts from 1, as do the numbers in front of the lines.
 */
function numbered(text: string, offset: number, limit: number): string {
  const lines = text.split(/\r?\n/);
  const shown: string[] = [];
  let length = 0;
  for (const [index, line] of lines.slice(offset - 1, offset - 1 + limit).entries()) {
    const cut = line.length > LONGEST_LINE ? `${line.slice(0, LONGEST_LINE)}…` : line;
    length += cut.length;
    // Stops at whole lines. A cut line has at most 2001 characters, so the first one fits and each
    // call gets further.
    if (length > CHARACTERS_AT_ONCE) break;
    shown.push(`${offset + index}\t${cut}`);
  }
  // The first line that wasn't shown. Of 4500 lines, a call with the defaults that isn't stopped
  // by length shows 2000 and says to go on at 2001.
  const next = offset + shown.length;
  const rest = next <= lines.length ? [`… ${lines.length} lines in all; go on at ${next}.`] : [];
  return [...shown, ...rest].join('\n');
}

function readExpression(pattern: string): RegExp {
  try {
    return new RegExp(pattern, 'i');
  } catch {
    // What isn't a valid expression, such as "call(", is searched for literally. Without the flag
    // "g", test keeps no position between lines.
    return new RegExp(pattern.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'i');
  }
}

/**
 * Returns the indexes of the matching lines. The time limit keeps slow expressions from blocking
 * the backend.
 */
function matchingLines(expression: RegExp, lines: string[], limitMs: number): number[] {
  const script = 'lines.flatMap((line, at) => (expression.test(line) ? [at] : []))';
  try {
    // Node can stop synchronous code after a time only when it runs through vm. The timeout must
    // be above zero, so at least 1 ms is left even if earlier files have used up the limit.
    return runInNewContext(script, { lines, expression }, { timeout: Math.max(1, limitMs) });
  } catch {
    throw new Error('The search took too long. Use a simpler expression or fewer files.');
  }
}

function globExpression(glob: string): RegExp {
  // A pattern without a slash, such as "*.md", matches files at any depth.
  const whole = glob.includes('/') ? glob.replace(/^\.?\//, '') : `**/${glob}`;
  const source = whole.replace(/\*\*\/|\*\*|[*?]|\{[^}]*\}|[\\^$.+()[\]{}|]/g, (part) => {
    if (part === '**/') return '(?:.*/)?';
    if (part === '**') return '.*';
    if (part === '*') return '[^/]*';
    if (part === '?') return '[^/]';
    if (part.length === 1) return `\\${part}`;
    // Only commas have a meaning between braces. Stars and question marks there stand for
    // themselves.
    return `(?:${part
      .slice(1, -1)
      .replace(/[\\^$.*+?()[\]|]/g, '\\$&')
      .replaceAll(',', '|')})`;
  });
  return new RegExp(`^${source}$`, 'i');
}
