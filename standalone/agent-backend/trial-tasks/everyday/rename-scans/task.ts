/*
 * Tries whether an agent can name files after their contents, and gets over a call to a tool that
 * doesn't exist. The recording reads the first three lines of each scan, fails once, and then
 * renames all three in one command.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

export const renameScans: Task = {
  messages: [
    'Name each scan after the date of the letter and the first word of its sender, such as "2026-01-15 Stadtwerke.txt". Leave out "Dr.".',
  ],
  check({ files, before }) {
    // Compares the whole folder with its contents, so a scan left under its old name fails, and so
    // does a changed letter.
    assert.deepEqual(files, {
      '2026-01-15 Stadtwerke.txt': before['scan001.txt'],
      '2026-02-03 Weiss.txt': before['scan002.txt'],
      '2025-11-28 Allgemeine.txt': before['scan003.txt'],
    });
  },
  recording: [
    call('run_command', { command: 'head -n 3 scan*.txt' }),
    // This fails because there is no such tool.
    call('rename_file', { from: 'scan001.txt', to: '2026-01-15 Stadtwerke.txt' }),
    (sent) => {
      // This date comes from the output of head, one turn before the failed call.
      sent.find(/28 November 2025/);
      return call('run_command', {
        command: [
          "mv scan001.txt '2026-01-15 Stadtwerke.txt'",
          "mv scan002.txt '2026-02-03 Weiss.txt'",
          "mv scan003.txt '2025-11-28 Allgemeine.txt'",
        ].join(' && '),
      });
    },
    say('All three scans now carry their date and sender.'),
  ],
};
