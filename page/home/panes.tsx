/*
 * Animates the change from one home pane to another, in the sidebar and in the content column.
 * usePaneTransition derives direction and mode from the pane and the user's last input, and the
 * variants turn these into opacity, shift and duration. Each Pane is keyed by its pane's name, so
 * a change mounts a new one while AnimatePresence keeps the old one until it has left.
 */
import { AnimatePresence, motion, useIsPresent, type Variants } from 'motion/react';
import { type ReactNode, useEffect, useState } from 'react';
import { readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { HomePane } from './address/home-view.ts';

/** How one pane replaces another. */
export interface PaneTransition {
  /** 1: into a detail; -1: out of it. */
  direction: 1 | -1;
  /** Without animation for keyboard users. */
  mode: 'instant' | 'fade' | 'full';
}

/**
 * Any pane but 'home' counts as a detail, so going from one detail to another moves forward as
 * well. Reduced motion matters just after a pointer press, because keyboard users get no animation
 * either way.
 */
export function usePaneTransition(pane: HomePane): PaneTransition {
  const isMotionReduced = useReducedMotionPreference();
  const isPointerUsed = useIsPointerUsed();
  const pointerMode = isMotionReduced ? 'fade' : 'full';
  return { direction: pane === 'home' ? -1 : 1, mode: isPointerUsed ? pointerMode : 'instant' };
}

/** Whether the user's last input was the press of a pointer. */
function useIsPointerUsed(): boolean {
  // Until the first input a change is instant.
  const [isUsed, setIsUsed] = useState(false);
  // Listening on the window in the capture phase catches the input before the elements below
  // handle it, so a handler that stops the event can't hide it. The press is also noted before the
  // click that follows it changes the pane.
  useEffect(() => {
    const byPointer = () => setIsUsed(true);
    const byKey = () => setIsUsed(false);
    window.addEventListener('pointerdown', byPointer, { capture: true });
    window.addEventListener('keydown', byKey, { capture: true });
    return () => {
      window.removeEventListener('pointerdown', byPointer, { capture: true });
      window.removeEventListener('keydown', byKey, { capture: true });
    };
  }, []);
  return isUsed;
}

const SETTLING = [0.32, 0.72, 0, 1] as const;
const LEAVING = [0.23, 1, 0.32, 1] as const;
/**
 * Relative to the pane's own width, since it becomes a translation along x.
 */
const SHIFT_PERCENT = 8;

/**
 * The first number is for the pane coming in, the second for the one leaving. In 'full' mode the
 * old sidebar is gone after 0.14 seconds while the new one settles until 0.22.
 */
const SIDEBAR_SECONDS = { instant: [0, 0], fade: [0.12, 0.1], full: [0.22, 0.14] } as const;
const CONTENT_SECONDS = { instant: [0, 0], fade: [0.12, 0.1], full: [0.14, 0.1] } as const;

/**
 * Also the opacity that a leaving pane ends at. In 'instant' mode it stays 1 throughout.
 */
const startOpacity = ({ mode }: PaneTransition) => (mode === 'instant' ? 1 : 0);

/**
 * `side` is 1 for where a pane comes from and -1 for where it goes. Into a detail, the new sidebar
 * starts at 1 * 1 * 8 = 8 and the old one ends at -8; on the way back the signs swap. readingShift
 * has the last word on the value.
 */
function shiftOf({ direction, mode }: PaneTransition, side: 1 | -1): string | number {
  if (mode !== 'full') return 0;
  return `${readingShift(side * direction * SHIFT_PERCENT)}%`;
}

/**
 * The variants are functions, so that each gets the current transition from `custom` when its
 * animation starts.
 */
const SIDEBAR_VARIANTS: Variants = {
  enter: (transition: PaneTransition) => ({
    opacity: startOpacity(transition),
    x: shiftOf(transition, 1),
  }),
  center: ({ mode }: PaneTransition) => ({
    opacity: 1,
    x: 0,
    transition: { duration: SIDEBAR_SECONDS[mode][0], ease: SETTLING },
  }),
  exit: (transition: PaneTransition) => ({
    opacity: startOpacity(transition),
    x: shiftOf(transition, -1),
    transition: { duration: SIDEBAR_SECONDS[transition.mode][1], ease: LEAVING },
  }),
};

/**
 * The content just fades, so it has no x, and 'full' differs from 'fade' in its duration alone.
 */
const CONTENT_VARIANTS: Variants = {
  enter: (transition: PaneTransition) => ({ opacity: startOpacity(transition) }),
  center: ({ mode }: PaneTransition) => ({
    opacity: 1,
    transition: { duration: CONTENT_SECONDS[mode][0], ease: LEAVING },
  }),
  exit: (transition: PaneTransition) => ({
    opacity: startOpacity(transition),
    transition: { duration: CONTENT_SECONDS[transition.mode][1], ease: LEAVING },
  }),
};

interface PanesProps {
  pane: HomePane;
  transition: PaneTransition;
  children: ReactNode;
}

/** The previous pane stays below the new one until its animation has ended. */
export function SidebarPanes(props: PanesProps) {
  return (
    <Panes transition={props.transition}>
      <Pane key={props.pane} {...props} column="sidebar" />
    </Panes>
  );
}

export function ContentPanes(props: PanesProps) {
  return (
    <Panes transition={props.transition}>
      <Pane key={props.pane} {...props} column="content" />
    </Panes>
  );
}

/**
 * AnimatePresence needs the transition too: a leaving pane is no longer rendered with new props
 * and would otherwise leave by the transition that once brought it in. `initial={false}` lets the
 * first pane appear without animation, and the wrapper clips panes that are shifted.
 */
function Panes({ transition, children }: Pick<PanesProps, 'transition' | 'children'>) {
  return (
    <div className="relative size-full min-h-0 min-w-0 overflow-hidden">
      <AnimatePresence mode="sync" initial={false} custom={transition}>
        {children}
      </AnimatePresence>
    </div>
  );
}

function Pane({
  pane,
  transition,
  column,
  children,
}: PanesProps & { column: 'sidebar' | 'content' }) {
  // False once the pane is leaving. It is then inert and hidden from screen readers, so focus and
  // clicks can't reach it while it overlaps the new one, and of two `main` elements one is
  // exposed.
  const isPresent = useIsPresent();
  const isSidebar = column === 'sidebar';
  const Element = isSidebar ? motion.div : motion.main;
  return (
    <Element
      {...{ [`data-home-space-${column}-pane`]: pane }}
      data-space-navigation-direction={transition.direction === 1 ? 'forward' : 'back'}
      data-space-navigation-motion={transition.mode}
      custom={transition}
      variants={isSidebar ? SIDEBAR_VARIANTS : CONTENT_VARIANTS}
      initial="enter"
      animate="center"
      exit="exit"
      inert={!isPresent}
      aria-hidden={!isPresent}
      className="absolute inset-0 flex min-h-0 min-w-0 flex-col aria-hidden:pointer-events-none"
    >
      {children}
    </Element>
  );
}
