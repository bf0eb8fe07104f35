import { animate } from 'motion';
import { useEffect, useRef, useState } from 'react';
import { formatCompactNumber } from '#page/foundation/texts/formats.ts';
import { useReducedMotionPreference } from '#page/kit/motion.ts';

/** Counts up to each new value. */
export function AnimatedTokenCount({ value }: { value: number }) {
  const isMotionReduced = useReducedMotionPreference();
  const [shown, setShown] = useState(value);
  const latest = useRef(value);
  useEffect(() => {
    const counting = animate(latest.current, value, {
      duration: isMotionReduced ? 0 : 0.5,
      ease: [0.16, 1, 0.3, 1],
      onUpdate(count) {
        latest.current = Math.round(count);
        setShown(latest.current);
      },
    });
    return () => counting.stop();
  }, [value, isMotionReduced]);
  return <span className="tabular-nums">{formatCompactNumber(shown)}</span>;
}
