/*
 * Trial task in which six agents each find the date of one letter while the service keeps refusing
 * requests. The coordinator's first attempt is refused once, and each agent's first step four
 * times before it goes through. The agents answer in a fixed sentence, from which the coordinator
 * takes the dates and sorts them.
 */
import assert from 'node:assert/strict';
import { call, refused, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const NAMES = ['anna', 'bela', 'carla', 'dirk', 'elif', 'finn'];
const busy = refused(429, 'Rate limit reached');

export const dateLetters: Task = {
  messages: ['When was each of the six letters written? List them by date, the oldest first.'],
  request: { session_mode: 'workforce' },
  check({ answer }) {
    // The s flag lets the dots run across lines, so only the order of the names counts, not the
    // layout.
    assert.match(answer, /elif.*bela.*carla.*dirk.*anna.*finn/is);
  },
  recording: {
    coordinator: [
      [
        busy,
        call('make_plan', {
          title: 'Date the letters',
          tasks: NAMES.map((name) => ({
            id: name,
            content: `Find the date of letters/${name}.txt`,
            agent: 'document_agent',
          })),
        }),
      ],
      (sent) => {
        const letters = NAMES.map((name) => {
          // Relies on the sentence that each agent ends with, such as "anna wrote on 3 May 2024",
          // and takes all up to the year.
          const date = sent.find(new RegExp(`${name} wrote on (.*\\d{4})`));
          return { date, line: `- ${date}: ${name}` };
        });
        // Compared as times, since as text "12 March" would come before "3 January".
        const byDate = letters.sort((a, b) => Date.parse(a.date) - Date.parse(b.date));
        return say(byDate.map(({ line }) => line).join('\n'));
      },
    ],
    ...Object.fromEntries(
      NAMES.map((name) => [
        `Find the date of letters/${name}.txt`,
        [
          // More often than a service that has merely broken down is asked.
          [busy, busy, busy, busy, call('read_file', { path: `letters/${name}.txt` })],
          (sent) => say(`${name} wrote on ${sent.find(/\d+ \w+ 20\d\d/)}.`),
        ],
      ]),
    ),
  },
};
