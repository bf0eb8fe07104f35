/*
 * Renders a list of buttons for the sections of the settings page and keeps one of them marked as
 * the current place. The mark comes from two sources that share one state: a click sets it at
 * once, and scrolling sets it from the positions of the section elements. A ref decides between
 * them, so that the scroll begun by a click doesn't move the mark through the sections on the way.
 * Measuring starts once the profile's document is loaded, because the sections aren't in the page
 * before.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { Badge } from '#page/kit/components/badge.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { sidebarNavItemClass } from '#page/kit/components/sidebar-nav-item.tsx';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { resourcesOf } from './document.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { SPACE_SETTINGS_SECTIONS } from './sections.ts';

/** Links to the page's sections, and marks the one that the user is at. */
export function SectionNavigation({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const isMotionReduced = useReducedMotionPreference();
  const element = useRef<HTMLElement>(null);
  const [active, choose] = useActiveSection(element, editing);
  const { store } = editing.draft;
  return (
    <nav
      ref={element}
      aria-label={t('layout.workspace-configuration-navigation')}
      className="@3xl:block sticky top-16 hidden w-44 shrink-0"
    >
      <ul aria-label={t('layout.workspace-configuration-sections')} className="flex flex-col gap-1">
        {SPACE_SETTINGS_SECTIONS.map(({ id, name, kind }) => (
          <li key={id}>
            <button
              type="button"
              aria-current={id === active ? 'location' : undefined}
              onClick={() => {
                // Comes before the scroll, so that the scroll events that follow are already
                // ignored by `follow`.
                choose(id);
                document
                  .getElementById(id)
                  ?.scrollIntoView({ behavior: isMotionReduced ? 'instant' : 'smooth' });
              }}
              className={joinClassNames(
                sidebarNavItemClass(id === active),
                'hover:bg-ds-neutral-default-default',
                id === active && 'bg-ds-neutral-default-default',
              )}
            >
              <span className="min-w-0 flex-1 truncate font-medium text-ds-text-base!">
                {t(`layout.workspace-configuration-section-${name}`)}
              </span>
              {kind && <Count store={store} kind={kind} />}
            </button>
          </li>
        ))}
      </ul>
    </nav>
  );
}

interface CountProps {
  store: ProfileEditing['draft']['store'];
  kind: Parameters<typeof resourcesOf>[1];
}

function Count({ store, kind }: CountProps) {
  // The selector yields a number, so typing within a resource doesn't render the badge anew;
  // adding or removing one does.
  const count = useStore(store, ({ document }) => document && resourcesOf(document, kind).length);
  // Null means not loaded yet. An empty list still shows a badge with 0.
  if (count === null) return null;
  return (
    <Badge variant="secondary" size="xs">
      {count}
    </Badge>
  );
}

/** How far below the top of the view a section may begin to be the one that the user is at. */
const THRESHOLD = 96;
/**
 * Pixels of tolerance at the end, as `scrollTop` can be fractional while the two heights are
 * rounded. With a height of 2000 and a view of 800, the end counts from 1198 on.
 */
const NEAR_END = 2;
/** With these, users scroll themselves. */
const OWN_MOVES = ['wheel', 'touchmove', 'pointerdown', 'keydown'] as const;

function useActiveSection(
  inside: RefObject<HTMLElement | null>,
  { draft }: ProfileEditing,
): [string, (id: string) => void] {
  const [active, setActive] = useState(SPACE_SETTINGS_SECTIONS[0]?.id ?? '');
  // A boolean, so that the effect below runs again when the document arrives and not at each edit.
  const isLoaded = useStore(draft.store, (state) => state.document !== null);
  /** The page is scrolling to the section that the user has chosen, which may be too near the end to get to the top. */
  const isLed = useRef(false);

  useEffect(() => {
    const container = inside.current?.closest('[data-space-detail-scroll-container]');
    if (!isLoaded || !container) return;
    let frame = 0;
    const follow = () => {
      if (isLed.current) return;
      // At most one measurement per frame: while a frame is requested, its id is not zero and
      // further events request none.
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        // The user may have chosen one meanwhile.
        if (isLed.current) return;
        const found = findActiveSection(container);
        if (found) setActive(found);
      });
    };
    // Hands the mark back to scrolling without measuring, so the chosen section stays marked until
    // the next scroll or resize.
    const letGo = () => {
      isLed.current = false;
    };
    // A click's own `pointerdown` or `keydown` also gets here, but before the click, so `choose`
    // has the last word.
    const moves = [...OWN_MOVES, 'scrollend'];
    // The page may already be scrolled when the document arrives.
    follow();
    container.addEventListener('scroll', follow, { passive: true });
    for (const move of moves) container.addEventListener(move, letGo, { passive: true });
    window.addEventListener('resize', follow);
    return () => {
      cancelAnimationFrame(frame);
      container.removeEventListener('scroll', follow);
      for (const move of moves) container.removeEventListener(move, letGo);
      window.removeEventListener('resize', follow);
    };
  }, [inside, isLoaded]);

  function choose(id: string): void {
    isLed.current = true;
    setActive(id);
  }
  return [active, choose];
}

/**
 * Gives the last section whose top has passed the threshold, or undefined if nothing can be
 * measured, in which case the caller leaves the mark as it is.
 */
function findActiveSection(container: Element): string | undefined {
  const sections = SPACE_SETTINGS_SECTIONS.flatMap(({ id }) => {
    const element = document.getElementById(id);
    return element ? [{ id, box: element.getBoundingClientRect() }] : [];
  });
  // The page is hidden.
  if (sections.every(({ box }) => box.top === 0 && box.height === 0)) return undefined;
  const { scrollHeight, clientHeight, scrollTop } = container;
  // A page that fits into its view is at its end from the start and would otherwise mark the last
  // section.
  const isScrollable = scrollHeight > clientHeight;
  if (isScrollable && scrollTop + clientHeight >= scrollHeight - NEAR_END) {
    return sections.at(-1)?.id;
  }
  const threshold = container.getBoundingClientRect().top + THRESHOLD;
  // With a threshold of 146 and tops at 20, 140 and 400, this finds index 2, and the section
  // before it, 1, is the active one. If none is below, the last is taken; if all are, the first.
  const below = sections.findIndex(({ box }) => box.top > threshold);
  return sections.at(below < 0 ? -1 : Math.max(0, below - 1))?.id;
}
