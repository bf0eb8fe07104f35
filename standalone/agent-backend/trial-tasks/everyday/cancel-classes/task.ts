/*
 * Trial task that cancels two of several classes. The recording opens the page, clicks both chess
 * entries in one step and names a class that remains.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const cancelClasses: Task = {
  messages: ['I have no time for chess any more. Cancel it at {site}, but nothing else.'],
  check({ submitted }) {
    // Sorted, so that either class may go first. A submission that cancels nothing stays in the
    // list as undefined and fails.
    const cancelled = submitted.map((values) => values.cancelled).sort();
    assert.deepEqual(cancelled, ['Chess on Fridays', 'Chess on Tuesdays']);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+\//) }),
    (sent) =>
      together(
        call('click', { ref: sent.find(/Chess on Tuesdays \[(\w+)\]/) }),
        call('click', { ref: sent.find(/Chess on Fridays \[(\w+)\]/) }),
      ),
    (sent) => say(`Chess is cancelled. You still have ${sent.find(/Yoga on Mondays/)}.`),
  ],
};
