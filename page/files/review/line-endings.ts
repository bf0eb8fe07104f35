import type { ReviewSides } from './review-file.ts';

const MARK = '↵';

/**
 * The code editor takes any line break for the same. Where they differ, carriage returns become visible,
 * so that a change of line endings can be seen and lines keep the numbers that they have for Git.
 */
export function withVisibleLineEndings(sides: ReviewSides): ReviewSides {
  const text = `${sides.original}\n${sides.modified}`;
  if (!text.includes('\r')) return sides;
  const isUniform =
    !/\r(?!\n)/.test(text) && !/(?:^|[^\r])\n/.test(sides.original + sides.modified);
  if (isUniform) return sides;
  const mark = (side: string) => side.replaceAll('\r', MARK);
  return { original: mark(sides.original), modified: mark(sides.modified) };
}

export function withoutMarks(text: string): string {
  return text.replace(/↵$/gm, '');
}
