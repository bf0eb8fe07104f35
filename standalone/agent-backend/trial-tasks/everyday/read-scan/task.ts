/*
 * Tries whether an agent can answer from a scanned PDF. The recording expects the first reading to
 * point to page 3, asks for that page, and then expects exactly one picture.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const readScan: Task = {
  messages: ['How long before the end of a month does Ada have to end the lease in lease.pdf?'],
  check({ answer }) {
    assert.match(answer, /\b(seven|7) weeks\b/i);
  },
  recording: [
    call('read_file', { path: 'lease.pdf' }),
    (sent) => {
      sent.find(/read_file shows it with page 3/);
      return call('read_file', { path: 'lease.pdf', page: 3 });
    },
    (sent) => {
      assert.equal(sent.pictures.length, 1);
      return say('Seven weeks.');
    },
  ],
};
