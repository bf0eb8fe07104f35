import { motion } from 'motion/react';
import { type KeyboardEvent, useEffect, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { KIT_EASE_OUT, useReducedMotionPreference } from '#page/kit/motion.ts';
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
  const barId = useId();

  // Some languages need more room than there is.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab or language moves it.
  useEffect(() => {
    const active = list.current?.querySelector('[aria-selected=true]');
    active?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [activeTab, t]);

  function handleKey(event: KeyboardEvent): void {
    const forward = document.documentElement.dir === 'rtl' ? 'ArrowLeft' : 'ArrowRight';
    const last = SPACE_TABS.length - 1;
    const current = SPACE_TABS.findIndex(({ id }) => id === activeTab);
    let next: number;
    if (event.key === 'Home') next = 0;
    else if (event.key === 'End') next = last;
    else if (event.key === forward) next = current === last ? 0 : current + 1;
    else if (event.key === 'ArrowRight' || event.key === 'ArrowLeft') {
      next = current <= 0 ? last : current - 1;
    } else return;
    event.preventDefault();
    const tab = SPACE_TABS[next];
    if (!tab) return;
    onChange(tab.id);
    list.current?.querySelectorAll('button')[next]?.focus();
  }

  return (
    <div
      ref={list}
      role="tablist"
      aria-label={t('layout.space-content')}
      onKeyDown={handleKey}
      className="@container flex w-full min-w-0 gap-1 overflow-x-auto"
    >
      {SPACE_TABS.map(({ id, label, icon }) => {
        const isActive = id === activeTab;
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
