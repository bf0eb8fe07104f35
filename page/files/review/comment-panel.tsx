/*
 * Lists the comments on the shown file and, while the composer holds a draft, puts a form for it
 * below them. The draft lives in the composer that the caller passes in: the form shows its text,
 * reports typing to it, and asks it to save or cancel. Editing a listed comment hands it to that
 * same composer, so new and existing comments go through one form. Showing the commented lines and
 * placing the focus after a deletion are left to the caller's callbacks.
 */
import { Check, MessageSquare, Pencil, Trash2 } from 'lucide-react';
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import type { ReviewComment, ReviewSelection } from '#page/foundation/tabs/preview-tabs.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { useFocusReturn } from '#page/kit/components/focus-return.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { formatCommentAnchor, isPending } from './comments.ts';
import type { Composer } from './use-composer.ts';

interface Props {
  /** Of the file that is shown. */
  comments: ReviewComment[];
  /**
   * Names the file in the form's heading. A listed comment brings its own path instead.
   */
  path: string;
  composer: Composer;
  /** Where a comment is written. */
  field: Ref<HTMLTextAreaElement>;
  /**
   * Called for comments that have a selection. One without lines is about the file as a whole and
   * has no place to go to.
   */
  onReveal: (selection: ReviewSelection) => void;
  /** The comment had the focus, and is gone. */
  onDeleted: () => void;
}

/** The comments on a file, and the place to write one. */
export function CommentPanel({ comments, path, composer, field, onReveal, onDeleted }: Props) {
  const { t } = useTranslation();
  // A draft is enough to show the panel, so the first comment on a file can be written. The
  // heading then has no count beside it.
  if (comments.length === 0 && !composer.draft) return null;
  // With three comments of which one is sent, the heading says 2. At 0 it says that all are sent,
  // which is why it also checks that there are any.
  const pending = comments.filter(isPending).length;

  function edit(comment: ReviewComment): void {
    composer.edit(comment);
    if (comment.selection) onReveal(comment.selection);
  }

  return (
    <section
      aria-label={t('layout.review-pending-comments')}
      className="flex max-h-[42%] shrink-0 flex-col gap-2 overflow-y-auto border-ds-hairline-subtle-default border-t p-3"
    >
      <h3 className="flex items-center justify-between font-semibold text-ds-ink-default-default text-ds-text-base">
        {t('layout.review-pending-comments')}
        {comments.length > 0 && (
          <span className="font-normal text-ds-ink-muted-default text-ds-text-meta">
            {pending > 0
              ? t('layout.review-comments-pending-count', { count: pending })
              : t('layout.review-comments-all-sent')}
          </span>
        )}
      </h3>
      {comments.length > 0 && (
        <ul className="flex flex-col gap-1">
          {comments.map((comment) => (
            <Comment
              key={comment.id}
              comment={comment}
              onReveal={onReveal}
              onEdit={() => edit(comment)}
              onDelete={() => {
                // The pressed button disappears together with its comment, and the focus with it.
                // The caller is told after the removal so that it can put the focus elsewhere.
                composer.remove(comment);
                onDeleted();
              }}
            />
          ))}
        </ul>
      )}
      {composer.draft && (
        <CommentForm path={path} composer={composer} field={field} draft={composer.draft} />
      )}
    </section>
  );
}

interface CommentProps {
  comment: ReviewComment;
  onReveal: Props['onReveal'];
  onEdit: () => void;
  onDelete: () => void;
}

function Comment({ comment, onReveal, onEdit, onDelete }: CommentProps) {
  const { t } = useTranslation();
  const { body, selection } = comment;
  // Whatever is not marked as sent counts as pending, including a comment with no status.
  const isSent = !isPending(comment);
  // Offered for sent comments as well. The labels also serve as React keys, so two actions must
  // not share one.
  const actions = [
    { label: t('layout.review-edit-comment'), Icon: Pencil, onClick: onEdit },
    { label: t('layout.review-delete-comment'), Icon: Trash2, onClick: onDelete },
  ];
  return (
    <li className="group flex items-start gap-2 rounded-compact-control p-1.5 hover:bg-ds-neutral-default-hover">
      {isSent ? (
        <Check aria-hidden className="mt-0.5 size-4 shrink-0 text-ds-success-text" />
      ) : (
        <MessageSquare aria-hidden className="mt-0.5 size-4 shrink-0 text-ds-ink-muted-default" />
      )}
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <button
            type="button"
            dir="auto"
            disabled={!selection}
            onClick={() => selection && onReveal(selection)}
            className={joinClassNames(
              'min-w-0 truncate rounded-[4px] font-mono text-ds-ink-muted-default text-ds-text-meta enabled:cursor-pointer enabled:hover:underline',
              FOCUS_RING_CLASS,
            )}
          >
            {formatCommentAnchor(comment)}
          </button>
          {isSent && (
            <Badge variant="secondary" tone="success" size="xs">
              {t('layout.review-comment-sent')}
            </Badge>
          )}
        </div>
        <p
          dir="auto"
          className="wrap-anywhere whitespace-pre-wrap text-ds-ink-default-default text-ds-text-base"
        >
          {body}
        </p>
      </div>
      <div className="flex shrink-0 opacity-60 transition-opacity focus-within:opacity-100 group-hover:opacity-100">
        {actions.map(({ label, Icon, onClick }) => (
          <TooltipButton key={label} size="xs" label={label} onClick={onClick}>
            <Icon aria-hidden />
          </TooltipButton>
        ))}
      </div>
    </li>
  );
}

/**
 * The draft is passed separately from the composer because it can't be null here: the panel
 * renders the form just when there is one.
 */
interface FormProps extends Pick<Props, 'path' | 'composer' | 'field'> {
  draft: NonNullable<Composer['draft']>;
}

function CommentForm({ path, composer, field, draft }: FormProps) {
  const { t } = useTranslation();
  const { selection, text, editedId } = draft;
  const returnFocus = useFocusReturn();
  // Checks the text itself because the keyboard shortcut doesn't go through the disabled button.
  // Text of nothing but spaces is not saved, and the form stays open.
  function save(): void {
    if (!text.trim()) return;
    composer.save();
    returnFocus();
  }
  return (
    <form
      className="flex flex-col gap-2"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page anew.
        event.preventDefault();
        save();
      }}
    >
      <p className="flex items-center gap-2 font-mono text-ds-ink-muted-default text-ds-text-meta">
        <MessageSquare aria-hidden className="size-4 shrink-0" />
        <span dir="auto" className="truncate">
          {formatCommentAnchor({ path, selection })}
        </span>
      </p>
      <Textarea
        ref={field}
        // Another place or comment takes the focus again.
        key={`${editedId}:${selection?.side}:${selection?.startLine}:${selection?.endLine}`}
        autoFocus={composer.takesFocus}
        value={text}
        onChange={({ target }) => composer.type(target.value)}
        onKeyDown={(event) => {
          // Enter alone still starts a new line, as a comment may have several.
          if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) save();
        }}
        placeholder={t('layout.review-note-placeholder')}
        aria-label={t('layout.review-note-placeholder')}
      />
      <div className="flex justify-end gap-2">
        <Button
          type="button"
          variant="ghost"
          size="sm"
          onClick={() => {
            // Ends the draft before the focus goes back, in the same order as saving does.
            composer.cancel();
            returnFocus();
          }}
        >
          {t('common.cancel')}
        </Button>
        <Button type="submit" size="sm" disabled={!text.trim()}>
          {t(editedId ? 'layout.review-update-comment' : 'layout.review-add-note-action')}
        </Button>
      </div>
    </form>
  );
}
