/*
 * Checks which entries of a file listing count as the user's files, how a task's separate lists
 * become one, and when the signature of those lists changes. Two helpers build the data: one makes
 * an entry from a name, the other puts entries into a task's own list, into a subtask of an agent
 * and into a message. The expected order of the merged list therefore also shows the order in
 * which these holders are read.
 */
import { expect, test } from 'vitest';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import {
  collectVisibleTaskFiles,
  isVisibleTaskFile,
  type ListedFile,
  type TaskWithFiles,
  taskFilesSignature,
} from './task-files.ts';

// The same folder name is hidden at the top but shown under "mine/", because only a relative path
// of one segment counts as a task folder. "task_123" is shown since its 3 digits are fewer than
// the 10 that the pattern asks for. The entry with only a path takes its name from the last
// segment.
test.each<[boolean, ListedFile]>([
  [true, { name: 'report.md', path: '/p/report.md', relativePath: 'report.md' }],
  [false, { name: 'notes', isFolder: true }],
  [false, { name: 'a.log', source: 'zarno_log' }],
  [false, { name: 'a.json', relativePath: 'zarno_logs\\a.json' }],
  [false, { name: 'a.json', path: 'C:\\p\\zarno_logs\\a.json' }],
  [false, { name: 'task_1700000000123-2', relativePath: 'task_1700000000123-2' }],
  [false, { path: '/p/task_1700000000123/' }],
  [true, { name: 'task_1700000000123-2', relativePath: 'mine/task_1700000000123-2' }],
  [false, { name: 'task_task_0123456789ab-cdef', relativePath: 'task_task_0123456789ab-cdef' }],
  [true, { name: 'task_123', relativePath: 'task_123' }],
])('shown: %s for %j', (isVisible, entry) => {
  expect(isVisibleTaskFile(entry)).toBe(isVisible);
});

/**
 * Both paths come from the name, so two calls with the same name give entries with the same
 * identity.
 */
function file(name: string, more: Partial<TaskFileEntry> = {}): TaskFileEntry {
  return { name, type: 'md', path: `/p/${name}`, relativePath: name, ...more };
}

/**
 * The message always holds c.md, so a task made here is never without files, even when both
 * arguments are empty.
 */
function taskWith(own: TaskFileEntry[], subtasks: TaskFileEntry[]): TaskWithFiles {
  const subtask = { id: '1', content: '', fileList: subtasks };
  const agent = { agent_id: 'a', name: 'a', type: 'a', log: [], tasks: [subtask] };
  return {
    fileList: own,
    taskAssigning: [agent],
    taskInfo: [{ id: '1', content: '' }],
    taskRunning: [],
    messages: [{ id: 'm', role: 'agent', content: '', fileList: [file('c.md')] }],
  };
}

test('each file is listed once, with the data of its first entry', () => {
  // Its identity is empty once the blank name is trimmed, so it is left out of the list.
  const nameless = { name: ' ', type: '', path: '' };
  const task = taskWith(
    [file('a.md', { size: 1 }), nameless],
    [file('a.md', { size: 2 }), file('b.md')],
  );
  // The task's own list is read first, so a.md keeps size 1 and the subtask's entry with size 2 is
  // dropped.
  expect(collectVisibleTaskFiles(task).map(({ name, size }) => [name, size])).toEqual([
    ['a.md', 1],
    ['b.md', undefined],
    ['c.md', undefined],
  ]);
  expect(collectVisibleTaskFiles(null)).toEqual([]);
});

test('the signature changes with everything that is shown about a file', () => {
  const signature = taskFilesSignature(taskWith([file('a.md')], []));
  // This task is built anew, so equal data must give an equal string whichever objects hold it.
  expect(taskFilesSignature(taskWith([file('a.md')], []))).toBe(signature);
  expect(taskFilesSignature(taskWith([file('a.md', { size: 2 })], []))).not.toBe(signature);
});
