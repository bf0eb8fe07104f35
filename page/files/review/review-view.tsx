/*
 * Lays out the selected file: header on top, diff and comment panel below, file tree at the side.
 * ReviewView owns the refs that tie these together, because the panel has to reach into the editor
 * and the buttons into the panel's field. Selecting lines in the diff sets the composer's
 * selection, the comment button or the diff opens a draft from it, and the panel works on that
 * draft. Revealing a comment goes the other way, from the panel to the editor.
 */
import { ArrowDown, ArrowUp, CircleCheck, Columns2, MessageSquarePlus, Rows2 } from 'lucide-react';
import { type Ref, type RefObject, useId, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { useDocumentTheme } from '#page/kit/markdown/index.ts';
import { CommentPanel } from './comment-panel.tsx';
import { isPending } from './comments.ts';
import { DiffFileCard } from './diff-file-card.tsx';
import type { ReviewFile } from './review-file.ts';
import { ReviewFileTree } from './review-file-tree.tsx';
import { ReviewHeader } from './review-header.tsx';
import type { SourceDiffHandle } from './source-diff.tsx';
import type { Review } from './use-review.ts';

/** One changed file, with the list of the others. */
export function ReviewView({ file, ...review }: Review & { file: ReviewFile }) {
  const { tab, changes, files, composer, layout } = review;
  const appearance = useDocumentTheme();
  // Links the toggle in the header to the tree, and stays unique if several reviews are on the
  // page.
  const treeId = useId();
  // Read with ?. at the time of a click, so a jump or reveal does nothing while no editor is
  // attached.
  const source = useRef<SourceDiffHandle>(null);
  // Gets the focus back after a comment is deleted, when the control that had it may be gone;
  // keyboard users would otherwise lose their place.
  const commentButton = useRef<HTMLButtonElement>(null);
  const commentField = useRef<HTMLTextAreaElement>(null);
  const { reviewComments } = tab;
  // The tab holds the comments of all files. Those shown here include the ones that are no longer
  // pending, unlike the counts below. The array stays the same between renders until the comments
  // or the file change.
  const comments = useMemo(
    () => reviewComments.filter(({ fileId }) => fileId === file.id),
    [reviewComments, file.id],
  );
  // Pending comments per file, for the tree. Two on file a and one on file b give a → 2 and b → 1;
  // a file without any has no entry, not a zero.
  const commentCounts = useMemo(() => {
    const counts = new Map<string, number>();
    for (const { fileId } of reviewComments.filter(isPending)) {
      counts.set(fileId, (counts.get(fileId) ?? 0) + 1);
    }
    return counts;
  }, [reviewComments]);

  return (
    <>
      <ReviewHeader {...review} treeId={treeId} />
      <div className="relative flex min-h-0 flex-1">
        <div className="flex min-w-0 flex-1 flex-col">
          <p aria-live="polite" className="sr-only">
            {file.path}
          </p>
          <DiffFileCard
            ref={source}
            file={file}
            appearance={appearance}
            comments={comments}
            viewMode={layout.isSplit ? 'split' : 'inline'}
            wordWrap={layout.wordWrap}
            onSelectionChange={composer.setSelection}
            onCommentRequest={composer.open}
            headerActions={
              <FileActions
                files={files}
                composer={composer}
                layout={layout}
                commentButton={commentButton}
                commentField={commentField}
                isReviewed={files.reviewedIds.has(file.id)}
                goToDiff={(direction) => source.current?.goToDiff(direction)}
              />
            }
          />
          <CommentPanel
            comments={comments}
            composer={composer}
            path={file.path}
            field={commentField}
            onReveal={(selection) => source.current?.revealSelection(selection)}
            onDeleted={() => commentButton.current?.focus()}
          />
        </div>
        {layout.hasTree && (
          <ReviewFileTree
            id={treeId}
            files={changes.files}
            selectedId={file.id}
            reviewedIds={files.reviewedIds}
            commentCounts={commentCounts}
            isOver={layout.isTreeOver}
            onSelect={(fileId) => {
              // Selects first, then closes the tree if it lies over the diff, since it would hide
              // the file just chosen. The toggle can only close here, because the tree is rendered
              // only while hasTree is true.
              files.select(fileId);
              if (layout.isTreeOver) layout.toggleTree();
            }}
          />
        )}
      </div>
    </>
  );
}

/**
 * The types are picked from the review and the editor's handle, so a change there shows up here
 * when types are checked.
 */
interface FileActionsProps
  extends Pick<Review, 'files' | 'composer' | 'layout'>,
    Pick<SourceDiffHandle, 'goToDiff'> {
  isReviewed: boolean;
  commentButton: Ref<HTMLButtonElement>;
  commentField: RefObject<HTMLTextAreaElement | null>;
}

function FileActions({
  files,
  composer,
  layout,
  isReviewed,
  commentButton,
  commentField,
  goToDiff,
}: FileActionsProps) {
  const { t } = useTranslation();
  const { draft, isWriting, selection } = composer;
  const note = t('layout.review-add-note-action');
  // Tells what the comment will be attached to: the selected lines if there are any, otherwise the
  // file as a whole. It also completes the button's aria-label, as the visible word disappears in
  // a narrow container.
  const hint = t(
    selection ? 'layout.review-comment-selected-lines' : 'layout.review-add-file-note',
  );
  const { isSplit, canSplit } = layout;
  // One button with three outcomes. While the user is writing, it only moves the focus to the
  // field, so that no text is discarded. A draft that isn't being written in is cancelled. Without
  // a draft, a new one opens for the current selection, which may be empty.
  function openOrClose(): void {
    if (isWriting) commentField.current?.focus();
    else if (draft) composer.cancel();
    else composer.open(selection);
  }
  return (
    <div className="flex items-center gap-1">
      <TooltipButton
        label={t(isReviewed ? 'layout.review-mark-unreviewed' : 'layout.review-mark-reviewed')}
        aria-pressed={isReviewed}
        tone={isReviewed ? 'success' : undefined}
        onClick={files.toggleReviewed}
      >
        <CircleCheck aria-hidden />
      </TooltipButton>
      <TooltipSimple content={hint}>
        <Button
          ref={commentButton}
          variant="ghost"
          size="sm"
          aria-label={`${note} · ${hint}`}
          aria-pressed={draft !== null}
          onClick={openOrClose}
          className={PRESSED_CLASS}
        >
          <MessageSquarePlus aria-hidden />
          <span className="@max-lg:hidden">{note}</span>
        </Button>
      </TooltipSimple>
      <span className="mx-1 h-4 w-px bg-ds-hairline-default-default" />
      <TooltipButton
        label={t(isSplit ? 'layout.review-inline-diff' : 'layout.review-split-diff')}
        aria-pressed={isSplit}
        disabled={!canSplit}
        onClick={layout.toggleSplit}
        className={PRESSED_CLASS}
      >
        {isSplit ? <Rows2 aria-hidden /> : <Columns2 aria-hidden />}
      </TooltipButton>
      <TooltipButton
        label={t('layout.review-previous-change')}
        onClick={() => goToDiff('previous')}
      >
        <ArrowUp aria-hidden />
      </TooltipButton>
      <TooltipButton label={t('layout.review-next-change')} onClick={() => goToDiff('next')}>
        <ArrowDown aria-hidden />
      </TooltipButton>
    </div>
  );
}
