/*
 * Places a sidebar beside the content and animates the width of its column. The parent decides
 * through `sidebarHidden`; the sidebar stays mounted while hidden and so keeps its state.
 */
import { motion } from 'motion/react';
import type { ReactNode } from 'react';
import { useReducedMotionPreference } from '../motion.ts';
import { joinClassNames } from './class-names.ts';
import {
  SIDEBAR_GUTTER,
  SIDEBAR_LAYOUT_SURFACE_CLASS,
  SIDEBAR_SPRING,
  SIDEBAR_WIDTH,
} from './shell-layout.ts';

interface SidebarLayoutProps {
  sidebar: ReactNode;
  sidebarHidden: boolean;
  /** Floats above both columns. */
  overlay?: ReactNode;
  children: ReactNode;
}

/** A screen with a sidebar that slides out of the window. */
export function SidebarLayout({ sidebar, sidebarHidden, overlay, children }: SidebarLayoutProps) {
  const isMotionReduced = useReducedMotionPreference();
  // The column opens to 240 + 2 = 242 px, just what the inner box and its margin need. As the box
  // is aligned to the end, a column of 100 px cuts 142 px off its start, which looks like sliding
  // out. `inert` keeps the focus out of the hidden sidebar, and `initial={false}` prevents an
  // animation on first display.
  return (
    <>
      <div className="flex size-full min-h-0 min-w-0">
        <motion.div
          initial={false}
          animate={{ width: sidebarHidden ? 0 : SIDEBAR_WIDTH + SIDEBAR_GUTTER }}
          transition={isMotionReduced ? { duration: 0 } : SIDEBAR_SPRING}
          inert={sidebarHidden}
          aria-hidden={sidebarHidden}
          className={joinClassNames(
            // The sidebar keeps its width while it slides, so that its lines don't wrap.
            'flex h-full shrink-0 justify-end overflow-hidden bg-ds-neutral-default-default',
            sidebarHidden && 'pointer-events-none',
          )}
        >
          <div
            className="h-full shrink-0"
            style={{ width: SIDEBAR_WIDTH, marginInlineEnd: SIDEBAR_GUTTER }}
          >
            {sidebar}
          </div>
        </motion.div>
        <div className={SIDEBAR_LAYOUT_SURFACE_CLASS}>{children}</div>
      </div>
      {overlay}
    </>
  );
}
