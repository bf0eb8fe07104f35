/*
 * Draws the row of tabs for a Space and handles choosing one by pointer or keyboard. The active
 * tab is held by the caller: a click or key calls onChange, and the new activeTab then moves the
 * bar and scrolls its tab into view. Buttons and panels are tied together by the ids from
 * space-tabs.ts, which are also used here to move the focus.
 */
import { motion } from 'motion/react';
import { type KeyboardEvent, useEffect, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { KIT_EASE_OUT, readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import { SPACE_TABS, spaceTabButtonId, spaceTabPanelId } from './space-tabs.ts';

interface SpaceDetailTabsProps {
  activeTab: SpaceTabId;
  onChange: (tab: SpaceTabId) => void;
}

/** Arrow keys select a tab directly, and the Tab key moves on to its content. */
export function SpaceDetailTabs({ activeTab, onChange }: SpaceDetailTabsProps) {
  const { t } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  const isMotionReduced = useReducedMotionPreference();
  // An id for each instance, so that the bar of one tab list never moves over to another.
  const barId = useId();

  // Some languages need more room than there is.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab or language moves it.
  useEffect(() => {
    const active = list.current?.querySelector('[aria-selected=true]');
    // With "nearest", a tab that is already in full view causes no scrolling.
    active?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [activeTab, t]);

  function handleKey(event: KeyboardEvent): void {
    const current = SPACE_TABS.findIndex(({ id }) => id === activeTab);
    // Positions may leave the range by one, as the remainder below brings them back. With six
    // tabs, the step after the last is 6 % 6 = 0, and the step before the first is -1, which at()
    // reads as the last. End uses -1 for the same reason.
    const next = {
      ArrowRight: current + readingShift(1),
      ArrowLeft: current + readingShift(-1),
      Home: 0,
      End: -1,
    }[event.key];
    // Compared with undefined because Home gives 0, which is a valid position.
    if (next === undefined) return;
    // Keeps the browser from also scrolling for the key. Other keys have returned by now and keep
    // their effect.
    event.preventDefault();
    // After the last one comes the first, and the other way round.
    const tab = SPACE_TABS.at(next % SPACE_TABS.length);
    if (!tab) return;
    onChange(tab.id);
    // All the buttons are in the document and can take focus from code even with a tabIndex of -1,
    // so this needn't wait for the new activeTab.
    document.getElementById(spaceTabButtonId(tab.id))?.focus();
  }

  return (
    <div
      ref={list}
      role="tablist"
      aria-label={t('layout.space-content')}
      onKeyDown={handleKey}
      // A scrollbar would cover the line under the active tab.
      className="@container flex w-full min-w-0 gap-1 overflow-x-auto [scrollbar-width:none]"
    >
      {SPACE_TABS.map(({ id, label, icon }) => {
        const isActive = id === activeTab;
        // Only the active tab can be reached with the Tab key. The bar is rendered inside it
        // alone; the shared layoutId lets it slide over from the previous tab, or jump if motion
        // is reduced.
        return (
          <button
            key={id}
            id={spaceTabButtonId(id)}
            type="button"
            role="tab"
            aria-selected={isActive}
            aria-controls={spaceTabPanelId(id)}
            tabIndex={isActive ? 0 : -1}
            onClick={() => onChange(id)}
            className={joinClassNames(
              'group/tab relative flex h-row-header shrink-0 cursor-pointer items-center font-medium text-ds-text-base outline-none',
              isActive ? 'text-ds-ink-default-default' : 'text-ds-ink-muted-default',
            )}
          >
            <span className="flex items-center gap-ds-6 rounded-compact-control px-ds-8 @max-[660px]:px-1 py-1 transition-colors group-focus-visible/tab:ring-2 group-focus-visible/tab:ring-ds-ring-focus [@media(hover:hover)]:group-hover/tab:bg-ds-neutral-subtle-hover">
              <IconGlyph icon={icon} className="@max-[660px]:hidden" />
              {t(label)}
            </span>
            {isActive && (
              <motion.span
                aria-hidden
                layoutId={barId}
                transition={{ duration: isMotionReduced ? 0 : 0.2, ease: KIT_EASE_OUT }}
                className="absolute inset-x-ds-8 @max-[660px]:inset-x-1 bottom-0 h-0.5 rounded-full bg-ds-accent-default-default"
              />
            )}
          </button>
        );
      })}
    </div>
  );
}
