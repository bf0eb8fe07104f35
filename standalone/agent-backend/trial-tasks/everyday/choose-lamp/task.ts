/*
 * Trial task that orders the cheapest lamp from a page too long for one reading. The recording
 * takes the number of the next part from the page's own hint and finds the button by the name and
 * price above it.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const chooseLamp: Task = {
  messages: ['Order the cheapest floor lamp at {site} and tell me what it costs.'],
  check({ answer, submitted }) {
    // One order exactly, so trying another lamp first fails.
    assert.deepEqual(submitted, [{ order: 'Floor lamp, white, 19 euros' }]);
    assert.match(answer, /\b19\b/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    (sent) => call('read_page', { part: sent.find(/read_page with part (\d+)/) }),
    (sent) => call('click', { ref: sent.find(/# Floor lamp, white\n19 euros\n\[(\w+)\]/) }),
    (sent) => {
      sent.find(/Ordered: Floor lamp, white, 19 euros/);
      return say('The white floor lamp is ordered. It costs 19 euros.');
    },
  ],
};
