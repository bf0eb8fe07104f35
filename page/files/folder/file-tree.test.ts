/*
 * Checks how flat paths become the rows of a tree, what a search leaves of them, and how a file is
 * found again from another listing's description. Most cases go through a helper that draws the
 * rows as indented text, so an expected value reads like the tree on screen.
 */
import { expect, test } from 'vitest';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { findMatchingFile } from './file-identity.ts';
import { ancestorFolderPaths, buildFileTree, filterFileTree, treeRows } from './file-tree.ts';

/**
 * The path and the place differ by `/root/`, so a test can tell which of them led to a match.
 */
const fileAt = (relativePath: string) => ({
  ...previewFileAt(`/root/${relativePath}`),
  relativePath,
});

/**
 * Builds, filters and flattens as the panel does. Each level below the first adds a space, and
 * folders end in a slash.
 */
function drawn(
  paths: string[],
  { query = '', isExpanded = (_: string): boolean => true } = {},
): string[] {
  const tree = filterFileTree(buildFileTree(paths.map(fileAt)), query);
  return treeRows(tree, isExpanded).map(
    (row) => ' '.repeat(row.level - 1) + ('folder' in row ? `${row.folder.name}/` : row.file.name),
  );
}

test('folders come before files, both sorted by name', () => {
  // By plain character codes, `Ärger` would come after `b`.
  expect(drawn(['b/z.txt', 'a.txt', 'b/a.txt', 'Ärger/1', '数据/表.csv'])).toEqual([
    ...['Ärger/', ' 1', 'b/', ' a.txt', ' z.txt', '数据/', ' 表.csv', 'a.txt'],
  ]);
});

test("a backslash in a file's name makes no folder", () => {
  // `name` is set by hand, because it shows that the backslash belongs to the name and separates
  // nothing.
  const file = { ...fileAt('docs/a\\b.txt'), name: 'a\\b.txt' };
  const [docs] = buildFileTree([file]).folders;
  expect(docs).toMatchObject({ name: 'docs', folders: [], files: [file] });
});

test('a closed folder hides what is in it', () => {
  expect(drawn(['a/b/c', 'a/d'], { isExpanded: (path) => path === 'a' })).toEqual([
    ...['a/', ' b/', ' d'],
  ]);
});

test('a search keeps whole folders that match, and the parent folders of matching files', () => {
  const paths = ['reports/plan.md', 'src/a/Q3-report.md', 'src/a/other.md', 'notes.md'];
  // The query matches despite its leading space and capitals. `plan.md` stays because its folder
  // matches, while `other.md` goes although its neighbour matches.
  expect(drawn(paths, { query: ' REP' })).toEqual([
    ...['reports/', ' plan.md', 'src/', ' a/', '  Q3-report.md'],
  ]);
  // Mac programs store "ü" as two characters.
  const name = 'Übersicht.md'.normalize('NFD');
  expect(drawn([name], { query: 'über' })).toEqual([name]);
});

test('a folder whose name is also a property of all objects is a folder like any other', () => {
  // A plain object used as a lookup table would find inherited values under these names.
  expect(drawn(['constructor/__proto__/x'])).toEqual(['constructor/', ' __proto__/', '  x']);
});

test('a file from another listing is found by its path, place or unique name', () => {
  const files = ['a/x.md', 'b/x.md', 'b/only.md'].map(fileAt);
  const find = (target: object) =>
    findMatchingFile(files, { name: '', path: '', ...target })?.relativePath;
  expect(find({ path: '/root/b/x.md' })).toBe('b/x.md');
  // The place `A` and the name combine to `A/x.md`, which matches `a/x.md` because case is
  // ignored.
  expect(find({ name: 'x.md', relativePath: 'A' })).toBe('a/x.md');
  expect(find({ name: 'only.md', path: 'elsewhere' })).toBe('b/only.md');
  // Two files bear this name, so neither is chosen.
  expect(find({ name: 'x.md', path: 'elsewhere' })).toBeUndefined();
});

test('the folders on the way to a file', () => {
  expect(ancestorFolderPaths('a/b/c.txt')).toEqual(['a', 'a/b']);
});
