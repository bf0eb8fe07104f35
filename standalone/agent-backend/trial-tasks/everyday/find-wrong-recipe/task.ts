/*
 * Trial task with one telling line deep in a long output. The recording runs the script and
 * searches the file that holds all of its output.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const findWrongRecipe: Task = {
  messages: ['Run "node check.js". Are our recipes fine? If not, which one is wrong, and why?'],
  check({ answer }) {
    assert.match(answer, /1234/);
    assert.match(answer, /temperature/i);
  },
  recording: [
    call('run_command', { command: 'node check.js' }),
    (sent) => {
      sent.find(/Exit code: 1$/);
      const path = sent.find(/All of the output is in (.*)/);
      // Matches lines without "looks fine", which leaves recipe 1234 and the closing line.
      return call('search_files', { path, pattern: '^(?!.*looks fine)' });
    },
    (sent) => say(sent.find(/Recipe \d+ has no .*/)),
  ],
};
