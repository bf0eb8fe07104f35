import { useLayoutEffect } from 'react';
import { changeDraft, onDraftsChange, unsentDrafts } from './session-drafts.ts';
import { allStartDrafts, onStartDraftsChange, restoreStartDrafts } from './start-draft.ts';

const KEY = 'quelix:unsent-drafts';
/** Saves a pause in typing, not every letter. */
const KEEP_DELAY_MS = 300;

let areKept = false;

/** Restores unsent text after a reload or a crash, including messages that were on their way. */
export function useDraftsAfterReload(): void {
  useLayoutEffect(() => {
    if (areKept) return;
    areKept = true;
    // Never removed, because the user may be on another screen when the page closes.
    window.addEventListener('pagehide', keep);
    // A page that crashes gets no such event.
    onDraftsChange(keepSoon);
    onStartDraftsChange(keepSoon);
    restore();
  }, []);
}

let timer: ReturnType<typeof setTimeout> | undefined;

function keepSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(keep, KEEP_DELAY_MS);
}

function keep(): void {
  try {
    const kept = { start: allStartDrafts(), sessions: unsentDrafts() };
    sessionStorage.setItem(KEY, JSON.stringify(kept));
  } catch (error) {
    console.warn('What was being written could not be kept:', error);
  }
}

function restore(): void {
  try {
    const text = sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    if (!text) return;
    const { start, sessions } = JSON.parse(text);
    restoreStartDrafts(start);
    for (const [projectId, draft] of Object.entries<object>(sessions)) {
      changeDraft(projectId, draft);
    }
  } catch (error) {
    console.warn('What was being written could not be read:', error);
  }
}
