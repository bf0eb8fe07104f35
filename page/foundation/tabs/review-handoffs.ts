import type { PageTabRecord, ReviewHandoff } from './page-tab-record.ts';
import type { PreviewTab } from './preview-tabs.ts';

type Handoffs = Pick<PageTabRecord, 'workspaceReviewHandoffs'>;
type HandoffsAndPreviews = Handoffs & Pick<PageTabRecord, 'sessionPreviewByProject'>;

export function distinctIds(ids: string[]): string[] {
  return [...new Set(ids.map((id) => id.trim()).filter(Boolean))];
}

function matching({ workspaceReviewHandoffs }: Handoffs, projectId: string, ids: string[]) {
  const wanted = distinctIds(ids);
  return workspaceReviewHandoffs.filter(
    (handoff) => handoff.projectId === projectId && wanted.includes(handoff.handoffId),
  );
}

export function withoutHandoffs(
  state: Handoffs,
  projectId: string,
  ids: string[],
): Partial<Handoffs> {
  const dropped = matching(state, projectId, ids);
  if (!dropped.length) return {};
  return {
    workspaceReviewHandoffs: state.workspaceReviewHandoffs.filter(
      (handoff) => !dropped.includes(handoff),
    ),
  };
}

/** Marks the comments as sent. Everything else sent with the same message is done too. */
export function acknowledgeHandoffs(
  state: HandoffsAndPreviews,
  projectId: string,
  ids: string[],
): Partial<HandoffsAndPreviews> {
  const sent = matching(state, projectId, ids);
  if (!sent.length) return {};
  const requestIds = sent.map(({ requestId }) => requestId);
  const { [projectId]: preview, ...others } = state.sessionPreviewByProject;
  return {
    workspaceReviewHandoffs: state.workspaceReviewHandoffs.filter(
      ({ requestId }) => !requestIds.includes(requestId),
    ),
    ...(preview && {
      sessionPreviewByProject: {
        ...others,
        [projectId]: { ...preview, tabs: preview.tabs.map((tab) => withSentComments(tab, sent)) },
      },
    }),
  };
}

function withSentComments(tab: PreviewTab, handoffs: ReviewHandoff[]): PreviewTab {
  const ids = handoffs.flatMap((handoff) =>
    handoff.reviewTabId === tab.id ? handoff.commentIds : [],
  );
  if (tab.type !== 'review' || !ids.length) return tab;
  const sentAt = Date.now();
  return {
    ...tab,
    reviewComments: tab.reviewComments.map((comment) =>
      ids.includes(comment.id) ? { ...comment, status: 'sent', sentAt } : comment,
    ),
  };
}
