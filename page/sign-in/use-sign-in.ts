import { useCallback, useEffect, useRef, useState } from 'react';
import type { SignIn } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { onProviderReturn } from './provider-sign-in.ts';
import { completeSignIn, SignInRefused } from './sign-in-requests.ts';

export interface SignInFailure {
  isRefusal: boolean;
  /** The service's own words. */
  reason?: string;
}

/** Allows one sign-in at a time, however it was started. */
export function useSignIn() {
  const host = useHost();
  const isBusy = useRef(false);
  const [isRunning, setIsRunning] = useState(false);
  const [failure, setFailure] = useState<SignInFailure | null>(null);

  const fail = useCallback((error: unknown) => {
    const isRefusal = error instanceof SignInRefused;
    setFailure({ isRefusal, reason: isRefusal ? error.reason : undefined });
  }, []);

  const run = useCallback(
    async (begin: () => Promise<SignIn>) => {
      if (isBusy.current) return;
      isBusy.current = true;
      setIsRunning(true);
      setFailure(null);
      try {
        await completeSignIn(await answerInTime(begin()));
      } catch (error) {
        fail(error);
        throw error;
      } finally {
        isBusy.current = false;
        setIsRunning(false);
      }
    },
    [fail],
  );

  useEffect(
    // The failure is shown here; it was reported where it happened.
    () => onProviderReturn(host, (session) => void run(() => session).catch(() => {})),
    [host, run],
  );

  return { isRunning, failure, fail, run };
}
