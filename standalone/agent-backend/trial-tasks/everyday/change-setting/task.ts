/*
 * Trial task that changes one of two equal port numbers in a file with spaces and brackets in its
 * name. The recording's first edit is ambiguous, and the second adds the comma to tell them apart.
 */
import assert from 'node:assert/strict';
import { call, say } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const FILE = 'Einstellungen (neu).jsonc';

export const changeSetting: Task = {
  messages: ['The page of the heating control should be on port 8081. Change nothing else.'],
  check({ files, before }) {
    // Compares the whole folder, so a new file fails too. A string as pattern replaces only the
    // first match.
    assert.deepEqual(files, { [FILE]: before[FILE]?.replace('8080,', '8081,') });
  },
  recording: [
    call('search_files', { pattern: '8080' }),
    call('read_file', { path: FILE }),
    // This fails because the text occurs twice.
    call('edit_file', { path: FILE, old_text: '"port": 8080', new_text: '"port": 8081' }),
    call('edit_file', { path: FILE, old_text: '"port": 8080,', new_text: '"port": 8081,' }),
    say('The page is on port 8081 once you restart the heating control.'),
  ],
};
