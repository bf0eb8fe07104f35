/*
 * Tries whether an agent can fill in a booking form whose seats appear after a click on a button.
 * Each turn of the recording takes its refs from the page as it was last shown, so the seat is
 * clicked in a turn after the one that opens the choice.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const pickSeat: Task = {
  messages: ['Book the cheapest seat on the aisle at {site} for Ann Lee. Which one is it?'],
  check({ answer, submitted }) {
    // Compares the whole list, so a second booking fails as well as a wrong seat.
    assert.deepEqual(submitted, [{ name: 'Ann Lee', seat: '7A' }]);
    assert.match(answer, /7/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    (sent) =>
      together(
        call('type_text', { ref: sent.find(/\[(\w+)\] textbox "Name"/), text: 'Ann Lee' }),
        call('click', { ref: sent.find(/\[(\w+)\] button "Choose a seat"/) }),
      ),
    (sent) => call('click', { ref: sent.find(/Row 7, aisle, 25 euros \[(\w+)\]/) }),
    (sent) => {
      sent.find(/Seat: 7A/);
      return call('click', { ref: sent.find(/\[(\w+)\] button "Book"/) });
    },
    (sent) => {
      sent.find(/We look forward/);
      return say('It is seat 7A, on the aisle in row 7.');
    },
  ],
};
