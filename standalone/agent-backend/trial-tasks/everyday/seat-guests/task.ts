/*
 * Tries whether four agents can edit one file at once without losing each other's changes. TABLES
 * is the source of the notes, the tasks, the recordings and the wanted plan. The coordinator makes
 * one task for each table, and each worker reads its note and replaces the line of its own table.
 */
import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const TABLES = [
  ['Ann', 'Bela'],
  ['Carla', 'Dirk'],
  ['Elif', 'Finn'],
  ['Greta', 'Hugo'],
];
/**
 * Builds the old line, the new one and the wanted one alike, so that an edit finds its text
 * exactly.
 */
const line = (table: number, guests: string) => `Table ${table}: ${guests}\n`;
/**
 * Returns one block for each table, numbered from 1. A block has 5,000 lines of flowers with 12
 * characters each, so the plan has over 240,000 characters.
 */
const planWith = (guestsAt: (table: number) => string) =>
  // So long that writing it takes a moment.
  TABLES.map((_, index) => line(index + 1, guestsAt(index + 1)) + '~ flowers ~\n'.repeat(5000));

/** Several agents change the same file at the same time. */
export const seatGuests: Task = {
  messages: [
    'The notes in the folder tables say who sits where. Enter the guests in plan.txt, with a task of its own for each table, all at the same time.',
  ],
  request: { session_mode: 'workforce' },
  async prepare(folder) {
    await mkdir(join(folder, 'tables'));
    await writeFile(join(folder, 'plan.txt'), planWith(() => '?').join(''));
    for (const [index, guests] of TABLES.entries()) {
      await writeFile(join(folder, 'tables', `${index + 1}.txt`), guests.join(', '));
    }
  },
  check({ files }) {
    const wanted = planWith((table) => TABLES[table - 1]?.join(', ') ?? '');
    // An edit that was overwritten by another shows here as a question mark left in the plan.
    assert.ok(files['plan.txt'] === wanted.join(''), 'A guest or something else is missing');
  },
  recording: {
    coordinator: [
      call('make_plan', {
        title: 'Seat the guests',
        tasks: TABLES.map((_, index) => ({
          id: index + 1,
          content: `Enter the guests of tables/${index + 1}.txt in plan.txt`,
          agent: 'document_agent',
        })),
      }),
      say('All guests have a seat.'),
    ],
    ...Object.fromEntries(
      TABLES.map((_, index) => [
        `tables/${index + 1}.txt in`,
        [
          call('read_file', { path: `tables/${index + 1}.txt` }),
          (sent) => {
            // read_file puts the line number and a tab before the text, which the pattern leaves
            // out.
            const guests = sent.find(/^1\t(.+)/);
            const [old_text, new_text] = [line(index + 1, '?'), line(index + 1, guests)];
            return call('edit_file', { path: 'plan.txt', old_text, new_text });
          },
          say('Entered.'),
        ],
      ]),
    ),
  },
};
