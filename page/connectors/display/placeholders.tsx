/*
 * Fills the connector pages while their content loads: plain blocks, a grid of card outlines, and
 * a small banner that floats over the content. The blocks and the banner announce themselves to
 * screen readers, whereas the grid is purely visual. The banner's entry is delayed, so it doesn't
 * flash up during short waits.
 */
import { LoaderCircle } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { useTranslation } from 'react-i18next';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { KIT_EASE_OUT, useReducedMotionPreference } from '#page/kit/motion.ts';

/** Placeholder for content that is loading. */
export function PlaceholderBlocks({ count = 2 }: { count?: number }) {
  const { t } = useTranslation();
  return (
    <div role="status" className="flex w-full flex-col gap-ds-16 py-ds-16">
      <span className="sr-only">{t('connectors.loading')}</span>
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
        <Placeholder key={index} className="h-16 w-full" />
      ))}
    </div>
  );
}

/**
 * A grid of loaded cards that uses the same class keeps the columns in place when it replaces the
 * skeleton.
 */
export const CATALOGUE_GRID_CLASS = 'grid grid-cols-1 gap-ds-12 md:grid-cols-2';

export function CatalogSkeletonGrid({ count = 8 }: { count?: number }) {
  // Hidden from screen readers, so whoever shows the grid has to announce the loading in another
  // way, for example with the banner.
  return (
    <div aria-hidden className={CATALOGUE_GRID_CLASS}>
      {Array.from({ length: count }, (_, index) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
          key={index}
          className="flex h-20 items-center gap-ds-12 rounded-card bg-ds-neutral-default-default p-ds-16"
        >
          <Placeholder className="size-10" />
          <div className="flex flex-1 flex-col gap-ds-8">
            <Placeholder className="h-4 w-1/3" />
            <Placeholder className="h-3 w-2/3" />
          </div>
          <Placeholder className="size-5" />
        </div>
      ))}
    </div>
  );
}

/** Shorter waits need no indicator. */
const BANNER_DELAY_S = 0.3;

/** Hidden without a label. */
export function CatalogLoadingBanner({ label }: { label?: string }) {
  const isMotionReduced = useReducedMotionPreference();
  // With reduced motion the banner still fades but doesn't move: shift(-8) gives 0 instead of -8.
  const shift = (y: number) => (isMotionReduced ? 0 : y);
  const transition = { duration: isMotionReduced ? 0.16 : 0.2, ease: KIT_EASE_OUT };
  // `AnimatePresence` stays mounted around the condition, as it must to play the exit after the
  // label is gone. Only the entry has the delay: a label that is cleared after 0.2 seconds was
  // never visible, and a visible banner starts to leave at once. The fixed key lets a changed
  // label replace the text without a new entry. With `initial={false}`, a banner present at the
  // first render appears immediately.
  return (
    <AnimatePresence initial={false}>
      {label && (
        <motion.div
          key="banner"
          role="status"
          initial={{ opacity: 0, y: shift(-8) }}
          animate={{ opacity: 1, y: 0, transition: { ...transition, delay: BANNER_DELAY_S } }}
          exit={{ opacity: 0, y: shift(-12) }}
          transition={transition}
          className="pointer-events-none absolute inset-x-0 top-2 z-10 flex justify-center"
        >
          <span className="flex items-center gap-ds-6 rounded-full bg-ds-neutral-subtle-default px-ds-12 py-1 text-ds-ink-muted-default text-ds-text-meta shadow-popover">
            <LoaderCircle aria-hidden className="size-icon-sm animate-spin" />
            {label}
          </span>
        </motion.div>
      )}
    </AnimatePresence>
  );
}
