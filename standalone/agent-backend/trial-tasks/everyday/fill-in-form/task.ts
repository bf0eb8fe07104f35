/*
 * Trial task that fills in a form for a class and reports the number it gives. The recording goes
 * from the start page to the form, fills one field with each step and looks up every ref anew. The
 * answer takes the number from the page that follows "Send".
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const fillInForm: Task = {
  messages: [
    'Enrol me at {site} in the class that is on Thursdays. I am Ann Lee, ann@example.test, and a beginner. Tell me my number.',
  ],
  check({ answer, submitted }) {
    // These are the form's values, not its labels: "Drawing" is typed, and 'drawing' is sent.
    assert.deepEqual(submitted, [
      { name: 'Ann Lee', email: 'ann@example.test', class: 'drawing', beginner: 'yes' },
    ]);
    // The recording learns the number only after sending, so it also proves that the form went
    // through.
    assert.match(answer, /4711/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+/) }),
    (sent) => call('click', { ref: sent.find(/\[(\w+)\] link "Enrol"/) }),
    (sent) => call('type_text', { ref: sent.find(/\[(\w+)\] textbox "Name"/), text: 'Ann Lee' }),
    (sent) => {
      const ref = sent.find(/\[(\w+)\] textbox "E-mail"/);
      return call('type_text', { ref, text: 'ann@example.test' });
    },
    (sent) => call('type_text', { ref: sent.find(/\[(\w+)\] combobox "Class"/), text: 'Drawing' }),
    (sent) => call('click', { ref: sent.find(/\[(\w+)\] checkbox/) }),
    (sent) => call('click', { ref: sent.find(/\[(\w+)\] button "Send"/) }),
    (sent) => say(`You are enrolled. Your number is ${sent.find(/Your number is (\d+)/)}.`),
  ],
};
