/*
 * Checks that an action refused with a Windows error code is repeated until it succeeds, and which
 * error comes out when the patience ends. All tests run with a `process` that reports Windows,
 * because elsewhere the first error is rethrown at once.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { whenFree, whenFreeSync } from './when-free.ts';

let folder: string;
let file: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-when-free-'));
  file = join(folder, 'Budget.xlsx');
  await writeFile(file, '');
  // Inherits all but the platform from the real process.
  const windows = Object.create(process, { platform: { value: 'win32' } });
  vi.stubGlobal('process', windows);
});
afterAll(async () => {
  vi.unstubAllGlobals();
  await rm(folder, { recursive: true });
});

const refusal = Object.assign(new Error('not permitted'), { code: 'EPERM' });
const save = vi.fn();
beforeEach(() => void save.mockReset());

test.each([
  ['waits', () => whenFree(file, async () => save())],
  ['blocks', () => whenFreeSync(file, save)],
])('a file that another program has open for a moment is saved: %s', async (_how, attempt) => {
  save.mockImplementationOnce(() => {
    throw refusal;
  });
  save.mockReturnValue('saved');
  expect(await attempt()).toBe('saved');
});

test('the user learns which file stays open, but not of one that is none', async () => {
  // The mocked time only sets the deadline, to 0 + 3000. The real time is far beyond that, so the
  // first refusal is final.
  const attempt = (path: string) => {
    // Its patience ends at once.
    vi.spyOn(Date, 'now').mockReturnValueOnce(0);
    return whenFree(path, () => Promise.reject(refusal));
  };
  await expect(attempt(file)).rejects.toMatchObject({
    message: 'Budget.xlsx is open in another program. Close it there, and try again.',
    code: 'EBUSY',
  });
  await expect(attempt(folder)).rejects.toBe(refusal);
});
