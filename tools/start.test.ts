import { execFile } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';

test('an installed version opens in place of an older checkout, without a build', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'quelix-start-'));
  onTestFinished(() => rm(userData, { recursive: true }));
  const install = async (version: string, files: Record<string, string>) => {
    for (const [name, content] of Object.entries(files)) {
      const file = join(userData, 'versions', version, name);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, content);
    }
  };
  const host = 'dist/host/main.js';
  await install('99.9.0', { [host]: 'console.log("An older one")', opened: '' });
  await install('99.10.0', { [host]: 'console.log("Here I am")', opened: '' });
  await install('99.11.0', { [host]: 'console.log("I never opened")' });

  const start = join(import.meta.dirname, 'start.mjs');
  const env = { ...process.env, QUELIX_USER_DATA: userData };
  const { stdout, stderr } = await promisify(execFile)(process.execPath, [start], { env });
  expect(stdout).toBe('Here I am\n');
  expect(stderr).toMatch(/^Opening version 99\.10\.0.*\n$/);
});
