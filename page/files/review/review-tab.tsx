/*
 * Puts a review together: useReview supplies the state, InsteadOfFiles decides whether a notice
 * has to stand in for the files, and ReviewView shows the selected one. The default export suits
 * loading on demand. Nothing is fetched here directly except the code of the diff editor, which is
 * requested once on mounting.
 */
import { CircleAlert, FileCheck2, GitCompareArrows, Monitor } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { ReviewTab as Tab } from '#page/foundation/tabs/preview-tabs.ts';
import { Button } from '#page/kit/components/button.tsx';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { loadSourceDiff } from './diff-file-card.tsx';
import { PreviewSkeleton } from './panes.tsx';
import { ReviewView } from './review-view.tsx';
import { useReview } from './use-review.ts';
import type { ReviewChanges } from './use-review-changes.ts';

/** What one run has changed, with the user's comments for the agents. */
export default function ReviewTab({ tab }: { tab: Tab }) {
  const review = useReview(tab);
  const { changes, files, layout } = review;
  // Nearly every review needs the editor. It comes while the changes are looked for.
  useEffect(() => void loadSourceDiff(), []);

  // The layout holds a ref to this outer element, which is there in every state, including loading
  // and errors.
  return (
    <div ref={layout.element} className="flex min-h-0 flex-1 flex-col">
      <InsteadOfFiles changes={changes}>
        {files.selected && <ReviewView {...review} file={files.selected} />}
      </InsteadOfFiles>
    </div>
  );
}

/** Shows the files unless there is something else to say. */
function InsteadOfFiles({ changes, children }: { changes: ReviewChanges; children: ReactNode }) {
  // The order of the checks matters, since several states come with an empty file list. The
  // general "nothing changed" notice must therefore be the last one before the files.
  const { t } = useTranslation();
  const { desktopOnly, loading, isScanning, error, stale, files, refresh } = changes;
  if (loading) {
    return (
      <div role="status" aria-busy className="flex min-h-0 flex-1 gap-2 p-2">
        <PreviewSkeleton />
      </div>
    );
  }
  if (desktopOnly) {
    return <ReviewEmptyState icon={Monitor} message={t('layout.review-desktop-only')} />;
  }
  // Compared with null, so that an error with an empty message still counts as one.
  if (error !== null) {
    return (
      <ReviewEmptyState
        icon={CircleAlert}
        message={t('layout.review-task-scan-failed')}
        detail={error}
        action={{ label: t('layout.review-retry'), onClick: refresh }}
      />
    );
  }
  // A stale scan returns no files. Checked after the length, it would be reported as a run without
  // changes. It offers no button, unlike a failed or an empty scan.
  if (stale) {
    return (
      <ReviewEmptyState
        icon={GitCompareArrows}
        message={t('layout.review-revision-changed')}
        detail={t('layout.review-revision-changed-detail')}
      />
    );
  }
  if (files.length === 0) {
    return (
      <ReviewEmptyState
        icon={FileCheck2}
        message={t('layout.review-task-empty')}
        detail={t('layout.review-task-empty-hint')}
        action={{ label: t('layout.review-refresh'), onClick: refresh, isBusy: isScanning }}
      />
    );
  }
  // May still be null: ReviewTab passes the view only once a file is selected.
  return children;
}

interface EmptyStateProps {
  icon: typeof Monitor;
  message: string;
  detail?: string;
  action?: { label: string; onClick: () => void; isBusy?: boolean };
}

function ReviewEmptyState({ icon, message, detail, action }: EmptyStateProps) {
  return (
    <PaneNotice icon={icon} title={message}>
      {detail && <p className="wrap-anywhere max-w-105">{detail}</p>}
      {action && (
        <Button variant="secondary" size="sm" isBusy={action.isBusy} onClick={action.onClick}>
          {action.label}
        </Button>
      )}
    </PaneNotice>
  );
}
