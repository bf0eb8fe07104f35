import { existsSync, type Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename, extname, join, relative, sep } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { isProtected, replaceText } from '#disk/replace-text.ts';
import { say } from '../../../../texts/index.ts';
import { Turns } from '../../../turns.ts';
import { effectOfWriting } from '../../approvals/files-programs-obey.ts';
import type { ConnectorProgram } from '../../approvals/files-run-by-connectors.ts';
import { isNamedBy } from '../../approvals/files-user-named.ts';
import type { UserWords } from '../../said/user-words.ts';
import { MadeFiles } from '../agents-own-files.ts';
import type { ToolInput } from '../definitions.ts';
import type { ReadDocument } from '../documents/document-workers.ts';
import type { DocumentContent } from '../documents/read-document.ts';
import { keepResult } from '../long-results.ts';
import { isPicture } from '../pictures.ts';
import { type Approval, createTool, type Label, type Tool } from '../tool.ts';
import {
  describeLoss,
  refuseLoss,
  refuseSlips,
  refuseWrittenBreaks,
  refuseWrongForm,
} from './careless-text.ts';
import { showChange } from './change-shown-to-user.ts';
import { edited } from './edit-passage.ts';
import { BYTE_ORDER_MARK, decode, describeEncoding, inFormOf } from './encoding-and-line-ends.ts';
import { overviewOf } from './folder-overview.ts';
import { fileFinder } from './meant-file.ts';
import { KnownTexts, type Progress } from './overwriting-unread-text.ts';
import { describeDamage, numbered, readPart } from './read-in-parts.ts';
import { describeFound, describeRest, describeUnsearched, findFiles, findText } from './search.ts';

const MOST_LISTED = 500;
const LARGEST_TEXT = 20 * 1024 * 1024;
/** Scans are large, but only the page that is asked for is decoded. */
const LARGEST_DOCUMENT = 100 * 1024 * 1024;
/** Whoever reads on until they find it carries all of it through the task. */
const SEARCH_ADVICE = ', or find what you need with search_files';
/** Most of a mail is encoded. */
const MAIL = /\.eml$/i;
/** No program could open these if they held plain text. */
const NO_TEXTS = /\.(doc[xm]?|xls[xm]?|ppt[xm]?|od[tsp]|pdf|epub|zip|png|jpe?g|gif|webp)$/i;

const turns = new Turns();

interface Places {
  /** Where the agent works. Paths are relative to it. */
  folder: string;
  /** Files that the user has sent, who knows them by their names. */
  attached?: string[];
  /** More files and folders that may be read without asking. */
  readable: string[];
  /** For pictures of pages, and files that came with mails. */
  results: string;
  /** Shared by all agents of the run. */
  madeFiles?: MadeFiles;
  /** What the user's connectors run here. */
  programs?: ConnectorProgram[];
  /** Those that a browser has saved for the run's agents. They may be read without asking. */
  savedFiles?: MadeFiles;
  /** Says which other files the user has named. These may be read without asking, too. */
  user?: Pick<UserWords, 'messages'>;
  /** How far the agent's conversation has come. */
  progress(): Progress;
  readDocument: ReadDocument;
}

export function fileTools(places: Places): Record<string, Tool> {
  const { folder, madeFiles = new MadeFiles() } = places;
  const attached = [...new Set(places.attached)];
  const known = new KnownTexts(places.progress);
  const { find, findToRead } = fileFinder({ folder, attached, readable: places.readable });
  const show = (path: string) =>
    isInside(folder, path) ? relative(folder, path).replaceAll(sep, '/') || '.' : path;
  const nameOf = (path: string | undefined) => show(find(path));
  const label = (method: string, input: string): Label => ({ kit: 'File Toolkit', method, input });

  async function approvalToRead(given: string | undefined): Promise<Approval | null> {
    const named = findToRead(given);
    const path = await realPlace(named);
    const roots = await Promise.all([folder, ...attached, ...places.readable].map(realPlace));
    if (roots.some((root) => isInside(root, path))) return null;
    if (await places.savedFiles?.has(path)) return null;
    if (places.user && (await isNamedBy(places.user, named))) return null;
    const isFolder = (await stat(path).catch(() => null))?.isDirectory();
    return {
      kind: 'tell',
      title: say('Read outside the folder'),
      question: say('Read {path}?', { path }),
      target: path,
      key: `read ${path}`,
      covers: isFolder
        ? say('A yes for the task covers everything in this folder.')
        : say('A yes for the task covers only this file.'),
      readsPath: path,
    };
  }

  async function approvalToWrite(
    path: string,
    before: string | null,
    text: string,
  ): Promise<Approval> {
    await refuseProtected(path);
    // A link may lead to somewhere else.
    const [root = folder, place = path] = await Promise.all([folder, path].map(realPlace));
    const shown = isInside(root, place) ? relative(root, place).replaceAll(sep, '/') : place;
    const effect = await effectOfWriting(place, root, places.programs ?? [], {
      before,
      text,
    });
    const isPlain = effect.kind === 'write';
    const isMade = await madeFiles.has(place);
    return {
      ...effect,
      title: say(before === null ? 'Create a file' : 'Change a file'),
      question: say(before === null ? 'Create {path}?' : 'Change {path}?', { path: shown }),
      details: await showChange(before, text),
      showsChange: true,
      target: place,
      writesFile: true,
      ...(isPlain && before === null && { ownFile: 'new' }),
      ...(isPlain && before !== null && isMade && { ownFile: 'made' }),
    };
  }

  async function refuseProtected(path: string): Promise<void> {
    if (!(await isProtected(path))) return;
    throw new Error(`${show(path)} is write-protected, so you may not change it.`);
  }

  /** The file with what the agent wants in place of all of it, in the form that it has. */
  async function rewritten(path: string, content: string) {
    const before = await readText(path);
    const name = show(path);
    if (before === null) {
      refuseWrongForm(before, content, name);
      return { before, text: content, kept: [] };
    }
    known.refuseUnread(path, before, name);
    if (before.trim() && !content.trim()) {
      throw new Error(`Your text is empty. If all of ${name} should go, use a command.`);
    }
    const inForm = inFormOf(before, content);
    await refuseSlips(before, inForm.text, name);
    refuseWrongForm(before, inForm.text, name);
    return { before, ...inForm };
  }

  async function changed(path: string, input: ToolInput<'edit_file'>) {
    const before = await readText(path);
    const after = edited(before, input);
    await refuseSlips(before ?? '', after.text, show(path));
    refuseWrittenBreaks(before ?? '', after.text, show(path));
    return { before, ...after };
  }

  /** No other agent writes the file while `change` reads it and the result is written. */
  async function replace<Changed extends { text: string }>(
    path: string,
    change: () => Promise<Changed>,
  ): Promise<Changed> {
    const target = await realPlace(path);
    return turns.run(target, async () => {
      const after = await change();
      await refuseProtected(target);
      const isOwn = !existsSync(target) || (await madeFiles.has(target));
      await replaceText(target, after.text);
      if (isOwn) await madeFiles.add(target);
      return after;
    });
  }

  async function wholeText({ text, attached = [] }: DocumentContent): Promise<string> {
    const lines = attached.map(async ({ name, content }) => {
      const path = await keepResult(places.results, content, /\.\w{1,9}$/.exec(name)?.[0] ?? '');
      return `--- Attached: ${name}\n(read_file shows it with path ${path})`;
    });
    return [text, ...(await Promise.all(lines))].join('\n');
  }

  return {
    list_files: createTool('list_files', {
      label: ({ path }) => label('list files', nameOf(path)),
      approval: ({ path }) => approvalToRead(path),
      async use({ path, pattern }, { signal }) {
        const place = find(path);
        const found = await findFiles({ path: place, glob: pattern, signal });
        const folders: string[] = [];
        let files = found.lines;
        if (!pattern && files.length > MOST_LISTED) {
          const overview = overviewOf(
            files.map((file) => relative(place, file).replaceAll(sep, '/')),
          );
          files = overview.files.map((path) => join(place, path));
          for (const { path, about } of overview.folders.slice(0, MOST_LISTED)) {
            folders.push(`${show(join(place, path))}/  ${about}`);
          }
        }
        const shown = await Promise.all(
          files.slice(0, MOST_LISTED - folders.length).map(async (file) => {
            const size = (await stat(file).catch(() => null))?.size;
            return `${show(file)}  ${size ?? '(deleted)'}`;
          }),
        );
        const rest = files.length - shown.length;
        const lines = [...folders, ...shown, ...(rest > 0 ? [`… and ${rest} more`] : [])];
        return describeFound({ ...found, lines }) || 'No files.';
      },
    }),

    read_file: createTool('read_file', {
      label: ({ path }) => label('read file', nameOf(path)),
      approval: ({ path }) => approvalToRead(path),
      async use({ path: given, page, ...part }, { longest = Number.POSITIVE_INFINITY, signal }) {
        const path = findToRead(given);
        const stats = await stat(path).catch(() => null);
        if (!stats) throw new Error(`There is no file ${show(path)}.`);
        if (stats.isDirectory()) throw new Error(`${show(path)} is a folder. Use list_files.`);
        refuseEndless(path, stats);
        // Pictures that the user has sent are shown with the task.
        if (!isPicture(path) || !attached.includes(path)) known.opened(path);
        if (isPicture(path)) return { text: 'The picture follows.', picture: path };
        const mayBeText = !NO_TEXTS.test(path) && !MAIL.test(path);
        if (!mayBeText && stats.size > LARGEST_DOCUMENT) {
          throw new Error('Too large. Use a command.');
        }
        const isLarge = mayBeText && stats.size > LARGEST_TEXT;
        const { bytes, ...place } = isLarge
          ? await readPart(path, part, signal)
          : { bytes: await readFile(path) };
        const document = await places.readDocument(path, bytes, page, signal);
        const decoded = document
          ? // Where \uFFFD is in a document, nobody knows the letter.
            { text: await wholeText(document), encoding: 'utf-8', isDamaged: true }
          : decode(bytes);
        if (!decoded) throw new Error(`${show(path)} is no text. Use a command to look at it.`);
        const { text, isDamaged } = decoded;
        const damage = isDamaged ? describeDamage(text, place) : '';
        const about = describeEncoding(decoded) + damage;
        const advice = document === null ? SEARCH_ADVICE : '';
        const room = longest - about.length;
        const shown = numbered(text, part, { advice, longest: room, ...place });
        if (!document && !isLarge) known.read(path, text, shown);
        if (document?.picture) {
          return {
            text: shown.text,
            picture: await keepResult(places.results, document.picture, '.jpg'),
          };
        }
        return about + shown.text.replace(BYTE_ORDER_MARK, '');
      },
    }),

    search_files: createTool('search_files', {
      label: ({ pattern }) => label('search files', pattern),
      approval: ({ path }) => approvalToRead(path),
      async use({ pattern, path: given, glob }, { signal }) {
        const path = findToRead(given);
        const [found, { lines: files }] = await Promise.all([
          findText(pattern, { path, glob, signal }, (file) =>
            // The name of a single file would stand before every line.
            file === path ? '' : `${show(file)}:`,
          ),
          findFiles({ path, glob, signal }),
        ]);
        const isFile = files.length === 1 && files[0] === path;
        const more = isFile ? describeRest(found) : undefined;
        const elsewhere = isFile ? '' : ' Other hidden files are searched if glob names them.';
        return [
          describeFound(found, more) || `Nothing found.${elsewhere}`,
          ...describeUnsearched(files, show),
        ].join('\n');
      },
    }),

    write_file: createTool('write_file', {
      label: ({ path }) => ({
        kit: 'File Write Toolkit',
        method: 'write to file',
        input: nameOf(path),
      }),
      async approval({ path: given, content }) {
        const path = find(given);
        if (NO_TEXTS.test(path)) {
          throw new Error(
            `${extname(path)} files aren't plain text. Make one with a program, or write text of another type and say so.`,
          );
        }
        const { before, text } = await rewritten(path, content);
        refuseLoss(before ?? '', text, show(path), places.progress);
        return approvalToWrite(path, before, text);
      },
      async use({ path: given, content }, { wrote }) {
        const path = find(given);
        // The file may have changed while the user was being asked.
        const { before, text, kept } = await replace(path, () => rewritten(path, content));
        known.wrote(path, text);
        wrote(path);
        const form = `Its ${kept.join(' and ')} stayed; a command changes that.`;
        const loss = describeLoss(before, text);
        const unseen = before === null ? known.justOpened().map(show).join(', ') : '';
        const advice = unseen && ` You had not seen ${unseen} yet when you wrote this.`;
        return `${show(path)} written.${advice}${loss}${kept.length > 0 ? ` ${form}` : ''}`;
      },
    }),

    edit_file: createTool('edit_file', {
      label: ({ path }) => ({
        kit: 'File Write Toolkit',
        method: 'edit file',
        input: nameOf(path),
      }),
      async approval(input) {
        const path = find(input.path);
        const { before, text } = await changed(path, input);
        return approvalToWrite(path, before, text);
      },
      async use(input, { wrote }) {
        const path = find(input.path);
        const after = await replace(path, () => changed(path, input));
        known.edited(path, after);
        wrote(path);
        const { places } = after;
        return `${show(path)} changed in ${places} ${places === 1 ? 'place' : 'places'}.`;
      },
    }),
  };
}

/** Reading a named pipe could take forever, and nothing could stop it. */
function refuseEndless(path: string, stats: Stats): void {
  if (stats.isFile() || stats.isDirectory()) return;
  throw new Error(`${basename(path)} is a pipe or a device. Use a command.`);
}

/** Returns null if there is no such file. */
async function readText(path: string): Promise<string | null> {
  const stats = await stat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });
  if (!stats) return null;
  refuseEndless(path, stats);
  const bytes = await readFile(path);
  const text = decode(bytes)?.text ?? null;
  // Writing the text back would change the rest of the file.
  if (text === null || !Buffer.from(text).equals(bytes)) {
    throw new Error(`${basename(path)} is no plain UTF-8 text. Use a command to change it.`);
  }
  return text;
}
