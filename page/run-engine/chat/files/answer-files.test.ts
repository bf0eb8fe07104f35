/*
 * Checks how files are found in an answer's text, how entries from several sources merge, and
 * which files are picked for upload. The cases run the real functions on small literal inputs and
 * need no running backend: BACKEND only serves as the prefix of addresses.
 */
import { expect, test } from 'vitest';
import { userMessage } from '../task/task.ts';
import type { TaskFileEntry } from '../task/task-types.ts';
import { extractAnswerFiles, mergeTaskFiles } from './answer-files.ts';
import { normalizeArtifactList } from './changed-files.ts';
import { collectTaskUploadFiles } from './task-uploads.ts';

const BACKEND = 'http://localhost:5001/';

test.each<[string, string[]]>([
  ['Saved to sandbox:/out/project_p1/notes/report.pdf.', ['notes/report.pdf']],
  ['See `/out/project_p1/a.md` and again /out/project_p1/a.md', ['a.md']],
  ['In "C:\\out\\project_other\\b.csv", too', ['b.csv']],
  ['On https://example.test/page.html there is more', []],
  ['Next to ./project_p1/a.md and ../b.md', ['a.md']],
  ['/a/b.md/c?x (/out/project_p1/c.md)', ['c.md']],
  ['/etc/passwd, /bin/run.sh and //host/share.pdf are none', []],
])('the answer %j names the files %j', (answer, names) => {
  const files = extractAnswerFiles(answer, 'p1', 'u@x.test', BACKEND);
  expect(files.map(({ relativePath }) => relativePath)).toEqual(names);
  for (const { path } of files)
    expect(path).toMatch(/^http:\/\/localhost:5001\/files\/stream\?path=/);
});

test('an answer with a long text of slashes is searched at once', () => {
  // Puts 300,000 characters without an extension before the one real path; the limit of ten
  // seconds fails a search that keeps starting over.
  const answer = `${'-/'.repeat(150_000)} /out/a.md`;
  expect(extractAnswerFiles(answer, 'p1', null, BACKEND)).toHaveLength(1);
}, 10_000);

const file = (more: Partial<TaskFileEntry>): TaskFileEntry => ({
  name: 'a.md',
  type: 'md',
  path: '',
  ...more,
});

test('what two sources know of a file becomes one entry', () => {
  const written = file({ path: 'C:\\out\\notes\\a.md' });
  const listed = normalizeArtifactList([
    {
      artifact_id: '1',
      filename: 'a.md',
      relativePath: 'notes/a.md',
      size: 5,
      changeType: 'generated',
    },
    { artifact_id: '2', path: '/out/b.md' },
    { artifact_id: '2', path: '/out/c.md' },
    { size: 1 },
  ]);
  // The path of written ends in notes/a.md, so it merges with the first item. Id 2 keeps its first
  // path, b.md, and the item with only a size has no name, so neither c.md nor that item appears.
  expect(mergeTaskFiles([written, ...listed])).toEqual([
    { ...written, relativePath: 'notes/a.md', size: 5, artifactChange: 'generated' },
    expect.objectContaining({ name: 'b.md', artifactChange: 'changed' }),
  ]);

  const served = file({
    relativePath: 'notes/a.md',
    path: `${BACKEND}files/stream?path=notes%2Fa.md`,
    isRemote: true,
  });
  // The served address carries notes/a.md in its query, so both count as one file, and the served
  // entry's values win.
  expect(mergeTaskFiles([file({ path: '/out/notes/a.md' }), served])).toEqual([served]);
});

test('the cloud gets the logs and what the user attached from this computer', () => {
  const logs = [
    { path: '/log/a.json', name: 'a.json', relativePath: 'agent\\one' },
    { path: '/log', name: 'log', isFolder: true },
  ];
  const attached = (filePath: string) => ({ fileName: '', filePath });
  // The web address isn't a file on this computer and the second a.pdf is a repeat, so one upload
  // remains.
  const attaches = ['/home/a.pdf', 'https://x.test/b.pdf', '/home/a.pdf'].map(attached);
  const files = collectTaskUploadFiles(logs, { messages: [userMessage('', { attaches })] });
  expect(files.map(({ source, logicalPath }) => [source, logicalPath])).toEqual([
    ['zarno_log', 'agent/one/a.json'],
    ['user_upload', 'a.pdf'],
  ]);
});
