/*
 * Trial task for a team: two agents read an offer each, and a third writes the recommendation. The
 * recording has one list of steps for the coordinator and one for each task, under the same words
 * as the task's content. Results travel as text: what the readers say goes into the file, and what
 * the writer says lets the coordinator finish.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const chooseOffer: Task = {
  messages: [
    'Compare the two painters and write recommendation.md: the total price of each, and whom to take if it has to be done before May.',
  ],
  request: { session_mode: 'workforce' },
  check({ files }) {
    const { 'recommendation.md': text = '' } = files;
    // Thousands may be written 1480, 1,480 or 1.480.
    for (const fact of [/1[,.]?480/, /1[,.]?590/, /Huber/]) assert.match(text, fact);
  },
  recording: {
    coordinator: [
      call('make_plan', {
        title: 'Choose a painter',
        tasks: [
          { id: 'a', content: 'Read the Brightwork offer', agent: 'document_agent' },
          { id: 'b', content: 'Read the Huber offer', agent: 'developer_agent' },
          {
            id: 'c',
            content: 'Write recommendation.md',
            agent: 'document_agent',
            depends_on: ['a', 'b'],
          },
        ],
      }),
      (sent) => {
        // These words come from the last answer of the writing task, so the coordinator can't
        // finish before it has that result.
        sent.find(/Huber is the one/);
        return say('Take Maler Huber: 110 euros more, but done in April. See recommendation.md.');
      },
    ],
    'Read the Brightwork offer': [
      call('read_file', { path: 'offer-brightwork.txt' }),
      say('Brightwork: 1,480 euros in all, from 4 May.'),
    ],
    'Read the Huber offer': [
      call('read_file', { path: 'offer-maler-huber.txt' }),
      say('Huber: 2 × 690 + 210 = 1,590 euros, from 20 April.'),
    ],
    'Write recommendation.md': [
      (sent) => {
        // Both lines are there only because this task depends on a and b. Their wording must begin
        // as the readers' answers do.
        const offers = [sent.find(/Brightwork: .*/), sent.find(/Huber: .*/)];
        const content = `${offers.map((offer) => `- ${offer}\n`).join('')}\nBefore May only Huber can.\n`;
        return call('write_file', { path: 'recommendation.md', content });
      },
      say('recommendation.md is written. Huber is the one who can begin before May.'),
    ],
  },
};
