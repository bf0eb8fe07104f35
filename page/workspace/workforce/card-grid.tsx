/*
 * Lays cards out two by two, or one at a time at full size, in a list whose scrollbar is hidden.
 * Buttons floating over the corner scroll it by one view and switch the layout. Both layouts
 * render the same keyed items and change just their classes, so the content of a card keeps its
 * state across a switch.
 */
import { ChevronDown, ChevronUp, Grid2x2, RectangleHorizontal } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { useReducedMotionPreference } from '#page/kit/motion.ts';

/**
 * In pixels, and equal to the list's gap-4. Each small card gives up half of it: twice (50% - 8px)
 * plus 16px fills the list exactly.
 */
const GAP = 16;
const CARDS_IN_VIEW = 4;

interface Props {
  cards: { id: string; content: ReactNode }[];
  /** Shown when there are none. */
  emptyText: ReactNode;
}

/** Cards side by side, four at a time or each as large as the screen. */
export function CardGrid({ cards, emptyText }: Props) {
  const { t } = useTranslation();
  const list = useRef<HTMLUListElement>(null);
  const [isSingle, setIsSingle] = useState(false);
  const behavior = useReducedMotionPreference() ? 'auto' : 'smooth';
  // Four cards fit side by side and need no scroll buttons, but shown one by one the same four do.
  const hasMore = cards.length > (isSingle ? 1 : CARDS_IN_VIEW);

  function scroll(direction: 1 | -1): void {
    const card = list.current?.firstElementChild;
    if (!card) return;
    // One view is two rows of small cards or a single large one. Cards 292 pixels high scroll by 2
    // * (292 + 16) = 616, so the next view begins flush with a card. The height is measured at
    // each click, because it follows the window.
    const rows = isSingle ? 1 : 2;
    const top = direction * rows * (card.getBoundingClientRect().height + GAP);
    list.current?.scrollBy({ top, behavior });
  }
  if (cards.length === 0) {
    return (
      <p className="flex flex-1 items-center justify-center text-ds-ink-muted-default text-ds-text-base">
        {emptyText}
      </p>
    );
  }
  return (
    <div className="relative min-h-0 flex-1">
      <ul
        ref={list}
        className="flex size-full flex-wrap content-start gap-4 overflow-y-auto [scrollbar-width:none]"
      >
        {cards.map(({ id, content }) => (
          <li
            key={id}
            className={joinClassNames(
              'relative overflow-hidden rounded-card border border-ds-hairline-subtle-default',
              isSingle ? 'size-full' : 'h-[calc(50%-8px)] w-[calc(50%-8px)]',
            )}
          >
            {content}
          </li>
        ))}
      </ul>
      <div className="absolute end-2 bottom-2 z-10 flex items-center gap-1 rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default p-1 shadow-floating">
        {hasMore && (
          <>
            <TooltipButton label={t('workforce.scroll-down')} onClick={() => scroll(1)}>
              <ChevronDown aria-hidden />
            </TooltipButton>
            <TooltipButton label={t('workforce.scroll-up')} onClick={() => scroll(-1)}>
              <ChevronUp aria-hidden />
            </TooltipButton>
          </>
        )}
        <TooltipButton
          label={t(isSingle ? 'workforce.show-side-by-side' : 'workforce.show-one-by-one')}
          onClick={() => {
            // An offset from one layout would point at other cards in the next, so a switch goes
            // back to the first card.
            setIsSingle(!isSingle);
            list.current?.scrollTo({ top: 0, behavior });
          }}
        >
          {isSingle ? <Grid2x2 aria-hidden /> : <RectangleHorizontal aria-hidden />}
        </TooltipButton>
      </div>
    </div>
  );
}
