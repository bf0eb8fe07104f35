import { useEffect, useState } from 'react';
import { inStep } from '#page/kit/in-step.ts';

/** The current time, updated every second while ticking. */
export function useNow(isTicking: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isTicking) return;
    setNow(Date.now());
    return inStep(1000, () => setNow(Date.now()));
  }, [isTicking]);
  return now;
}
