import { type RefObject, useEffect } from 'react';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { focusIfFree, MENU_CLOSED_MS } from '#page/kit/focus-at-end.ts';
import { addToDraft } from '../drafts/session-drafts.ts';

/** Module state, because the request may be what opened this chat, and it counts only once. */
let handledFocusRequestId = 0;

/** Handles requests from other screens to insert text or focus the composer. */
export function useWritingRequests(projectId: string, field: RefObject<HTMLElement | null>): void {
  const draft = usePageTabStore((state) => state.workspaceChatDraftRequest);
  useEffect(() => {
    const { workspaceChatDraftRequest: open, consumeWorkspaceChatDraft } = getPageTabStore();
    if (!draft || draft !== open || draft.projectId !== projectId) return;
    consumeWorkspaceChatDraft(draft.requestId);
    addToDraft(draft);
  }, [draft, projectId]);

  const focusRequestId = usePageTabStore((state) => state.workspaceChatFocusRequestId);
  useEffect(() => {
    if (focusRequestId === handledFocusRequestId) return;
    focusIfFree(field.current);
    const timer = setTimeout(() => {
      handledFocusRequestId = focusRequestId;
      focusIfFree(field.current);
    }, MENU_CLOSED_MS);
    return () => clearTimeout(timer);
  }, [focusRequestId, field]);
}
