/*
 * Draws five placeholder rows while a list loads. The wrapper is a status region named after the
 * list, and its visually hidden sentence is what screen readers get, since the rows themselves are
 * hidden from them.
 */
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';

/** Placeholder for a list that is loading. */
export function ListSkeleton({ label }: { label: string }) {
  const { t } = useTranslation();
  // Rows with an even index get a half-width bar and the others a third, so rows 1, 3 and 5 are
  // the longer ones. The pulse stops for users who prefer reduced motion.
  return (
    <div role="status" aria-label={t('layout.loading-list', { value: label })}>
      <span className="sr-only">{t('layout.loading-content')}</span>
      {Array.from({ length: 5 }, (_, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: they have no other identity.
          key={index}
          aria-hidden
          className="flex h-11 items-center gap-ds-16 border-ds-hairline-default-default border-b px-3 motion-safe:animate-pulse"
        >
          <span className="flex-1">
            <span
              className={joinClassNames(
                'block h-3 rounded-4 bg-ds-neutral-muted-default',
                index % 2 ? 'w-1/3' : 'w-1/2',
              )}
            />
          </span>
          <span className="h-3 w-12 rounded-4 bg-ds-neutral-muted-default" />
          <span className="h-3 w-16 rounded-4 bg-ds-neutral-muted-default" />
        </div>
      ))}
    </div>
  );
}
