import { useLayoutEffect } from 'react';
import { changeDraft, unsentDrafts } from './session-drafts.ts';
import { allStartDrafts, restoreStartDrafts } from './start-draft.ts';

const KEY = 'quelix:unsent-drafts';

let areKept = false;

/** Restores unsent text after a reload, including messages that were on their way. */
export function useDraftsAfterReload(): void {
  useLayoutEffect(() => {
    if (areKept) return;
    areKept = true;
    restore();
    // Never removed, because the user may be on another screen when the page closes.
    window.addEventListener('pagehide', keep);
  }, []);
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
