import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

const MAXIMUM_BYTES = 10 * 1024 * 1024;

/** Messages begin with an area tag, for example "[WINDOW] Page painted". */
export type Log = Record<'info' | 'warn' | 'error', (text: string) => void>;

/** Writes to the console and to `file`, which makes way for a new one when it is full. */
export function openLog(file: string): Log {
  function write(level: keyof Log, text: string): void {
    const line = `[${level}]${text}`;
    console[level](line);
    try {
      appendLine(file, line);
    } catch {
      // A full disk or a read-only folder must not stop the application: the console goes on.
    }
  }
  return {
    info: (text) => write('info', text),
    warn: (text) => write('warn', text),
    error: (text) => write('error', text),
  };
}

// Synchronous, so that lines keep their order and the last ones before a crash are there.
function appendLine(file: string, line: string): void {
  const size = statSync(file, { throwIfNoEntry: false })?.size;
  if (size === undefined) mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  else if (size >= MAXIMUM_BYTES) renameSync(file, `${file}.1`);
  appendFileSync(file, `${line}\n`, { mode: 0o600 });
}

/** A proxy address as it may be logged. */
export function maskProxy(address: string): string {
  return address.replace(/^([a-z][a-z\d+.-]*:\/\/)?.*@/is, '$1***@');
}
