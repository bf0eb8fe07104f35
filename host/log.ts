import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

const MAXIMUM_BYTES = 10 * 1024 * 1024;

/** Messages start with an area tag, for example "[WINDOW] Page painted". */
export type Log = Record<'info' | 'warn' | 'error', (text: string) => void>;

/** Such as "2026-12-27 20:14 GMT+01:00", wherever the user is. */
const minutes = new Intl.DateTimeFormat('sv', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  timeZoneName: 'longOffset',
});

/**
 * Logs to the console and to `file`, which is rotated when it gets too large. There, the time stands
 * on a line of its own before the first entry of each minute.
 */
export function openLog(file: string): Log {
  let lastMinute = '';

  function write(level: keyof Log, text: string): void {
    const line = `[${level}]${text}`;
    console[level](line);
    try {
      const minute = minutes.format(new Date());
      appendLine(file, minute === lastMinute ? line : `${minute}\n${line}`);
      lastMinute = minute;
    } catch {
      // A full disk or a read-only folder must not stop the application. The console still works.
    }
  }
  return {
    info: (text) => write('info', text),
    warn: (text) => write('warn', text),
    error: (text) => write('error', text),
  };
}

// Synchronous, to keep the order and not to lose the last lines before a crash.
function appendLine(file: string, line: string): void {
  const size = statSync(file, { throwIfNoEntry: false })?.size;
  if (size === undefined) mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  else if (size >= MAXIMUM_BYTES) renameSync(file, `${file}.1`);
  appendFileSync(file, `${line}\n`, { mode: 0o600 });
}

/** Removes the credentials from a proxy address, for the log. */
export function maskProxy(address: string): string {
  return address.replace(/^([a-z][a-z\d+.-]*:\/\/)?.*@/is, '$1***@');
}
