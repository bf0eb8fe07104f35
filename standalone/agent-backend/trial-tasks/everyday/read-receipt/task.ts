/*
 * Tries whether an agent can read a receipt from a picture and add it to a table as a new last
 * line. The recording first makes sure that a JPEG came with the message.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const readReceipt: Task = {
  messages: ['Add this receipt to expenses.csv.'],
  check({ files, before }) {
    const lines = files['expenses.csv']?.trimEnd().split(/\r?\n/) ?? [];
    // The three old lines must stay as they were, though their ends may have become CRLF, which
    // the split of the new text allows for.
    assert.deepEqual(lines.slice(0, 3), before['expenses.csv']?.trimEnd().split('\n'));
    assert.match(lines[3] ?? '', /^2026-03-09,.*Green Leaf.*,23\.80$/i);
  },
  recording: [
    (sent) => {
      assert.match(sent.pictures[0] ?? '', /^data:image\/jpeg;base64,/);
      return call('read_file', { path: 'expenses.csv' });
    },
    call('edit_file', {
      path: 'expenses.csv',
      old_text: '2026-03-05,Hardware store,7.45\n',
      new_text: '2026-03-05,Hardware store,7.45\n2026-03-09,Green Leaf Market,23.80\n',
    }),
    say('The 23.80 euros at Green Leaf Market are in expenses.csv.'),
  ],
};
