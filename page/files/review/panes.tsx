/*
 * Lays out two titled panes for whatever content the caller gives as before and after, and
 * provides a notice and a loading placeholder to go with them. The switch between column and row
 * follows the width of the container, not of the window, so a narrow pane stacks them even on a
 * wide screen.
 */
import { Minus, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';

/** Side by side where there is room, else one above the other. */
export function BeforeAfterPanes({ before, after }: { before: ReactNode; after: ReactNode }) {
  const { t } = useTranslation();
  // The titles are also the React keys, so the two translations have to differ.
  const panes = [
    { title: t('layout.review-before'), Icon: Minus, color: 'text-ds-error-text', content: before },
    { title: t('layout.review-after'), Icon: Plus, color: 'text-ds-success-text', content: after },
  ];
  // Side by side, the height is fixed and each pane scrolls its own content. Stacked, the panes
  // can grow and the outer element scrolls.
  return (
    <div className="@container min-h-0 flex-1 overflow-y-auto">
      <div className="flex min-h-full @2xl:h-full flex-col @2xl:flex-row">
        {panes.map(({ title, Icon, color, content }) => (
          <section
            key={title}
            aria-label={title}
            className="flex min-h-60 min-w-0 flex-1 flex-col border-ds-hairline-subtle-default not-first:border-t @2xl:not-first:border-s @2xl:not-first:border-t-0"
          >
            <h3 className="flex shrink-0 items-center gap-1.5 px-3 py-2 font-medium text-ds-ink-muted-default text-ds-text-meta">
              <Icon aria-hidden className={`size-3.5 ${color}`} />
              {title}
            </h3>
            <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">{content}</div>
          </section>
        ))}
      </div>
    </div>
  );
}

export function FileNotPresentNotice() {
  const { t } = useTranslation();
  return (
    <p className="flex min-h-45 flex-1 items-center justify-center p-4 text-center text-ds-ink-muted-default text-ds-text-base">
      {t('layout.review-file-not-present')}
    </p>
  );
}

/**
 * Hidden from screen readers, and still for users who prefer reduced motion.
 */
export function PreviewSkeleton() {
  return (
    <div
      aria-hidden
      className="min-h-0 flex-1 animate-pulse bg-ds-neutral-muted-default motion-reduce:animate-none"
    />
  );
}
