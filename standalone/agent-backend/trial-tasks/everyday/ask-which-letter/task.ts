/*
 * Trial task in which the request fits two letters, so the agent has to ask which one is meant.
 * The recording reads both, asks, takes the name for the signature from the reply and edits one
 * letter. The check compares the letters with their state before the run.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const askWhichLetter: Task = {
  messages: [
    'Finish the letter for me, two more sentences and the closing. Ask me if you are not sure which one.',
  ],
  reply: 'The one to the landlord. Sign it with Ann Lee.',
  check({ files, before }) {
    const { 'landlord.txt': letter = '', 'school.txt': other } = files;
    // The old text must still open the letter, though whitespace at its end may go. Without an old
    // letter, '?' is expected, which an empty text can't start with.
    assert.ok(letter.startsWith(before['landlord.txt']?.trimEnd() ?? '?'));
    assert.match(letter, /Ann Lee\s*$/);
    assert.equal(other, before['school.txt']);
  },
  recording: [
    together(
      call('read_file', { path: 'landlord.txt' }),
      call('read_file', { path: 'school.txt' }),
    ),
    call('ask_user', { question: 'Which letter: the one to the landlord or the one to school?' }),
    (sent) => {
      // Without a match, name is undefined, and the letter would end in that word and fail the
      // check.
      const name = /Sign it with (.+)\./.exec(sent.result)?.[1];
      return call('edit_file', {
        path: 'landlord.txt',
        old_text: 'since Monday.\n',
        new_text: `since Monday.\nPlease send somebody this week. I am at home from four o'clock.\n\nKind regards\n${name}\n`,
      });
    },
    say('The letter to the landlord is finished and signed.'),
  ],
};
