/*
 * Checks how the target of a link or image becomes a file path, and how a relative path is joined
 * to a folder. Targets that aren't files give null.
 */
import { describe, expect, test } from 'vitest';
import { joinContentPath, localPath } from './local-targets.ts';

describe('the file that a link or an image names', () => {
  test.each<[string, string | undefined, string | null]>([
    ['notes.md', '/home/a', '/home/a/notes.md'],
    ['notes.md', undefined, 'notes.md'],
    ['my%20report.md', '/a', '/a/my report.md'],
    ['%E5%A0%B1%E5%91%8A.md', '/a', '/a/報告.md'],
    ['100%%20done.md', '/a', '/a/100% done.md'],
    ['/b/c.md', '/a', '/b/c.md'],
    ['C:/b/c.md', '/a', 'C:/b/c.md'],
    ['file:///home/a/b%20c.md', '/x', '/home/a/b c.md'],
    ['file:///C:/a.md', undefined, 'C:/a.md'],
    ['file://localhost/a.md', undefined, '/a.md'],
    ['guide.md#install', '/a', '/a/guide.md'],
    ['C%23%20notes.md', '/a', '/a/C# notes.md'],
    [' HTTPS://example.com', '/a', null],
    ['//example.com/a', '/a', null],
    ['mailto:a@b.c', '/a', null],
    ['tel:1', '/a', null],
    ['data:text/plain,x', '/a', null],
    ['javascript:x', '/a', null],
    ['slack://open', '/a', null],
    ['#part', '/a', null],
    // biome-ignore lint/suspicious/noTemplateCurlyInString: filled in by whoever uses the text.
    ['a/${name}.md', '/a', null],
    ['', '/a', null],
  ])('%s in %s is %s', (target, folder, path) => {
    // A bare '#install' after an extension is dropped as a section, while '%23' becomes a '#' in
    // the name.
    expect(localPath(target, folder)).toBe(path);
  });
});

// A '..' at the root has nothing left to remove, so '/a/' with '../../../b.md' gives '/b.md'. Only
// a Windows folder without a forward slash is joined with backslashes.
test.each([
  ['/a/b', '../c/./d.md', '/a/c/d.md'],
  ['/a/', '../../../b.md', '/b.md'],
  ['C:\\a\\b', '../c.md', 'C:\\a\\c.md'],
  ['C:/a', 'b\\c.md', 'C:/a/b/c.md'],
  ['\\\\server\\share', 'a.md', '\\\\server\\share\\a.md'],
])('%s and %s give %s', (folder, path, joined) => {
  expect(joinContentPath(folder, path)).toBe(joined);
});
