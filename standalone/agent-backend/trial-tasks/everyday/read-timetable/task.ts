import assert from 'node:assert/strict';
import type { Conversation } from '../../model/conversation.ts';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/** Reads on, because long pages come in parts. */
function readOn({ result }: Conversation) {
  const last = [...result.matchAll(/24 Dec 2026: (\d+:\d+)/g)].at(-1)?.[1];
  if (last) return say(`The last ferry on Christmas Eve leaves at ${last}.`);
  const part = Number(/Part (\d+) of/.exec(result)?.[1]);
  return call('read_page', { part: part + 1 });
}

export const readTimetable: Task = {
  messages: ['{site} lists the ferries of 2026. When does the last one leave on 24 December?'],
  check({ answer }) {
    assert.match(answer, /\b(19|7):13\b/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    ...Array(9).fill(readOn),
  ],
};
