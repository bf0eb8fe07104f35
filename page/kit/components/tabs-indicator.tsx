import { motion } from 'motion/react';
import { type RefObject, useEffect, useState } from 'react';
import { useReducedMotionPreference } from '../motion.ts';
import { joinClassNames } from './class-names.ts';

/** Between the bottom of the active tab and its accent bar. */
const TABS_INDICATOR_GAP = 8;

type IndicatorAppearance = 'outline' | 'border';

const LINES: Record<IndicatorAppearance, string> = {
  outline: 'bottom-0 h-[1.5px] bg-ds-ink-default-default',
  border: 'top-0 h-0.5 rounded-full bg-ds-accent-default-default',
};

const SPRINGS = {
  outline: { type: 'spring', stiffness: 300, damping: 30 },
  border: { type: 'spring', stiffness: 420, damping: 34, mass: 0.55 },
} as const;

interface Props {
  /** Holds the tabs; the indicator is placed in it. */
  frame: RefObject<HTMLElement | null>;
  appearance: IndicatorAppearance;
}

/** The line that slides to the active tab. */
export function TabsIndicator({ frame, appearance }: Props) {
  const place = useActiveTabPlace(frame, appearance);
  const reducesMotion = useReducedMotionPreference();
  if (!place?.width) return null;
  const { left, bottom, width } = place;
  const target =
    appearance === 'border'
      ? { x: left, y: bottom + TABS_INDICATOR_GAP, width }
      : { x: left, width };
  return (
    <motion.div
      aria-hidden
      initial={false}
      animate={target}
      transition={reducesMotion ? { duration: 0 } : SPRINGS[appearance]}
      className={joinClassNames('pointer-events-none absolute left-0 z-10', LINES[appearance])}
    />
  );
}

/** The active tab's position in the frame, which is its offset parent. */
function useActiveTabPlace(frame: RefObject<HTMLElement | null>, appearance: IndicatorAppearance) {
  const [place, setPlace] = useState<{ left: number; bottom: number; width: number }>();
  useEffect(() => {
    const { current: element } = frame;
    if (!element) return;
    let next = 0;
    function measure() {
      cancelAnimationFrame(next);
      next = requestAnimationFrame(() => {
        const tab = element?.querySelector<HTMLElement>(
          `[role=tab][data-state=active][data-tabs-appearance=${appearance}]`,
        );
        setPlace(
          tab
            ? {
                left: tab.offsetLeft,
                bottom: tab.offsetTop + tab.offsetHeight,
                width: tab.offsetWidth,
              }
            : undefined,
        );
      });
    }
    // A change of language or font moves the tabs, just as a resized window does.
    const sizes = new ResizeObserver(measure);
    for (const tab of element.querySelectorAll('[role=tab]')) sizes.observe(tab);
    sizes.observe(element);
    const states = new MutationObserver(measure);
    states.observe(element, { subtree: true, childList: true, attributeFilter: ['data-state'] });
    return () => {
      cancelAnimationFrame(next);
      sizes.disconnect();
      states.disconnect();
    };
  }, [frame, appearance]);
  return place;
}
