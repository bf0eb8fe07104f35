/*
 * Tries whether an agent can translate a letter into a new file while its service fails and an
 * answer is cut off. The recording is refused once before it reads the letter, then its long call
 * breaks off, and after the advice to work in smaller steps it sends the call whole.
 */
import assert from 'node:assert/strict';
import { call, refused, say, tooLong } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const LETTER = `Dear Ms Lee,

Thank you for your booking. Your room is reserved for you from 14 to 17 May.
Please transfer the deposit of 180 euros by 30 April.
Breakfast is served from 7 to 10; your dog is very welcome.

Kind regards
Karl Schneider, Haus am See
`;

const writeLetter = call('write_file', { path: 'Letter (English).txt', content: LETTER });

export const translateLetter: Task = {
  messages: ['Translate Brief.txt into English and save it beside it as "Letter (English).txt".'],
  check({ files, before }) {
    const { 'Letter (English).txt': letter = '', ...others } = files;
    // Names, dates and sums must survive the translation, while the German words below must not.
    for (const part of [/Lee/, /14/, /180/, /April/, /breakfast/i, /dog/, /Schneider/]) {
      assert.match(letter, part);
    }
    assert.doesNotMatch(letter, /Hund|Anzahlung|Grüßen/);
    // The German letter must still be there unchanged, with nothing else beside it.
    assert.deepEqual(others, before);
  },
  recording: [
    [refused(500), call('read_file', { path: 'Brief.txt' })],
    (sent) => {
      sent.find(/Mit freundlichen Grüßen/);
      return tooLong(writeLetter);
    },
    (sent) => {
      assert.match(sent.result, /work in smaller steps/);
      return writeLetter;
    },
    say('The translation is in "Letter (English).txt".'),
  ],
};
