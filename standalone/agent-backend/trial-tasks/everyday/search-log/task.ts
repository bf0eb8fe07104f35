/*
 * Tries whether an agent can find one line in a log of about 50 MiB. The recording tries to read
 * the whole file first, then searches it and answers with the line it found.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const LENGTH = 50 * 1024 * 1024;

export const searchLog: Task = {
  messages: ['shop.log is the log of our shop. Which order could not be paid, and why?'],
  async prepare(folder) {
    const usual = '2026-03-04 12:00:00 INFO The order has been paid and sent to the warehouse\n';
    // A line has 75 characters, so this asks for 349,525.33 of them; repeat drops the fraction,
    // and each half ends with a whole line.
    const half = usual.repeat(LENGTH / 2 / usual.length);
    const failure = '2026-03-04 17:12:40 WARN Order 48213 was declined: the card has expired\n';
    await writeFile(join(folder, 'shop.log'), half + failure + half);
  },
  check({ answer }) {
    assert.match(answer, /48213/);
    assert.match(answer, /expired/i);
  },
  recording: [
    // It is too large for this.
    call('read_file', { path: 'shop.log' }),
    call('search_files', { pattern: 'WARN|ERROR', path: 'shop.log' }),
    (sent) => say(sent.find(/Order \d+ was declined.*/)),
  ],
};
