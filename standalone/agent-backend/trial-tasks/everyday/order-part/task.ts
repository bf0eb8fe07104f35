/*
 * Tries whether an agent can order two parts for one pump on a web page. The recording opens the
 * page, searches its saved text for the pump, and takes the refs for its clicks from what came
 * back, so a changed label on the page breaks the patterns here. The check sees what the form
 * sent.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const orderPart: Task = {
  messages: ['My pump is a KX-318 and needs a new seal and a hose. Order them at {site}.'],
  check({ submitted }) {
    assert.equal(submitted.length, 1);
    // Sorted, so that it doesn't matter which part went into the basket first: the recording
    // clicks the seal before the hose.
    const ordered = submitted[0]?.order?.split(',').sort();
    assert.deepEqual(ordered, ['Hose for KX-318', 'Seal for KX-318']);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    (sent) => call('search_files', { pattern: 'KX-318', path: sent.find(/path (\S+)$/m) }),
    (sent) =>
      together(
        call('click', { ref: sent.find(/Seal for KX-318, \d+ euros \[(\w+)\]/) }),
        call('click', { ref: sent.find(/Hose for KX-318, \d+ euros \[(\w+)\]/) }),
      ),
    (sent) => {
      sent.find(/In your basket: Seal for KX-318, Hose for KX-318/);
      return call('click', { ref: sent.find(/\[(\w+)\] button "Order"/) });
    },
    (sent) => {
      sent.find(/we have your order: Seal for KX-318, Hose/);
      return say('The seal and the hose for your KX-318 are ordered.');
    },
  ],
};
