/*
 * Trial task that counts errors in a log. The recording puts N for the first number in each
 * message, so that those which differ only there are counted together, and then searches for the
 * time of the first one.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const findFrequentError: Task = {
  messages: [
    'shop.txt is the log of our shop. Which error comes most often, how often, and since when?',
  ],
  check({ answer }) {
    assert.match(answer, /gateway|connection reset/i);
    // The number may also be a word.
    assert.match(answer, /\b12\b|twelve/i);
    assert.match(answer, /0?6:21/);
  },
  recording: [
    call('run_command', {
      command: "grep ERROR shop.txt | cut -d' ' -f3- | sed 's/[0-9]\\+/N/' | sort | uniq -c",
    }),
    call('search_files', { pattern: 'gateway.*reset', path: 'shop.txt' }),
    (sent) =>
      say(
        `The payment gateway resets the connection: ${sent.find(/(\d+) payment gateway/)} times since ${sent.find(/2026-03-09T(\d+:\d+)/)}.`,
      ),
  ],
};
