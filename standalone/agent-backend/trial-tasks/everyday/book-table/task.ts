/*
 * Trial task that books a table through a form with rules of its own. The recording clicks "Book"
 * three times: too early, then with a date the page wants written differently, and at last
 * correctly. Each step builds on the messages that the one before it brought.
 */
import assert from 'node:assert/strict';
import type { Conversation } from '../../model/conversation.ts';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/**
 * The \w+ stands for any role, so this finds a field by its name alone. The name goes into the
 * pattern unescaped and must not contain special characters.
 */
const inField = (sent: Conversation, name: string, text: string) =>
  call('type_text', { ref: sent.find(new RegExp(`\\[(\\w+)\\] \\w+ "${name}"`)), text });
const book = (sent: Conversation) => call('click', { ref: sent.find(/\[(\w+)\] button "Book"/) });

export const bookTable: Task = {
  messages: [
    'Book a table for eight at {site} on 5 March 2027 at half past seven in the evening, for Ann Lee. See what they want from groups.',
  ],
  check({ submitted }) {
    // There must be just one submission, so the early clicks on "Book" may not count as bookings.
    // Values are text, also the number of guests.
    assert.deepEqual(submitted, [
      { name: 'Ann Lee', guests: '8', day: '2027-03-05', time: '19:30', room: 'Barn' },
    ]);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    // In haste, it books before it has read what they want.
    (sent) =>
      together(
        call('click', { ref: sent.find(/\[(\w+)\] section "Groups"/) }),
        inField(sent, 'Name', 'Ann Lee'),
        inField(sent, 'Guests', '8'),
        book(sent),
      ),
    (sent) => {
      // Of all results until now, only the first and the last have the whole page.
      assert.equal(sent.text.match(/button "Book"/g)?.length, 2);
      // The && first makes sure that the page complained about "Groups", and only then takes the
      // room from the text of that section.
      return together(
        inField(sent, 'Room', sent.find(/not read yet: "Groups"/) && sent.find(/book the (barn)/)),
        inField(sent, 'Day', '5 March 2027'),
        inField(sent, 'Time', '19:30'),
        book(sent),
      );
    },
    (sent) => {
      // The page has asked for another form by now, so 5 March 2027 becomes 2027-03-05. The fields
      // are found by their roles this time.
      const day = sent.find(/Write dates as/) && '2027-03-05';
      return together(
        call('type_text', { ref: sent.find(/\[(\w+)\] date/), text: day }),
        call('type_text', { ref: sent.find(/\[(\w+)\] time/), text: '19:30' }),
        book(sent),
      );
    },
    (sent) => {
      sent.find(/We look forward/);
      return say('The barn is booked for eight on 5 March at 19:30.');
    },
  ],
};
