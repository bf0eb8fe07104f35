/*
 * Draws the row of preview tabs and handles selecting, closing and adding them. Selection and
 * order live in the tab store: the handlers change the store, and the new tabs come back as props.
 * The focus is moved by hand, by way of the element id that each tab button gets. Separate
 * observers keep the active tab in view and fade the ends where more tabs are hidden.
 */
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { type PreviewTab, shownTabTitle } from '#page/foundation/tabs/preview-tabs.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { readingShift } from '#page/kit/motion.ts';
import { getPreviewTabIcon } from './preview-kinds.ts';

/**
 * The tab buttons and the code that focuses them must agree on this id, so both take it from here.
 */
export const previewTabElementId = (tabId: string) => `preview-tab-${tabId}`;

/** For when the button that had the focus is about to disappear. */
export function focusTabSoon(tabId: string): void {
  // By the next frame React has usually drawn the change, so the tab to be focused is there. If it
  // isn't, nothing happens.
  requestAnimationFrame(() => focusTab(tabId));
}

function focusTab(tabId: string): void {
  document.getElementById(previewTabElementId(tabId))?.focus();
}

interface Props {
  tabs: PreviewTab[];
  activeId: string;
}

export function PreviewTabStrip({ tabs, activeId }: Props) {
  const { t } = useTranslation();
  const strip = useRef<HTMLDivElement>(null);
  const { fades, update } = useEdgeFades(strip, tabs.length);

  useLayoutEffect(() => {
    // The id belongs to the button inside the pill. Its parent also holds the close button, so the
    // whole pill is scrolled into view.
    const pill = document.getElementById(previewTabElementId(activeId))?.parentElement;
    if (!pill || !strip.current) return;
    // At once, and whenever there is less room.
    const sizes = new ResizeObserver(() =>
      pill.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    );
    // An observer also reports once when it begins to observe, which is what scrolls to a newly
    // active tab.
    sizes.observe(strip.current);
    return () => sizes.disconnect();
  }, [activeId]);

  function moveToTab(event: KeyboardEvent<HTMLElement>): void {
    // Counts from the active tab. It is the only one that can be reached with the Tab key.
    const at = tabs.findIndex(({ id }) => id === activeId);
    const target = {
      ArrowLeft: at + readingShift(-1),
      ArrowRight: at + readingShift(1),
      Home: 0,
      End: tabs.length - 1,
    }[event.key];
    // Other keys are left to the browser. The comparison must be with undefined, since Home gives
    // 0.
    if (target === undefined) return;
    event.preventDefault();
    // The ends don't wrap around: with three tabs, a step beyond index 2 gives 3 and is cut back
    // to 2.
    const tab = tabs[Math.min(Math.max(target, 0), tabs.length - 1)];
    if (!tab) return;
    getPageTabStore().selectSessionPreviewTab(tab.id);
    // The button exists already, so there is no need to wait for a frame. A `tabIndex` of -1 still
    // allows focus from code.
    focusTab(tab.id);
  }

  function closeTab(tabId: string): void {
    getPageTabStore().closeSessionPreviewTab(tabId);
    // `tabs` is still the list of this render, so the closed tab is found in it although the store
    // has dropped it.
    const at = tabs.findIndex(({ id }) => id === tabId);
    // After the active tab the focus goes to its right neighbor, or else to the left one: closing
    // c in a, b, c gives b. Closing another tab returns it to the active one. If no tab is left,
    // the chat gets it.
    const next = tabId === activeId ? (tabs[at + 1] ?? tabs[at - 1])?.id : activeId;
    if (next) focusTabSoon(next);
    else getPageTabStore().requestWorkspaceChatFocus();
  }

  return (
    <div className="flex h-11 shrink-0 items-center gap-1 px-2">
      <div
        ref={strip}
        role="tablist"
        aria-label={t('layout.preview-tabs')}
        onKeyDown={moveToTab}
        onScroll={update}
        className={joinClassNames(
          'flex min-w-0 items-center gap-1 overflow-x-auto py-1 [scrollbar-width:none]',
          fades.start && 'ltr:mask-l-from-[calc(100%-24px)] rtl:mask-r-from-[calc(100%-24px)]',
          fades.end && 'ltr:mask-r-from-[calc(100%-24px)] rtl:mask-l-from-[calc(100%-24px)]',
        )}
      >
        {tabs.map((tab) => (
          <TabPill
            key={tab.id}
            tab={tab}
            isActive={tab.id === activeId}
            onClose={() => closeTab(tab.id)}
          />
        ))}
      </div>
      <TooltipButton
        label={t('layout.add-preview-tab')}
        onClick={() => getPageTabStore().addChooserPreviewTab()}
      >
        <Plus aria-hidden />
      </TooltipButton>
    </div>
  );
}

interface TabPillProps {
  tab: PreviewTab;
  isActive: boolean;
  onClose: () => void;
}

/**
 * Selecting and closing are two buttons side by side, because a button can't contain another. Only
 * the active pill's buttons can be reached with the Tab key; the arrow keys lead to the other
 * tabs.
 */
function TabPill({ tab, isActive, onClose }: TabPillProps) {
  const { t } = useTranslation();
  const title = shownTabTitle(tab);
  const Icon = getPreviewTabIcon(tab.type);
  return (
    <div
      role="presentation"
      className={joinClassNames(
        'group/tab relative flex h-7 w-[176px] min-w-[92px] shrink items-center rounded-full bg-ds-neutral-default-default transition-opacity',
        !isActive && 'opacity-65 focus-within:opacity-100 hover:opacity-80',
      )}
    >
      <button
        type="button"
        role="tab"
        id={previewTabElementId(tab.id)}
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        title={title}
        onClick={() => getPageTabStore().selectSessionPreviewTab(tab.id)}
        className="flex size-full min-w-0 cursor-pointer items-center gap-1.5 rounded-full px-2.5 text-ds-text-base outline-none focus-visible:inset-ring-2 focus-visible:inset-ring-ds-ring-focus group-focus-within/tab:pe-7 group-hover/tab:pe-7"
      >
        <Icon aria-hidden className="size-icon-md shrink-0" />
        <span dir="auto" className="truncate">
          {title}
        </span>
      </button>
      <button
        type="button"
        aria-label={t('layout.close-preview-tab')}
        tabIndex={isActive ? 0 : -1}
        onClick={onClose}
        className="absolute end-1 flex size-5 cursor-pointer items-center justify-center rounded-full opacity-0 outline-none hover:bg-ds-neutral-strong-default focus-visible:opacity-100 focus-visible:inset-ring-2 focus-visible:inset-ring-ds-ring-focus group-hover/tab:opacity-100"
      >
        <X aria-hidden className="size-icon-xs" />
      </button>
    </div>
  );
}

/** Returns at which ends of the strip more tabs are hidden. */
function useEdgeFades(strip: { current: HTMLElement | null }, tabCount: number) {
  const [fades, setFades] = useState({ start: false, end: false });
  // The ref keeps the first function, so the effects below don't run again on each render. It
  // stays correct because it reads the element from `strip` when called.
  const update = useRef(() => {
    const element = strip.current;
    if (!element) return;
    // Negative in languages that are written from the right.
    const offset = Math.abs(element.scrollLeft);
    // One pixel of tolerance absorbs fractional scroll positions. With 600 pixels of tabs in a
    // strip of 400, an offset of 100 fades both ends, and 200 only the start.
    const start = offset > 1;
    const end = offset + element.clientWidth < element.scrollWidth - 1;
    // Returning the same object lets React skip the render, which matters because this runs on
    // each scroll event.
    setFades((shown) => (shown.start === start && shown.end === end ? shown : { start, end }));
  }).current;
  useLayoutEffect(() => {
    if (!strip.current) return;
    // Sees only the strip's own size. Tabs added to a strip that is already full don't change it,
    // so the count is watched separately.
    const sizes = new ResizeObserver(update);
    sizes.observe(strip.current);
    return () => sizes.disconnect();
  }, [strip, update]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: more tabs are wider.
  useLayoutEffect(update, [update, tabCount]);
  return { fades, update };
}
