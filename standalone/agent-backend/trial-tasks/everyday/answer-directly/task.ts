import assert from 'node:assert/strict';
import { say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const answerDirectly: Task = {
  messages: ['How many minutes are there in a week?'],
  request: { session_mode: 'workforce' },
  check({ answer, files }) {
    assert.match(answer, /10[,. ]?080/);
    assert.doesNotMatch(answer, /think>/, 'It holds what the model thought');
    assert.deepEqual(files, {});
  },
  recording: { coordinator: [say('60 times 24 times 7…\n</think>\n\nA week has 10,080 minutes.')] },
};
