/*
 * Checks how a reference in a document becomes a path from the root folder.
 */
import { expect, test } from 'vitest';
import { resolveReference } from './remote-assets.ts';

// In the second row, `#` ends the path, so `1.png?v=2` is dropped and `%20` becomes the final
// space. In the last, `..` can't climb above the root.
test.each([
  ['reports/q1/index.html', '../shared/logo.png', 'reports/shared/logo.png'],
  ['reports/q1/index.html', 'a b/ü%20#1.png?v=2', 'reports/q1/a b/ü '],
  ['reports/q1/index.html', '/style.css', 'style.css'],
  ['reports\\q1.html', 'x\\y.js', 'reports/x/y.js'],
  ['50% off?.html', 'a.png', 'a.png'],
  ['index.html', '../../../etc/passwd', 'etc/passwd'],
])('%s finds %s', (document, reference, path) => {
  expect(resolveReference(document, reference)).toBe(path);
});
