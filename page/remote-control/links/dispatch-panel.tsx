/*
 * Shows the channels alone while there are no links, and the links beside the channels once there
 * are. The link store decides between the two, so creating the first link or removing the last one
 * swaps the whole content with a fade. useLinkChecks runs in both cases, because it is called
 * above the choice. The swap removes the button that was just used, so keepFocus moves the focus
 * into the new content.
 */
import { AnimatePresence, motion } from 'motion/react';
import { useCallback, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import { useLinkStore } from './active-links.ts';
import { ChannelList } from './channel-list.tsx';
import { LinkGrid } from './link-grid.tsx';
import { useLinkChecks } from './use-link-checks.ts';

const FADE = {
  initial: { opacity: 0 },
  animate: { opacity: 1, transition: { duration: 0.2 } },
  exit: { opacity: 0, transition: { duration: 0.15 } },
};
const DISPATCH_PANEL_SPRING = { type: 'spring', stiffness: 380, damping: 36, mass: 1 } as const;
const SLIDE_PX = 40;

/** Creates and lists the links by which other devices steer the Space. */
export default function DispatchPanel() {
  const { t } = useTranslation();
  const hasLinks = useLinkStore((state) => state.activeRemoteControlSessions.length > 0);
  // With reduced motion the list starts where it ends, so only the fade remains.
  const slide = useReducedMotionPreference() ? 0 : SLIDE_PX;
  useLinkChecks();
  const wasShown = useRef(false);
  // The button that caused the change had the keyboard's focus, and is gone.
  const keepFocus = useCallback((content: HTMLElement | null) => {
    // React also calls the ref with null when the content goes away. The empty dependency list
    // keeps it from being called again on each render.
    if (!content) return;
    // Focus falls back to the body when its element is removed. Focus that is elsewhere is left
    // alone, and so is the first showing, when nothing was lost.
    const isLost = wasShown.current && document.activeElement === document.body;
    if (isLost) content.querySelector('button')?.focus();
    wasShown.current = true;
  }, []);
  return (
    <div className={FILL_COLUMN_CLASS}>
      <RowHeader className="px-ds-16" title={t('layout.workspace-work-with-title')} isPageTitle />
      <AnimatePresence mode="wait" initial={false}>
        {hasLinks ? (
          <motion.div
            key="links"
            ref={keepFocus}
            {...FADE}
            className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-4 lg:flex-row lg:overflow-hidden"
          >
            <LinkGrid />
            <motion.div
              className="shrink-0 lg:w-[300px]"
              initial={{ x: slide }}
              animate={{ x: 0 }}
              transition={DISPATCH_PANEL_SPRING}
            >
              <ChannelList />
            </motion.div>
          </motion.div>
        ) : (
          <motion.div
            key="channels"
            ref={keepFocus}
            {...FADE}
            className="min-h-0 flex-1 overflow-y-auto p-4"
          >
            <div className="mx-auto max-w-[520px]">
              <ChannelList />
            </div>
          </motion.div>
        )}
      </AnimatePresence>
    </div>
  );
}
