import { useState } from 'react';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type {
  ReviewComment,
  ReviewDraft,
  ReviewIdentity,
  ReviewSelection,
  ReviewTab,
} from '#page/foundation/tabs/preview-tabs.ts';
import type { ReviewFile } from './review-file.ts';

const isWritten = ({ text }: ReviewDraft) => text.trim() !== '';

interface Reviewed {
  /** The one that is shown. */
  file: ReviewFile | undefined;
  identity: ReviewIdentity | null;
}

/** Where the user writes a comment on the file that is shown. What is half-written is kept with the tab. */
export function useComposer(
  { id: tabId, reviewComments, reviewDrafts = [] }: ReviewTab,
  { file, identity }: Reviewed,
) {
  const [selection, setSelection] = useState<ReviewSelection | null>(null);
  /** A draft that comes back with its tab leaves the keyboard where it is. */
  const [takesFocus, setTakesFocus] = useState(false);
  // What is written below an edited comment comes back after it.
  const draft = reviewDrafts.findLast(({ path }) => path === file?.path) ?? null;

  const write = (comments: ReviewComment[]) =>
    getPageTabStore().updateReviewComments(tabId, comments);
  function replace(old: ReviewDraft | null | undefined, next?: Omit<ReviewDraft, 'path'>): void {
    if (!file) return;
    const others = reviewDrafts.filter((one) => one !== old && isWritten(one));
    const own = next ? [{ ...next, path: file.path }] : [];
    getPageTabStore().updateReviewDrafts(tabId, [...others, ...own]);
  }

  return {
    draft,
    isWriting: draft !== null && isWritten(draft),
    takesFocus,
    selection,
    setSelection,
    open(on: ReviewSelection | null): void {
      setTakesFocus(true);
      // Other lines get what is already written.
      const begun = draft?.editedId === null ? draft : null;
      replace(begun, { selection: on, text: begun?.text ?? '', editedId: null });
    },
    edit({ id, selection: on, body }: ReviewComment): void {
      setTakesFocus(true);
      const begun = reviewDrafts.find(({ editedId }) => editedId === id);
      replace(begun, begun ?? { selection: on, text: body, editedId: id });
    },
    type(text: string): void {
      if (draft) replace(draft, { ...draft, text });
    },
    cancel: () => replace(draft),
    save(): void {
      const body = draft?.text.trim();
      if (!file || !draft || !body) return;
      const changes = { body, selection: draft.selection };
      const createdAt = Date.now();
      write(
        draft.editedId
          ? reviewComments.map((comment) =>
              comment.id === draft.editedId ? withEdit(comment, changes) : comment,
            )
          : [
              ...reviewComments,
              {
                ...changes,
                id: `${file.id}:${createdAt}`,
                fileId: file.id,
                path: file.path,
                createdAt,
                ...(identity && { reviewIdentity: identity }),
              },
            ],
      );
      replace(draft);
    },
    remove({ id }: ReviewComment): void {
      write(reviewComments.filter((comment) => comment.id !== id));
      const edit = reviewDrafts.find(({ editedId }) => editedId === id);
      if (edit) replace(edit);
    },
  };
}

/** What has changed is to be sent again. */
function withEdit(
  { sentAt: _, ...comment }: ReviewComment,
  changes: Pick<ReviewComment, 'body' | 'selection'>,
): ReviewComment {
  return { ...comment, ...changes, status: 'pending' };
}

export type Composer = ReturnType<typeof useComposer>;
