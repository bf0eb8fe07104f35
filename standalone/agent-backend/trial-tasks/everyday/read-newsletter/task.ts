/*
 * Tries whether an agent can read a PDF in two columns and join facts from different places in it.
 * The recording reads the file once and builds its answer from the text, so the answer lacks the
 * date or the number if the columns come out mixed.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const readNewsletter: Task = {
  messages: [
    'I want to row in the regatta. What do I have to do for that, and until when must my locker be empty? It is in newsletter.pdf.',
  ],
  check({ answer }) {
    assert.match(answer, /555 ?0142/);
    assert.match(answer, /17(th)?( of)? April|April 17/i);
  },
  recording: [
    call('read_file', { path: 'newsletter.pdf' }),
    (sent) => {
      // In two columns, each sentence goes on in the next line of its own.
      const text = sent.result.replace(/\s+(\d+\t)?/g, ' ');
      // Without a match this is undefined, and the check then finds no date in the answer.
      const [lockers] = /Whatever is still in them after Friday 17 April/.exec(text) ?? [];
      const [number] = /Her number is 555 0142/.exec(text) ?? [];
      return say(`${lockers} is gone. Call Ines Roth. ${number}.`);
    },
  ],
};
