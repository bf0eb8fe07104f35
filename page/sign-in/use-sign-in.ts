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
  /** Settles when the sign-in that is under way has succeeded or failed. */
  const current = useRef<Promise<unknown>>(null);
  const [isRunning, setIsRunning] = useState(false);
  const [failure, setFailure] = useState<SignInFailure | null>(null);

  const fail = useCallback((error: unknown) => {
    const isRefusal = error instanceof SignInRefused;
    setFailure({ isRefusal, reason: isRefusal ? error.reason : undefined });
  }, []);

  const run = useCallback(
    async (begin: () => Promise<SignIn>) => {
      if (current.current) return;
      setIsRunning(true);
      setFailure(null);
      try {
        current.current = answerInTime(begin()).then(completeSignIn);
        await current.current;
      } catch (error) {
        fail(error);
        throw error;
      } finally {
        current.current = null;
        setIsRunning(false);
      }
    },
    [fail],
  );

  useEffect(() => {
    async function take(session: Promise<SignIn>): Promise<void> {
      // Another sign-in may only be a stray link that is about to be refused.
      const isSignedIn = await current.current?.then(
        () => true,
        () => false,
      );
      if (!isSignedIn) await run(() => session);
    }
    // The failure is shown here; it was reported where it happened.
    return onProviderReturn(host, (session) => void take(session).catch(() => {}));
  }, [host, run]);

  return { isRunning, failure, fail, run };
}
