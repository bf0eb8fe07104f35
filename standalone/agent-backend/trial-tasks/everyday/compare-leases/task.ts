/*
 * Trial task that compares two leases and answers in the chat alone. The recording lists the
 * files, reads both leases in one step after a refused attempt, and then names the three changes.
 */
import assert from 'node:assert/strict';
import { call, refused, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const readBoth = together(
  call('read_file', { path: 'lease-2025.txt' }),
  call('read_file', { path: 'lease-2026.txt' }),
);

export const compareLeases: Task = {
  messages: ['What is different for me in the new lease? Just tell me, I need no file.'],
  check({ answer, files, before }) {
    // Each change has its own pattern, so an answer that leaves out one of the three fails.
    for (const change of [/1[,.]?240/, /six|6 months/i, /dogs?|pets?/i]) {
      assert.match(answer, change);
    }
    // The user wants no file, so the folder must be unchanged.
    assert.deepEqual(files, before);
  },
  recording: [
    call('list_files'),
    [refused(429), readBoth],
    (sent) => {
      sent.find(/notice of six months/);
      return say(
        'The rent goes up from 1,150 to 1,240 euros, notice is six months in place of three, and a dog now needs consent. The rest is the same.',
      );
    },
  ],
};
