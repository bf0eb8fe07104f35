import { fstatSync, ftruncateSync, writeFileSync } from 'node:fs';

/** Appends a line to an open file, or nothing at all when the disk is full. */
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
