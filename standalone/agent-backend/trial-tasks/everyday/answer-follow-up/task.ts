import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const answerFollowUp: Task = {
  messages: [
    'Which product in orders.csv brought in most?',
    'And how much more than the second one?',
  ],
  check({ endings, answer }) {
    assert.match(endings[0]?.text ?? '', /kettle/i);
    assert.match(answer, /\b156\b/);
  },
  recording: {
    'Which product in orders.csv': [
      call('read_file', { path: 'orders.csv' }),
      say('The kettle: 19 pieces brought in 741 euros.'),
    ],
    'And how much more': [
      (sent) => {
        sent.find(/19 pieces brought in 741 euros/);
        return call('search_files', { pattern: 'Toaster', path: 'orders.csv' });
      },
      (sent) => {
        sent.find(/1005;Toaster;4;45/);
        return say('156 euros more: the toaster brought in 585.');
      },
    ],
  },
};
