import type { ReviewSides } from './review-file.ts';

const MARK = '↵';

/**
 * To the code editor, all line breaks are the same. Where they differ, this makes carriage returns visible,
 * so that users see changed line endings, and lines have the same numbers as in Git.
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
