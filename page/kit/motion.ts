import { useMediaQuery } from './media-query.ts';

/** Starts fast and settles gently, for responses to the user. The class is `ease-kit-out`. */
export const KIT_EASE_OUT = [0.23, 1, 0.32, 1] as const;

export function useReducedMotionPreference(): boolean {
  return useMediaQuery('(prefers-reduced-motion: reduce)');
}

/** Turns a distance in reading direction into one to the right, and the other way round. */
export function readingShift(distance: number): number {
  return document.documentElement.dir === 'rtl' ? -distance : distance;
}
