/*
 * Starts real Node processes as new versions and checks what `handOver` makes of their reports,
 * their silent end or their refusal to end.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { identify } from '#host/services/backend/index.ts';
import { handOver } from './hand-over.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-hand-over-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

/** Starts a version whose host is this script. */
async function start(script: string): Promise<string | null> {
  const program = join(folder, 'main.cjs');
  // `process.send` exists because `handOver` opens a message channel to the process it starts.
  await writeFile(program, `const tell = (failure) => process.send({ failure });\n${script}`);
  // A report or an end decides long before the 60 seconds are over; 100 ms keep the wait for a
  // stubborn process short.
  return handOver(program, [], { pageMs: 60_000, endMs: 100 });
}

// Only null means success: the empty reason of a version that ended without a report is still a
// failure.
test.each([
  ['takes over when its page has come up', 'tell(null)', null],
  ['that ends without a page does not', 'process.exit()', ''],
])('a new version %s', async (_what, script, failure) => {
  expect(await start(script)).toBe(failure);
});

test('a new version that fails is ended, whatever it still does', async () => {
  const file = JSON.stringify(join(folder, 'id'));
  // The id is written before the report, so the file is there once `start` returns. The handler
  // and the interval keep the process alive through SIGTERM.
  const program = `require('node:fs').writeFileSync(${file}, String(process.pid));
    process.on('SIGTERM', () => {});
    tell('No display');
    setInterval(() => {}, 1000);`;
  expect(await start(program)).toBe('No display');
  const id = Number(await readFile(join(folder, 'id'), 'utf8'));
  await expect.poll(() => identify(id)).toBeNull();
});
