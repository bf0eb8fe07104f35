/*
 * Handles each close request from the desktop host in turn: acknowledge it, look for running work
 * within a time limit, then either save and confirm or put a question to the user. The open
 * question and the abort controller of the newest request are shared by all steps. A newer request
 * aborts the older one, and every step that waited checks its own signal before it answers.
 */
import type { DesktopApi } from '#bridge/contract.ts';
import type { CloseRequest, CloseResponse } from '#bridge/records.ts';
import { flushPendingSave } from '#page/foundation/pending-save.ts';
import type { ExecutionClass } from '#page/run-engine/find-active-runs.ts';

/**
 * Past this limit the user is asked with class `unknown` rather than kept waiting.
 */
const CLOSE_RUN_CHECK_TIMEOUT_MS = 2500;

type CloseIntent = CloseRequest['intent'];

export interface CloseQuestion {
  intent: CloseIntent;
  /**
   * `idle` never becomes a question, as it leads straight to saving.
   */
  executionClass: Exclude<ExecutionClass, 'idle'> | 'unknown';
}

interface CloseGuardOptions {
  desktopApi: Pick<DesktopApi, 'onCloseRequest' | 'respondToCloseRequest'>;
  /** What would be interrupted. */
  findActiveRuns(signal: AbortSignal): Promise<ExecutionClass>;
  /** Null closes the question. */
  showQuestion(question: CloseQuestion | null): void;
  /** Called when edits could not be saved and the window stays open. */
  showSaveFailure(): void;
}

/** Answers the host when the user closes the window or quits. */
export function createCloseGuard(options: CloseGuardOptions) {
  const { desktopApi, findActiveRuns, showQuestion, showSaveFailure } = options;
  // Null when no answer is awaited, which makes `confirm` and `cancel` do nothing.
  let question: CloseQuestion | null = null;
  /** The newest request; older ones are obsolete. */
  let current = new AbortController();

  function ask(next: CloseQuestion | null): void {
    question = next;
    showQuestion(next);
  }

  function answer(intent: CloseIntent, action: CloseResponse['action']): void {
    desktopApi.respondToCloseRequest({ intent, action });
  }

  async function saveAndClose(intent: CloseIntent): Promise<void> {
    // Taken before the wait, because `current` may belong to a newer request afterwards.
    const { signal } = current;
    const isSaved = await flushPendingSave().catch((error) => {
      console.error('[WINDOW CLOSE] Could not save pending changes:', error);
      return false;
    });
    // The edits may be saved by now, but the answer is left to the request that took over.
    if (signal.aborted) return;
    answer(intent, isSaved ? 'confirm' : 'cancel');
    if (!isSaved) showSaveFailure();
  }

  async function handleCloseRequest({ intent }: CloseRequest): Promise<void> {
    current.abort();
    current = new AbortController();
    const { signal } = current;
    ask(null);
    // The host expects this within five seconds, or it takes the page for dead.
    answer(intent, 'acknowledge');
    const executionClass = await findInTime(signal).catch((error) => {
      // A superseded lookup ends in an error too, which is no news about the backend.
      if (!signal.aborted) {
        console.warn('[WINDOW CLOSE] Could not verify durable Run state', error);
      }
      return 'unknown' as const;
    });
    if (signal.aborted) return;
    if (executionClass === 'idle') await saveAndClose(intent);
    else ask({ intent, executionClass });
  }

  // Rejects when the time is up or a newer request comes, even if the lookup ignores its signal:
  // the race ends with whichever settles first.
  async function findInTime(superseded: AbortSignal): Promise<ExecutionClass> {
    const late = new AbortController();
    const timer = setTimeout(
      () => late.abort(new Error('Canonical Run lookup timed out')),
      CLOSE_RUN_CHECK_TIMEOUT_MS,
    );
    const signal = AbortSignal.any([superseded, late.signal]);
    const ended = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
    });
    try {
      return await Promise.race([findActiveRuns(signal), ended]);
    } finally {
      // Otherwise the timer would abort the signal after the lookup had already ended.
      clearTimeout(timer);
    }
  }

  const unsubscribe = desktopApi.onCloseRequest((request) => void handleCloseRequest(request));

  return {
    confirm(): void {
      if (!question) return;
      const { intent } = question;
      // Cleared before saving, so that the dialog's closing `cancel` or a second `confirm` has no
      // effect.
      ask(null);
      void saveAndClose(intent);
    },
    /** Also called after `confirm`, when there is nothing left to cancel. */
    cancel(): void {
      if (!question) return;
      const { intent } = question;
      ask(null);
      answer(intent, 'cancel');
    },
    stop(): void {
      current.abort();
      unsubscribe();
    },
  };
}
