import {
  closeSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { whenFreeSync } from './when-free.ts';

/** Opens such a file to append lines, and creates it if it doesn't exist. */
export function openLines(file: string): number {
  return whenFreeSync(file, () => openSync(file, 'a', 0o600));
}

/** Appends a line to an open file. If the disk is full, it throws and the file stays unchanged. */
export function appendLine(descriptor: number, line: string): void {
  const { size } = fstatSync(descriptor);
  try {
    // Unlike `writeSync`, this either writes everything or throws.
    writeFileSync(descriptor, `${line}\n`);
  } catch (error) {
    // Otherwise the next line would continue this fragment, and neither could be read.
    ftruncateSync(descriptor, size);
    throw error;
  }
}

/** `onCut` is called if the last line was incomplete. */
export function readWholeLines(file: string, onCut?: () => void): Iterable<string> {
  return splitLines(readLineBytes(file, onCut));
}

/**
 * Reads the lines of such a file. Drops an incomplete last line, left when the program was killed.
 */
export function readLineBytes(file: string, onCut?: () => void): Buffer {
  const bytes = readIfAny(file);
  const end = bytes.lastIndexOf('\n') + 1;
  if (end < bytes.length) {
    truncateSync(file, end);
    onCut?.();
  }
  return bytes.subarray(0, end);
}

/** Only a missing file counts as empty: one that the system refuses to read may be full. */
function readIfAny(file: string): Buffer {
  try {
    return whenFreeSync(file, () => readFileSync(file));
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT') return Buffer.alloc(0);
    // The system doesn't always name it.
    const named = new Error(`${file} can't be read: ${message}`, { cause: error });
    throw Object.assign(named, { code, path: file });
  }
}

/** One by one: a string has less room than a file. */
export function* splitLines(bytes: Buffer): Generator<string> {
  let start = 0;
  for (let end = bytes.indexOf('\n'); end >= 0; end = bytes.indexOf('\n', start)) {
    yield bytes.toString('utf8', start, end);
    start = end + 1;
  }
}

/**
 * Replaces all lines of such a file, and returns a descriptor for more in place of the given one. If this
 * throws, for example because the disk has no room for a second file, the given one stays usable.
 */
export function replaceLines(file: string, lines: string[], descriptor: number | null): number {
  const draft = `${file}.new`;
  let next: number;
  try {
    // Flushed, because a power cut right after the renaming could leave an empty file.
    const text = lines.map((line) => `${line}\n`).join('');
    writeFileSync(draft, text, { mode: 0o600, flush: true });
    next = openLines(draft);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
  // Windows doesn't replace an open file.
  if (descriptor !== null) closeSync(descriptor);
  try {
    whenFreeSync(file, () => renameSync(draft, file));
    return next;
  } catch {
    // The old lines are still good.
    closeSync(next);
    rmSync(draft, { force: true });
    return openLines(file);
  }
}
