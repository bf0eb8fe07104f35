/*
 * Opens two texts in the diff view inside a browser page and returns the line changes computed
 * there, for tests to compare.
 */
import { editor } from '../code-editor/monaco.ts';
import { withVisibleLineEndings } from './line-endings.ts';
import type { ReviewSides } from './review-file.ts';
import { openDiff } from './source-panes.ts';

export { compareJson } from './json-leaves.ts';

/** The changes that the editor marks: for each, the first line and the number of lines on both sides. */
export async function shownChanges(sides: ReviewSides): Promise<number[][]> {
  const container = document.createElement('div');
  container.style.height = '400px';
  document.body.append(container);
  const labels = { original: 'Before', modified: 'After' };
  const view = openDiff(container, { path: 'a.txt', sides: withVisibleLineEndings(sides), labels });
  const [diff] = editor.getDiffEditors();
  // The changes are null until Monaco has computed the diff, so this asks again every 10 ms.
  while (!diff?.getLineChanges()) await new Promise((done) => setTimeout(done, 10));
  const changes = diff.getLineChanges() ?? [];
  view.dispose();
  // An end of 0 means no lines on that side: (4, 0) gives [4, 0], while (5, 6) gives [5, 2].
  const span = (start: number, end: number) => [start, end ? end - start + 1 : 0];
  return changes.map((change) => [
    ...span(change.originalStartLineNumber, change.originalEndLineNumber),
    ...span(change.modifiedStartLineNumber, change.modifiedEndLineNumber),
  ]);
}
