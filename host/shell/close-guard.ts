import type { CloseIntent, CloseRequest, CloseResponse } from '#bridge/records.ts';

/** A page that hasn't even acknowledged by then hangs, and must not keep its window open. */
const RESPONSE_TIMEOUT_MS = 5000;

interface CloseGuardOptions {
  isPageReady(): boolean;
  ask(request: CloseRequest): void;
  /** Closes the window or quits, without asking again. */
  proceed(intent: CloseIntent): void;
}

/** Lets the page have its say before the window closes or the application quits. */
export function createCloseGuard({ isPageReady, ask, proceed }: CloseGuardOptions) {
  let pending: CloseIntent | null = null;
  let timer: NodeJS.Timeout | undefined;

  function drop(): void {
    clearTimeout(timer);
    pending = null;
  }

  function goOn(intent: CloseIntent): void {
    drop();
    proceed(intent);
  }

  return {
    requestClose(intent: CloseIntent): void {
      // Also while a request is pending: a page that stopped listening can't answer it any more.
      if (!isPageReady()) {
        goOn(intent);
        return;
      }
      const isUpgrade = pending === 'close-window' && intent === 'quit-app';
      if (pending && !isUpgrade) return;

      drop();
      pending = intent;
      timer = setTimeout(goOn, RESPONSE_TIMEOUT_MS, intent);
      ask({ intent });
    },

    respond({ intent, action }: CloseResponse): void {
      if (intent !== pending) return;
      if (action === 'acknowledge') clearTimeout(timer);
      if (action === 'confirm') goOn(intent);
      if (action === 'cancel') drop();
    },

    pageCrashed(): void {
      if (pending) goOn(pending);
    },

    pageReloaded: drop,
  };
}
