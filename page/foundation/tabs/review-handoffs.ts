/*
 * Carries review comments into the chat's composer and keeps track of them until they are sent or
 * dropped. A request stores one draft and, if it names a review tab and comments, a handoff with
 * the same request number. Consuming the draft leaves the handoff in place. Acknowledging the
 * handoff later marks its comments as sent in the project's review tab, while discarding it
 * removes only the handoff.
 */
import type { StateCreator } from 'zustand/vanilla';
import { uniqueId } from '../ids.ts';
import type { PageTabRecord, ReviewHandoff } from './page-tab-record.ts';
import type { PreviewTab } from './preview-tabs.ts';

/** A text for the chat's composer. */
export interface WorkspaceChatDraftRequest {
  requestId: number;
  projectId: string;
  content: string;
  /**
   * Empty when the text doesn't come with review comments.
   */
  reviewHandoffIds: string[];
}

/** How the comments of a review get into the chat. */
export interface ReviewHandoffs {
  workspaceChatDraftRequest: WorkspaceChatDraftRequest | null;
  workspaceChatDraftRequestSequence: number;

  requestWorkspaceChatDraft(
    content: string,
    review?: { reviewTabId?: string; commentIds?: string[] },
  ): void;
  consumeWorkspaceChatDraft(requestId: number): void;
  /** The comments have reached the agents. */
  acknowledgeWorkspaceReviewHandoffs(projectId: string, handoffIds: string[]): void;
  /** The comments stay unsent. */
  discardWorkspaceReviewHandoffs(projectId: string, handoffIds: string[]): void;
}

/** What it uses of the rest of the store. */
interface Rest extends PageTabRecord {
  sessionPreviewProjectId: string | null;
  requestWorkspaceChatFocus(): void;
}

/** Makes this part of the page's tab store. */
export const createReviewHandoffs: StateCreator<ReviewHandoffs & Rest, [], [], ReviewHandoffs> = (
  set,
  get,
) => ({
  workspaceChatDraftRequest: null,
  workspaceChatDraftRequestSequence: 0,

  requestWorkspaceChatDraft(text, { reviewTabId, commentIds = [] } = {}) {
    const content = text.trim();
    const { sessionPreviewProjectId: projectId, ...state } = get();
    // With blank text or no project nothing changes, and a draft that still waits stays.
    if (!content || !projectId) return;
    // Handoffs from earlier page loads keep their numbers, while the sequence restarts.
    const requestId =
      1 +
      Math.max(
        state.workspaceChatDraftRequestSequence,
        ...state.workspaceReviewHandoffs.map((handoff) => handoff.requestId),
      );
    // With the sequence at 0 and handoffs numbered 4 and 7, the new number is 8. A repeated number
    // would let one acknowledgement clear the handoffs of another message.
    const draft = { requestId, projectId, content };
    const comments = distinctIds(commentIds);
    const handoffs =
      reviewTabId && comments.length
        ? [{ ...draft, handoffId: uniqueId(), reviewTabId, commentIds: comments }]
        : [];
    // An unconsumed draft is overwritten here, but its handoffs stay in the list.
    set({
      workspaceChatDraftRequestSequence: requestId,
      workspaceChatDraftRequest: {
        ...draft,
        reviewHandoffIds: handoffs.map(({ handoffId }) => handoffId),
      },
      workspaceReviewHandoffs: [...state.workspaceReviewHandoffs, ...handoffs],
    });
    state.requestWorkspaceChatFocus();
  },
  consumeWorkspaceChatDraft(requestId) {
    // A consumer that comes late with an old number must not clear a newer draft.
    if (get().workspaceChatDraftRequest?.requestId !== requestId) return;
    set({ workspaceChatDraftRequest: null });
  },
  acknowledgeWorkspaceReviewHandoffs(projectId, handoffIds) {
    const { workspaceReviewHandoffs: handoffs, sessionPreviewByProject: previews } = get();
    const sent = findHandoffs(handoffs, projectId, handoffIds);
    if (!sent.length) return;
    // Everything else sent with the same message is done too.
    const requestIds = sent.map(({ requestId }) => requestId);
    // A project may have no panel; its handoffs are removed all the same.
    const preview = previews[projectId];
    set({
      workspaceReviewHandoffs: handoffs.filter(({ requestId }) => !requestIds.includes(requestId)),
      ...(preview && {
        sessionPreviewByProject: {
          ...previews,
          [projectId]: { ...preview, tabs: preview.tabs.map((tab) => withSentComments(tab, sent)) },
        },
      }),
    });
  },
  discardWorkspaceReviewHandoffs(projectId, handoffIds) {
    const { workspaceReviewHandoffs: handoffs } = get();
    const dropped = findHandoffs(handoffs, projectId, handoffIds);
    if (!dropped.length) return;
    // Goes by the handoff itself, not by its request number as acknowledging does.
    set({ workspaceReviewHandoffs: handoffs.filter((handoff) => !dropped.includes(handoff)) });
  },
});

/**
 * Trims before it removes duplicates: [' a', 'a', ''] becomes ['a'].
 */
export function distinctIds(ids: string[]): string[] {
  return [...new Set(ids.map((id) => id.trim()).filter(Boolean))];
}

function findHandoffs(handoffs: ReviewHandoff[], projectId: string, ids: string[]) {
  const wanted = distinctIds(ids);
  return handoffs.filter(
    (handoff) => handoff.projectId === projectId && wanted.includes(handoff.handoffId),
  );
}

function withSentComments(tab: PreviewTab, handoffs: ReviewHandoff[]): PreviewTab {
  const ids = handoffs.flatMap((handoff) =>
    handoff.reviewTabId === tab.id ? handoff.commentIds : [],
  );
  // Tabs without sent comments keep their identity.
  if (tab.type !== 'review' || !ids.length) return tab;
  const sentAt = Date.now();
  return {
    ...tab,
    reviewComments: tab.reviewComments.map((comment) =>
      ids.includes(comment.id) ? { ...comment, status: 'sent', sentAt } : comment,
    ),
  };
}
