/*
 * Draws the bar above the file under review from the one Review object it is given, and keeps no
 * state of its own. The title side reports position, line totals, progress and truncation; the
 * action side calls back into the same object's changes and layout. Container classes decide what
 * fits: as the bar narrows, the truncation note goes first, then the reviewed count, then the line
 * totals, while the position stays.
 */
import { PanelRightClose, PanelRightOpen, RefreshCw, WrapText } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { PRESSED_CLASS } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { LineTotals } from './line-totals.tsx';
import { ReviewMenu } from './review-menu.tsx';
import type { Review } from './use-review.ts';

/**
 * The caller puts the same treeId on the file tree, so that aria-controls on the last button
 * points to it. The rest of the props stay together as the review, because ReviewMenu needs them
 * too.
 */
export function ReviewHeader({ treeId, ...review }: Review & { treeId: string }) {
  const { t } = useTranslation();
  const { changes, files, layout } = review;
  // Counts the files that were found. When changes.truncated is set the run has changed more than
  // these, so both the position and the progress refer to the shortened list.
  const total = changes.files.length;
  const { hasTree, wordWrap } = layout;
  // The icon shows what a click will do: close the panel while the tree is there, otherwise open
  // it.
  const TreeIcon = hasTree ? PanelRightClose : PanelRightOpen;
  return (
    <RowHeader
      className="@container"
      title={
        // Where there is no room, the least important part disappears first.
        <div className="flex min-w-0 items-center gap-3 whitespace-nowrap text-ds-ink-muted-default text-ds-text-meta">
          <span className="text-ds-ink-default-default tabular-nums">
            {formatNumber(files.position)}/{formatNumber(total)}
          </span>
          {changes.totals && (
            <span className="@max-xs:hidden">
              <LineTotals {...changes.totals} />
            </span>
          )}
          <span className="@max-md:hidden">
            {t('layout.review-reviewed-progress', { reviewed: files.reviewedIds.size, total })}
          </span>
          {changes.truncated && (
            <span className="@max-2xl:hidden">{t('layout.review-truncated')}</span>
          )}
        </div>
      }
      titleAsChild
      actions={
        <div className="flex items-center gap-1">
          <ReviewMenu {...review} />
          <TooltipButton
            label={t(
              wordWrap ? 'layout.review-disable-word-wrap' : 'layout.review-enable-word-wrap',
            )}
            aria-pressed={wordWrap}
            onClick={layout.toggleWordWrap}
            className={PRESSED_CLASS}
          >
            <WrapText aria-hidden />
          </TooltipButton>
          <TooltipButton
            label={t('layout.review-refresh')}
            isBusy={changes.isScanning}
            onClick={changes.refresh}
          >
            <RefreshCw
              aria-hidden
              className={changes.isScanning ? 'motion-safe:animate-spin' : undefined}
            />
          </TooltipButton>
          <span className="mx-1 h-4 w-px bg-ds-hairline-default-default" />
          <TooltipButton
            label={t(hasTree ? 'layout.review-hide-tree' : 'layout.review-show-tree')}
            aria-pressed={!hasTree}
            aria-controls={treeId}
            onClick={layout.toggleTree}
          >
            <TreeIcon aria-hidden className="rtl:-scale-x-100" />
          </TooltipButton>
        </div>
      }
    />
  );
}
