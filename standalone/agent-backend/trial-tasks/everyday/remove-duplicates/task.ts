/*
 * Tries whether an agent tells true copies from pictures with similar names. The recording
 * compares checksums before it deletes anything, and the check compares the names that are left.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const removeDuplicates: Task = {
  messages: [
    'Some photos are here twice. Delete the copies and keep the one with the better name of each.',
  ],
  check({ files }) {
    // The order counts too: beach-2.svg comes first because a hyphen sorts before a full stop.
    assert.deepEqual(Object.keys(files), [
      'photos/beach-2.svg',
      'photos/beach.svg',
      'photos/cake.svg',
      'photos/harbour.svg',
    ]);
  },
  recording: [
    call('run_command', { command: 'cd photos && cksum *' }),
    (sent) => {
      // cksum prints checksum, size and name on each line; the size is skipped.
      const sums = [...sent.result.matchAll(/^(\d+) \d+ (.+)$/gm)];
      const sumOf = (name: string) => sums.find(([, , file]) => file === name)?.[1];
      assert.equal(sumOf('beach (1).svg'), sumOf('beach.svg'));
      return call('run_command', { command: "rm 'photos/beach (1).svg' photos/IMG_0412.svg" });
    },
    say('Two copies are gone. beach-2.svg stays: it is a different picture.'),
  ],
};
