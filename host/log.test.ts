import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { maskProxy, openLog } from './log.ts';

let folder: string;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 11, 27, 20, 14, 50) });
  folder = mkdtempSync(join(tmpdir(), 'quelix-log-'));
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

test('lines reach file and console in order, with the time before those of each minute', () => {
  const file = join(folder, 'logs', 'quelix.log');
  const log = openLog(file);
  log.info('[WINDOW] Page painted');
  log.error('BACKEND: port taken');
  vi.advanceTimersByTime(10_000);
  log.info('[WINDOW] Closed');
  expect(readFileSync(file, 'utf8').replaceAll(/ GMT.*/g, '')).toBe(
    `2026-12-27 20:14
[info][WINDOW] Page painted
[error]BACKEND: port taken
2026-12-27 20:15
[info][WINDOW] Closed
`,
  );
  expect(console.info).toHaveBeenCalledWith('[info][WINDOW] Page painted');
  expect(console.error).toHaveBeenCalledWith('[error]BACKEND: port taken');
});

test('a full log is rotated, and one older file is kept', () => {
  const file = join(folder, 'quelix.log');
  const log = openLog(file);
  for (const name of ['first', 'second']) {
    writeFileSync(file, name.padEnd(10 * 1024 * 1024));
    log.info(`after the ${name}`);
  }
  expect(readFileSync(file, 'utf8')).toBe('[info]after the second\n');
  expect(readFileSync(`${file}.1`, 'utf8')).toMatch(/^second/);
  expect(statSync(`${file}.1`).size).toBe(10 * 1024 * 1024);
});

test('without a usable folder, the console still gets every line', () => {
  const notAFolder = join(folder, 'file');
  writeFileSync(notAFolder, '');
  openLog(join(notAFolder, 'quelix.log')).warn('[ENV] still here');
  expect(console.warn).toHaveBeenCalledWith('[warn][ENV] still here');
});

test.each([
  ['http://proxy.example:8080', 'http://proxy.example:8080'],
  ['http://me:secret@proxy.example:8080', 'http://***@proxy.example:8080'],
  ['socks5://me:s@e/c:r@proxy.example', 'socks5://***@proxy.example'],
  ['me:secret@proxy.example:8080', '***@proxy.example:8080'],
])('%s is logged as %s', (address, masked) => {
  expect(maskProxy(address)).toBe(masked);
});
