/*
 * Tries whether an agent can mend a discount that begins one piece too late. The check judges the
 * files that are left, while the recording plays the model's turns in order: run the tests, read
 * the code and its test together, edit, run the tests again, and answer.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const mendFailingTest: Task = {
  messages: ['A test fails here. Find the bug and mend it.'],
  check({ files, before }) {
    // Takes four spellings of one bound: for whole pieces, pieces > 9 holds from 10 on, just as
    // pieces >= 10 does.
    assert.match(files['price.js'] ?? '', /pieces >= 10|pieces > 9|10 <= pieces|9 < pieces/);
    // Making the test pass by changing the test doesn't count.
    assert.equal(files['test/price.js'], before['test/price.js']);
  },
  recording: [
    call('run_command', { command: 'npm test' }),
    (sent) => {
      sent.find(/not ok \d+ - ten pieces are cheaper|✖ ten pieces are cheaper/);
      return together(
        call('read_file', { path: 'price.js' }),
        call('read_file', { path: 'test/price.js' }),
      );
    },
    {
      text: '<think>It begins at eleven pieces.</think>',
      ...call('edit_file', { path: 'price.js', old_text: 'pieces > 10', new_text: 'pieces >= 10' }),
    },
    call('run_command', { command: 'npm test' }),
    (sent) => {
      assert.match(sent.result, /fail 0/);
      return say('The discount began at eleven pieces in place of ten. All tests pass now.');
    },
  ],
};
