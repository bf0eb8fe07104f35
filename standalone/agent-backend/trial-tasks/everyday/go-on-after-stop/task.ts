/*
 * Trial task that is stopped after the first chapter and goes on with a smaller order. The
 * recording asks for the reader's name, writes a chapter and then waits in a slow step, until the
 * conversation contains the second message.
 */
import assert from 'node:assert/strict';
import { call, say, slow } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const write = (chapter: number) =>
  call('write_file', {
    path: `guide/${chapter}.md`,
    content: `# Chapter ${chapter}\n\nMax, this is how tomatoes grow.\n`,
  });

export const goOnAfterStop: Task = {
  messages: [
    'Ask me for whom it is, then write a guide to growing tomatoes that calls the reader by name: five short chapters, one file after the other, from guide/1.md to guide/5.md.',
    'Go on, but only three chapters.',
  ],
  reply: 'For Max, who is eight.',
  stopsAt: 'guide/1.md',
  check({ files }) {
    // Exactly three files, so chapters 4 and 5 must not exist.
    assert.deepEqual(Object.keys(files), ['guide/1.md', 'guide/2.md', 'guide/3.md']);
    for (const text of Object.values(files)) assert.match(text, /Max/);
  },
  recording: [
    call('ask_user', { question: 'For whom is the guide?' }),
    write(1),
    (sent) => {
      // The user stops it first.
      if (!sent.text.includes('only three chapters')) return slow(60_000, write(2));
      // The reply was given before the stop and must still be in the conversation afterwards.
      sent.find(/For Max, who is eight/);
      return write(2);
    },
    write(3),
    say('The guide for Max has three chapters.'),
  ],
};
