import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { showFailure } from './failure-window.ts';

test.skipIf(process.platform === 'win32')(
  'the window that explains a failed start leaves nothing behind once it is closed',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-failure-test-'));
    onTestFinished(async () => {
      vi.unstubAllEnvs();
      await rm(folder, { recursive: true, maxRetries: 10 });
    });
    const temporary = join(folder, 'tmp');
    const opened = join(folder, 'opened');
    const closed = join(folder, 'closed');
    await mkdir(temporary);
    const browser = join(folder, 'browser');
    // Writes into the profile before it reports itself opened, so the check for `state` can't come
    // too early. It then runs until `closed` exists, as a window stays until the user closes it.
    const program = `#!/bin/sh
      for one; do case "$one" in --user-data-dir=*) echo x > "\${one#*=}/state";; esac; done
      echo "$*" > '${opened}'
      while [ ! -e '${closed}' ]; do sleep 0.05; done`;
    writeFileSync(browser, program, { mode: 0o700 });
    vi.stubEnv('QUELIX_BROWSER', browser);
    // `tmpdir` reads this variable, so the profile is the only thing in the folder.
    vi.stubEnv('TMPDIR', temporary);

    await showFailure('Quelix', 'The disk is full');
    await expect.poll(() => existsSync(opened)).toBe(true);
    const [profile = ''] = readdirSync(temporary);
    expect(readdirSync(join(temporary, profile))).toEqual(['state']);
    writeFileSync(closed, '');
    await expect.poll(() => readdirSync(temporary)).toEqual([]);
  },
);
