/*
 * Connects the close guard to React: the guard's question becomes state, and the dialog's answers
 * return to the guard through a ref. The guard lives as long as the host's `desktopApi`, and
 * without one nothing is set up and only the children appear.
 */
import { lazy, type ReactNode, Suspense, useEffect, useRef, useState } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { type CloseQuestion, createCloseGuard } from './close-guard.ts';

const CloseConfirmDialog = lazy(() => import('./close-confirm-dialog.tsx'));

/** Asks the user before the window closes while work is still running. */
export function CloseRequestHandler({ children }: { children: ReactNode }) {
  const { desktopApi } = useHost();
  const [question, setQuestion] = useState<CloseQuestion | null>(null);
  // Stays true after the first question, so the dialog's code is loaded only when needed and the
  // dialog remains mounted to close.
  const [wasAsked, setWasAsked] = useState(false);
  const guard = useRef<ReturnType<typeof createCloseGuard>>(null);

  useEffect(() => {
    if (!desktopApi) return;
    const created = createCloseGuard({
      desktopApi,
      // Loading this module counts towards the guard's time limit for the lookup.
      findActiveRuns: async (signal) =>
        (await import('#page/run-engine/find-active-runs.ts')).findActiveRuns(signal),
      showQuestion(next) {
        setQuestion(next);
        if (next) setWasAsked(true);
      },
      showSaveFailure: () => toast.error(translate('setting.failed-to-save-configuration')),
    });
    guard.current = created;
    // Can be passed on its own, since `stop` uses no `this`.
    return created.stop;
  }, [desktopApi]);

  return (
    <>
      {children}
      {wasAsked && (
        <Suspense>
          <CloseConfirmDialog
            question={question}
            onConfirm={() => guard.current?.confirm()}
            onCancel={() => guard.current?.cancel()}
          />
        </Suspense>
      )}
    </>
  );
}
