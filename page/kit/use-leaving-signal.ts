import { useEffect, useRef } from 'react';

/** Returns a function that gives event handlers a signal, which is aborted when the component goes. */
export function useLeavingSignal(): () => AbortSignal {
  const leaving = useRef<AbortController>(null);
  useEffect(() => {
    const controller = new AbortController();
    leaving.current = controller;
    return () => controller.abort();
  }, []);
  return () => leaving.current?.signal ?? AbortSignal.abort();
}
