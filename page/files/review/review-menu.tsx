/*
 * Builds the menu behind the ellipsis button: steps to the neighbouring files, and actions on the
 * comments of the whole review. Comments come from the tab and are sorted anew on each render into
 * pending and outdated ones. While there are outdated comments, moving them to the current
 * identity takes the place of sending, so rebasing comes before sending here. Copying and sending
 * both confirm themselves through useShortly.
 */
import { Ellipsis } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { ReviewComment } from '#page/foundation/tabs/preview-tabs.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { copyText } from '#page/kit/copying.ts';
import { addToChat, formatReviewCommentsPrompt, isPending, needsRebase } from './comments.ts';
import type { Review } from './use-review.ts';

const COPIED_MS = 1500;
const SENT_MS = 1800;

/** Leads to the other files, and copies or sends the comments on all of them. */
export function ReviewMenu({ tab, identity, files }: Review) {
  const { t } = useTranslation();
  // Kept here and not in SendItem, because send lets the menu close, and the item's own state
  // would go with it.
  const [isSent, showSent] = useShortly(SENT_MS);
  const { id, reviewComments } = tab;
  const pending = reviewComments.filter(isPending);
  const outdated = reviewComments.filter((comment) => needsRebase(comment, identity));

  // Hands over the pending comments only, whereas CopyItem gets all of them.
  function send(): void {
    addToChat(id, pending);
    showSent();
  }
  function rebase(): void {
    // Without an identity there is nothing to move the comments to.
    if (!identity) return;
    // Outdated comments are replaced by copies with the new identity; the others stay the same
    // objects in the same order. The lookup by includes works because outdated was filtered from
    // this very array.
    const rebased = reviewComments.map((comment) =>
      outdated.includes(comment) ? { ...comment, reviewIdentity: identity } : comment,
    );
    getPageTabStore().updateReviewComments(id, rebased);
  }

  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton size="sm" label={t('layout.more-actions')} title={t('layout.more-actions')}>
          <Ellipsis aria-hidden />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => files.go(-1)}>
          {t('layout.review-previous-file')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => files.go(1)}>
          {t('layout.review-next-file')}
        </DropdownMenuItem>
        {reviewComments.length > 0 && (
          <>
            <DropdownMenuSeparator />
            <CopyItem comments={reviewComments} />
          </>
        )}
        {outdated.length > 0 ? (
          <DropdownMenuItem
            aria-label={t('layout.review-rebase-comments', { count: outdated.length })}
            onSelect={rebase}
          >
            {t('layout.review-rebase-comments-short')}
            <span className="ms-auto text-ds-ink-muted-default">{outdated.length}</span>
          </DropdownMenuItem>
        ) : (
          pending.length > 0 && <SendItem count={pending.length} isSent={isSent} onSelect={send} />
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function CopyItem({ comments }: { comments: ReviewComment[] }) {
  const { t } = useTranslation();
  const [isCopied, showCopied] = useShortly(COPIED_MS);
  function copy(event: Event): void {
    // Only an open menu can say that it is done.
    event.preventDefault();
    const text = formatReviewCommentsPrompt(comments);
    // The label changes only if copyText reports success; otherwise the item stays as it was.
    void copyText(text).then((isDone) => isDone && showCopied());
  }
  return (
    <DropdownMenuItem onSelect={copy}>
      {t(isCopied ? 'layout.review-comments-copied' : 'layout.review-copy-comments')}
    </DropdownMenuItem>
  );
}

interface SendItemProps {
  count: number;
  isSent: boolean;
  onSelect: () => void;
}

function SendItem({ count, isSent, onSelect }: SendItemProps) {
  const { t } = useTranslation();
  return (
    <DropdownMenuItem
      aria-label={t('layout.review-add-comments-to-chat', { count })}
      onSelect={onSelect}
    >
      {isSent
        ? t('layout.review-comments-added-to-chat')
        : t('layout.review-send-comments', { count })}
    </DropdownMenuItem>
  );
}

/** True for a moment after it was shown. */
function useShortly(duration: number) {
  // Returns the flag and the function that raises it, as a fixed pair that callers can name as
  // they like.
  const [isShown, setShown] = useState(false);
  const show = () => {
    setShown(true);
    // The third argument is passed on to setShown, so the flag falls back to false after the
    // duration in milliseconds.
    setTimeout(setShown, duration, false);
  };
  return [isShown, show] as const;
}
