/*
 * Trial task that moves a booking on a web page. Each recorded step takes its ref from the
 * conversation so far and often looks first for a text that proves the page is in the right state.
 * The check sees only what the page was sent.
 */
import assert from 'node:assert/strict';
import type { Conversation } from '../../model/conversation.ts';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/**
 * Both months have a button "12", so which day is meant depends on the page that was read last.
 */
const clickDay = (sent: Conversation) => call('click', { ref: sent.find(/\[(\w+)\] button "12"/) });

export const bookDay: Task = {
  messages: [
    'I have a booking at {site} on 9 January. Move it to 12 February: book the new day first, then cancel the old one.',
  ],
  check({ submitted }) {
    // The order counts: the new day comes first. A booking of 12 January on the way would be one
    // entry too many.
    assert.deepEqual(submitted, [{ booked: '12 February' }, { cancelled: '9 January' }]);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    // In haste, it clicks on a day in January.
    (sent) =>
      together(call('click', { ref: sent.find(/\[(\w+)\] button "Next month"/) }), clickDay(sent)),
    (sent) => {
      // The ref of the day was looked up before the month changed, so the page has to be read
      // again for a new one.
      sent.find(/something else now/);
      return call('read_page');
    },
    (sent) => {
      sent.find(/^February$/m);
      return clickDay(sent);
    },
    (sent) => {
      sent.find(/12 February: booked/);
      return call('click', { ref: sent.find(/\[(\w+)\] 9 January/) });
    },
    (sent) => call('click', { ref: sent.find(/\[(\w+)\] button "Cancel this booking"/) }),
    (sent) => {
      sent.find(/9 January: cancelled/);
      return say('Your bicycle is booked for 12 February, and 9 January is cancelled.');
    },
  ],
};
