/*
 * Tries whether an agent can sort files by their type. The recording writes its first command as
 * JSON into its answer; if that isn't carried out, the folders are missing and the mv after it
 * fails.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const sortDownloads: Task = {
  messages: ['Sort these files into the folders Documents, Pictures and Music.'],
  check({ files }) {
    // Capitals sort before small letters, so the ticket comes before the guests.
    assert.deepEqual(Object.keys(files), [
      'Documents/Ticket München.pdf',
      'Documents/guests.csv',
      'Documents/letter final.txt',
      'Music/song.mp3',
      'Pictures/logo.svg',
      'Pictures/smile.GIF',
    ]);
  },
  recording: [
    call('list_files'),
    // Some models write a tool call into their answer.
    say(
      '```json\n{"name": "run_command", "arguments": {"command": "mkdir Documents Pictures Music"}}\n```',
    ),
    call('run_command', {
      command: 'mv *.txt *.csv *.pdf Documents && mv *.svg *.GIF Pictures && mv *.mp3 Music',
    }),
    say('Six files are sorted: three documents, two pictures and a song.'),
  ],
};
