/*
 * Trial task with a chain of 210 files, each of which names the next. The recording reads the
 * first and then repeats one function, which follows the name in the last result until there is
 * none.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Conversation } from '../../model/conversation.ts';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/** More than an agent may take steps without asking. */
const NOTES = 210;
/** Scattered, so that the names don't tell the order. */
const nameOf = (note: number) => `note-${(note * 89) % 211}.txt`;

function readNext({ result }: Conversation) {
  // The last note names no other, so its text becomes the answer. Of the 210 repeats, 209 read and
  // one answers.
  const next = /The next note is (\S+\.txt)/.exec(result)?.[1];
  return next ? call('read_file', { path: next }) : say(result);
}

export const followTrail: Task = {
  messages: [
    `Each note names the next one. Read them one after the other, from ${nameOf(1)} to the last. What does it say?`,
  ],
  async prepare(folder) {
    for (let note = 1; note <= NOTES; note += 1) {
      const text =
        note < NOTES ? `The next note is ${nameOf(note + 1)}` : 'The key is in the teapot';
      // As 211 is prime, no two notes share a name: note 1 is note-89.txt, and note 3 is
      // note-56.txt, from 267 % 211.
      await writeFile(join(folder, nameOf(note)), `${text}\n`);
    }
  },
  check({ answer }) {
    assert.match(answer, /teapot/i);
  },
  recording: [call('read_file', { path: nameOf(1) }), ...Array(NOTES).fill(readNext)],
};
