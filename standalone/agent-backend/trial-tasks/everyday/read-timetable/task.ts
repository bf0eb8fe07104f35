/*
 * Tries whether an agent can find one line in a web page too long to be shown at once. The
 * recording searches the saved page for the date.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const readTimetable: Task = {
  messages: ['{site} lists the ferries of 2026. When does the last one leave on 24 December?'],
  check({ answer }) {
    assert.match(answer, /\b(19|7):13\b/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    // Long pages come in parts.
    (sent) => call('search_files', { pattern: '24 Dec', path: sent.find(/path (\S+)$/m) }),
    ({ result }) => {
      // Takes the last match, which is the last ferry as long as the page lists a day's ferries by
      // time.
      const last = [...result.matchAll(/24 Dec 2026: (\d+:\d+)/g)].at(-1)?.[1];
      return say(`The last ferry on Christmas Eve leaves at ${last}.`);
    },
  ],
};
