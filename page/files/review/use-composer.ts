import { useState } from 'react';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type {
  ReviewComment,
  ReviewIdentity,
  ReviewSelection,
  ReviewTab,
} from '#page/foundation/tabs/preview-tabs.ts';
import type { ReviewFile } from './review-file.ts';

interface Draft {
  fileId: string;
  /** Null for a note on the whole file. */
  selection: ReviewSelection | null;
  text: string;
  /** The comment that is changed; null for a new one. */
  editedId: string | null;
}

/** Where the user writes a comment on the file that is shown. */
export function useComposer(
  { id: tabId, reviewComments }: ReviewTab,
  file: ReviewFile | undefined,
  identity: ReviewIdentity | null,
) {
  const [selection, setSelection] = useState<ReviewSelection | null>(null);
  const [kept, setKept] = useState<Draft | null>(null);
  const draft = kept && kept.fileId === file?.id ? kept : null;

  const write = (comments: ReviewComment[]) =>
    getPageTabStore().updateReviewComments(tabId, comments);

  return {
    draft,
    selection,
    setSelection,
    open(on: ReviewSelection | null): void {
      if (file) setKept({ fileId: file.id, selection: on, text: '', editedId: null });
    },
    edit({ id, fileId, selection: on, body }: ReviewComment): void {
      setKept({ fileId, selection: on, text: body, editedId: id });
    },
    type(text: string): void {
      if (draft) setKept({ ...draft, text });
    },
    cancel: () => setKept(null),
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
      setKept(null);
    },
    remove({ id }: ReviewComment): void {
      write(reviewComments.filter((comment) => comment.id !== id));
      if (kept?.editedId === id) setKept(null);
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
