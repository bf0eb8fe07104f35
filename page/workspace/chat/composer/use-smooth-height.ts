import { useCallback } from 'react';
import { useReducedMotionPreference } from '#page/kit/motion.ts';

const TIMING = { duration: 220, easing: 'cubic-bezier(0.32, 0.72, 0, 1)' };

/**
 * Returns a ref for an element whose parent then resizes smoothly with it. The bottom of the
 * element stays visible, because that is where the user writes.
 */
export function useSmoothHeight(isEnabled: boolean) {
  const isDisabled = useReducedMotionPreference() || !isEnabled;
  return useCallback(
    (element: HTMLElement | null) => {
      if (!element || isDisabled || typeof ResizeObserver === 'undefined') return;
      let last = element.offsetHeight;
      const observer = new ResizeObserver(() => {
        const height = element.offsetHeight;
        if (height === last) return;
        const from = element.parentElement?.offsetHeight ?? last;
        last = height;
        element.parentElement?.animate(
          [{ height: `${from}px` }, { height: `${height}px` }],
          TIMING,
        );
      });
      observer.observe(element);
      return () => observer.disconnect();
    },
    [isDisabled],
  );
}
