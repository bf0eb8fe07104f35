import { useCallback, useEffect, useRef, useState } from 'react';
import { useHost } from '../host.tsx';
import type { SignIn } from '../stores/auth-store.ts';
import { onProviderReturn } from './provider-sign-in.ts';
import { completeSignIn, SignInRefused } from './sessions.ts';

/** A cloud that says nothing for so long has gone away. */
const ANSWER_LIMIT_MS = 30_000;

export interface SignInFailure {
  isRefusal: boolean;
  /** The service's own words. */
  reason?: string;
}

/** One sign-in at a time, whichever way it was begun. */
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
        completeSignIn(await answerInTime(begin()));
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
    // What went wrong is shown, and was reported where it did.
    () => onProviderReturn(host, (session) => void run(() => session).catch(() => {})),
    [host, run],
  );

  return { isRunning, failure, fail, run };
}

function answerInTime(session: Promise<SignIn>): Promise<SignIn> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, ANSWER_LIMIT_MS, new Error('The cloud does not answer'));
    session.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
