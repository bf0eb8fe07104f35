import { lazy, type ReactNode, Suspense, useState } from 'react';
import { areAgentsAtWork, logOut } from './log-out.ts';

const LogOutQuestion = lazy(() => import('./log-out-question.tsx'));

/** Asks before the log-out interrupts agents. Render `question` where it should appear. */
export function useLogOut(): { leave: () => Promise<void>; question: ReactNode } {
  /** Null until there was a reason to ask. */
  const [isAsking, setIsAsking] = useState<boolean | null>(null);

  async function leave(): Promise<void> {
    if (await areAgentsAtWork()) setIsAsking(true);
    else await logOut();
  }

  const question = isAsking !== null && (
    <Suspense>
      <LogOutQuestion
        isOpen={isAsking}
        onConfirm={() => void logOut()}
        onClose={() => setIsAsking(false)}
      />
    </Suspense>
  );
  return { leave, question };
}
