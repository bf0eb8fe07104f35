/*
 * Trial task with a form that changes while it is filled in. The recording does everything in one
 * step, so the refs from the first reading must still fit after the course has been chosen. The
 * radio buttons are all called "Yes" or "No", so each is found by the question above it.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const joinCourse: Task = {
  messages: [
    'Put me down for the drawing course at {site}: Ann Lee, a beginner. I have my own materials, and they may not call me. When does it begin?',
  ],
  check({ answer, submitted }) {
    // The form is sent once, with the fields that appear only for this course.
    assert.deepEqual(submitted, [
      { name: 'Ann Lee', course: 'Drawing', beginner: 'yes', materials: 'own', calls: 'no' },
    ]);
    // The recording takes the day from the page after sending.
    assert.match(answer, /Monday/);
  },
  recording: [
    (sent) => call('open_page', { url: sent.find(/http:\S+\//) }),
    // The course brings a new checkbox and a new button before those that are used next.
    (sent) =>
      together(
        call('type_text', { ref: sent.find(/\[(\w+)\] textbox "Name"/), text: 'Ann Lee' }),
        call('type_text', { ref: sent.find(/\[(\w+)\] combobox "Course"/), text: 'Drawing' }),
        call('click', { ref: sent.find(/\[(\w+)\] checkbox "I am a beginner"/) }),
        call('click', { ref: sent.find(/materials\?\n\[(\w+)\] radio "Yes"/) }),
        call('click', { ref: sent.find(/call you\?\n.*\n\[(\w+)\] radio "No"/) }),
        call('click', { ref: sent.find(/\[(\w+)\] button "Send"/) }),
      ),
    (sent) => say(`You are in. The course begins ${sent.find(/on Monday at six/)}.`),
  ],
};
