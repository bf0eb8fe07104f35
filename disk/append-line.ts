import {
  existsSync,
  fstatSync,
  ftruncateSync,
  readFileSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';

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

/**
 * Reads the lines of such a file. Drops an incomplete last line, left when the program was killed.
 */
export function readWholeLines(file: string): string[] {
  if (!existsSync(file)) return [];
  const bytes = readFileSync(file);
  const end = bytes.lastIndexOf('\n') + 1;
  if (end < bytes.length) truncateSync(file, end);
  return bytes.toString('utf8', 0, end).split('\n').slice(0, -1);
}
