import { fstatSync, ftruncateSync, writeFileSync } from 'node:fs';

/** Adds a line to an open file: whole, or not at all when the disk is full. */
export function appendLine(descriptor: number, line: string): void {
  const { size } = fstatSync(descriptor);
  try {
    // Unlike a single write it goes on until everything is written, or fails.
    writeFileSync(descriptor, `${line}\n`);
  } catch (error) {
    // The next line would go on where this one broke off, and neither could be read.
    ftruncateSync(descriptor, size);
    throw error;
  }
}
