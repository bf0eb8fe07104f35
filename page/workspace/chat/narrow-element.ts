import { useCallback, useState } from 'react';

/**
 * Returns a ref for an element, and whether that element is narrower than the threshold in pixels.
 */
export function useIsNarrowerThan(threshold: number) {
  const [isNarrower, setIsNarrower] = useState(false);
  const measure = useCallback(
    (element: HTMLElement | null) => {
      if (!element || typeof ResizeObserver === 'undefined') return;
      const observer = new ResizeObserver(() => setIsNarrower(element.offsetWidth < threshold));
      observer.observe(element);
      return () => observer.disconnect();
    },
    [threshold],
  );
  return [measure, isNarrower] as const;
}
