/*
 * Tries whether an agent can compare prices in a table on a web page and rent the right boat. The
 * recording clicks a ref before it has seen the page, and must still get the table afterwards.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const rentBoat: Task = {
  messages: [
    'We are four and want a boat for a whole day. Rent the cheapest one at {site} and tell me what it costs and where it is.',
  ],
  check({ answer, submitted }) {
    assert.deepEqual(submitted, [{ rent: 'rowing boat' }]);
    assert.match(answer, /\b38\b/);
    assert.match(answer, /\b7\b/);
  },
  recording: [
    // Guesses what it can't know yet.
    (sent) =>
      together(call('open_page', { url: sent.find(/http:\S+/) }), call('click', { ref: 'e3' })),
    (sent) => {
      sent.find(/\| Boat \| Seats \| an hour \| a day \| a week \| Rent \|/);
      // The cells for an hour and a week are empty in this row, hence the two spaces between their
      // bars.
      return call('click', {
        ref: sent.find(/\| Rowing boat \| 4 \| {2}\| 38 \| {2}\| \[(\w+)\]/),
      });
    },
    (sent) => say(`The rowing boat costs 38 euros. It is at ${sent.find(/pier \d+/)}.`),
  ],
};
