import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { untilUnused } from './profile-in-use.ts';

test.skipIf(process.platform === 'win32')(
  'a browser waits until the earlier one has left its profile',
  async () => {
    const profile = await mkdtemp(join(tmpdir(), 'quelix-profile-'));
    onTestFinished(() => rm(profile, { recursive: true }));
    await untilUnused(profile);

    const earlier = createServer().listen(join(profile, 'socket'));
    await symlink(join(profile, 'socket'), join(profile, 'SingletonSocket'));
    let isFree = false;
    const waiting = untilUnused(profile).then(() => {
      isFree = true;
    });
    await sleep(200);
    expect(isFree).toBe(false);
    earlier.close();
    await waiting;
  },
);
