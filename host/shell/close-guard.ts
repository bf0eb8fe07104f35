import type { CloseIntent, CloseRequest, CloseResponse } from '#bridge/records.ts';

/**
 * A page that hasn't even acknowledged the request by then is hanging, and must not keep its window
 * open.
 */
const RESPONSE_TIMEOUT_MS = 5000;

interface CloseGuardOptions {
  isPageReady(): boolean;
  ask(request: CloseRequest): void;
  /** Closes the window or quits, without asking again. */
  proceed(intent: CloseIntent): void;
}

/** Asks the page before the window closes or the application quits. */
export function createCloseGuard({ isPageReady, ask, proceed }: CloseGuardOptions) {
  let pending: CloseIntent | null = null;
  let timer: NodeJS.Timeout | undefined;

  function drop(): void {
    clearTimeout(timer);
    pending = null;
  }

  function proceedWith(intent: CloseIntent): void {
    drop();
    proceed(intent);
  }

  return {
    requestClose(intent: CloseIntent): void {
      // Checked even while a request is pending: a page that stopped listening can't answer it.
      if (!isPageReady()) {
        proceedWith(intent);
        return;
      }
      const isUpgrade = pending === 'close-window' && intent !== 'close-window';
      if (pending && !isUpgrade) return;

      drop();
      pending = intent;
      timer = setTimeout(proceedWith, RESPONSE_TIMEOUT_MS, intent);
      ask({ intent });
    },

    respond({ intent, action }: CloseResponse): void {
      if (intent !== pending) return;
      if (action === 'acknowledge') clearTimeout(timer);
      if (action === 'confirm') proceedWith(intent);
      if (action === 'cancel') drop();
    },

    pageCrashed(): void {
      if (pending) proceedWith(pending);
    },

    pageReloaded: drop,
  };
}
