/*
 * Runs real commands through `runCommand` in the system's temporary folder, to check how much of a
 * huge output reaches the caller and what becomes of an error in `onOutput`.
 */
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { runCommand } from './shell.ts';

const programs = { variables: {}, add() {} };

test.skipIf(process.platform === 'win32')('tells only so much of a flood of output', async () => {
  let told = '';
  const { exitCode, output } = await runCommand({
    command: 'yes | head -c 20000000',
    folder: tmpdir(),
    programs,
    signal: new AbortController().signal,
    limitMs: 60_000,
    onOutput: (text) => {
      told += text;
    },
  });
  expect(exitCode).toBe(0);
  expect(output.length).toBeLessThan(31_000);
  // The command writes 20,000,000 bytes; the callback may get more of them than the result, but
  // also not all.
  expect(told.length).toBeLessThan(1_200_000);
  expect(told).toMatch(/not shown\.\n$/);
});

test("a command fails if its output can't be written to disk", async () => {
  const run = runCommand({
    command: 'echo Hello',
    folder: tmpdir(),
    programs,
    signal: new AbortController().signal,
    limitMs: 60_000,
    // What this throws must reject the promise of `runCommand`.
    onOutput() {
      throw new Error('No space left on device');
    },
  });
  await expect(run).rejects.toThrow('No space left');
});
