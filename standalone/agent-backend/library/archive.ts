import { isUtf8 } from 'node:buffer';
import { posix } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { type Entry, fromBufferPromise, getFileNameLowLevel, type ZipFile } from 'yauzl';
import { say } from '../../texts/index.ts';

/** A file from a package that may come from anywhere. */
export interface PackedFile {
  /** Uses slashes, and never leads out of the package. */
  path: string;
  size: number;
  isExecutable: boolean;
  /** It may lead anywhere, so it is never followed. Code hosts also pack those of a repository. */
  isLink: boolean;
  read(): Promise<Buffer>;
}

/** Files that macOS adds for itself. */
export const MAC_FILE = /^__MACOSX\/|(^|\/)(\.DS_Store$|\._[^/]*$)/;

const MOST_FILES = 10_000;
const UNPACKED_LIMIT = 200 * 1024 * 1024;
/** The most that macOS allows. */
const LONGEST_PATH = 1024;
/** The bits of a Unix mode that say what kind of file it is. */
const KIND_MASK = 0o170000;
const LINK = 0o120000;
/** The flag of an entry whose name is in UTF-8. */
const UTF_8 = 0x800;

/** Lists the files of a ZIP archive without unpacking them. Refuses a malicious archive. */
export async function readArchive(bytes: Uint8Array): Promise<PackedFile[]> {
  const archive = await fromBufferPromise(Buffer.from(bytes)).catch(() => {
    throw new Error(say('The file is no ZIP archive, or a part of it is missing'));
  });
  if (archive.entryCount > MOST_FILES) throw tooManyFiles();
  const files: PackedFile[] = [];
  // This refuses absolute paths, paths that lead out of the folder, and wrong sizes.
  for await (const entry of archive.eachEntry()) {
    const path = posix.normalize(nameOf(entry));
    const mode = modeOf(entry);
    if (entry.isEncrypted()) throw new Error(say('The archive is protected with a password'));
    if (path.endsWith('/') || MAC_FILE.test(path)) continue;
    files.push({
      path,
      size: entry.uncompressedSize,
      isExecutable: (mode & 0o111) !== 0,
      isLink: (mode & KIND_MASK) === LINK,
      read: () => readEntry(archive, entry),
    });
  }
  checkFiles(files);
  return files;
}

/** Refuses files that some systems couldn't store unchanged. */
export function checkFiles(files: PackedFile[]): void {
  if (files.length > MOST_FILES) throw tooManyFiles();
  const total = files.reduce((sum, { size }) => sum + size, 0);
  if (total > UNPACKED_LIMIT) {
    throw new Error(
      say('The files take more than {size} MB when unpacked', { size: UNPACKED_LIMIT / 1024 ** 2 }),
    );
  }
  const long = files.find(({ path }) => path.length > LONGEST_PATH);
  if (long) {
    const path = `${long.path.slice(0, 100)}…`;
    throw new Error(say('Not every computer allows this name for a file: {path}', { path }));
  }
  const folders = new Set(files.flatMap(({ path }) => foldersOf(path)));
  checkNames([...folders, ...files.map(({ path }) => path)]);
}

/**
 * Many file systems ignore case and the difference between the two encodings of accented letters.
 */
export function checkNames(names: string[]): void {
  const known = new Map<string, string>();
  for (const name of names) {
    const key = name.normalize('NFC').toLowerCase();
    const other = known.get(key);
    if (other !== undefined) {
      throw new Error(
        say('Not every computer can tell these two names apart: {other} and {name}', {
          other,
          name,
        }),
      );
    }
    known.set(key, name);
  }
}

function foldersOf(path: string): string[] {
  const names = path.split('/').slice(0, -1);
  return names.map((_, index) => names.slice(0, index + 1).join('/'));
}

function tooManyFiles(): Error {
  return new Error(say('There are more than {count} files in it', { count: MOST_FILES }));
}

/**
 * macOS writes names in UTF-8 without saying so, and takes accented letters apart. Texts that refer
 * to the files don't.
 */
function nameOf({ fileName, fileNameRaw, generalPurposeBitFlag, extraFields }: Entry): string {
  const name = isUtf8(fileNameRaw)
    ? getFileNameLowLevel(generalPurposeBitFlag | UTF_8, fileNameRaw, extraFields, false)
    : fileName;
  return name.normalize();
}

/** Returns 0 if the program that made the archive doesn't record modes. */
function modeOf({ versionMadeBy, externalFileAttributes }: Entry): number {
  const isUnix = versionMadeBy >> 8 === 3;
  return isUnix ? externalFileAttributes >>> 16 : 0;
}

async function readEntry(archive: ZipFile, entry: Entry): Promise<Buffer> {
  return buffer(await archive.openReadStreamPromise(entry));
}
