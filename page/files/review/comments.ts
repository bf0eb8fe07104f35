import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { ReviewComment, ReviewIdentity } from '#page/foundation/tabs/preview-tabs.ts';
import { sameReviewIdentity } from './review-file.ts';

export const isPending = ({ status }: ReviewComment) => status !== 'sent';

/** Written about other commits than those that are compared now. */
export function needsRebase(comment: ReviewComment, current: ReviewIdentity | null): boolean {
  return (
    current !== null && isPending(comment) && !sameReviewIdentity(comment.reviewIdentity, current)
  );
}

/** For example "docs/guide.md:3-5 (modified)". */
export function formatCommentAnchor({
  path,
  selection,
}: Pick<ReviewComment, 'path' | 'selection'>): string {
  if (!selection) return path;
  const { startLine, endLine, side } = selection;
  const lines = endLine === startLine ? startLine : `${startLine}-${endLine}`;
  return `${path}:${lines} (${side})`;
}

/** Puts them into the session's composer, for the user's next message. */
export function addToChat(reviewTabId: string, comments: ReviewComment[]): void {
  const commentIds = comments.map(({ id }) => id);
  const text = formatReviewCommentsPrompt(comments);
  getPageTabStore().requestWorkspaceChatDraft(text, { reviewTabId, commentIds });
}

/** What the agents are asked. They read English, whatever the language of the page. */
export function formatReviewCommentsPrompt(comments: ReviewComment[]): string {
  return [
    'Please address the following code review comments. Preserve unrelated changes and verify the affected behavior after editing.',
    '',
    ...comments.map(formatComment),
  ].join('\n');
}

function formatComment(comment: ReviewComment, index: number): string {
  const text = `${index + 1}. **${formatCommentAnchor(comment)}**\n\n   ${comment.body}`;
  const code = comment.selection?.text.trim();
  if (!code) return text;
  const fence = codeFenceFor(code);
  return `${text}\n\nReference code:\n${fence}\n${code}\n${fence}`;
}

/** Longer than any run of backticks in the code, which would end it. */
function codeFenceFor(code: string): string {
  const runs = code.match(/`+/g) ?? [];
  return '`'.repeat(Math.max(3, ...runs.map(({ length }) => length + 1)));
}
