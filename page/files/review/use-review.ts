import { useEffect, useState } from 'react';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import {
  normalizeReviewTarget,
  type ReviewTab,
  type ReviewTarget,
  reviewTargetKey,
} from '#page/foundation/tabs/preview-tabs.ts';
import { isTaskBusy } from '#page/run-engine/control/index.ts';
import { usePreviewedTasks } from '../previewed-tasks.ts';
import { useReviewedTaskId } from './latest-task.ts';
import { useComposer } from './use-composer.ts';
import { useReviewChanges } from './use-review-changes.ts';
import { useReviewLayout } from './use-review-layout.ts';
import { useSelectedFile } from './use-selected-file.ts';

/** Everything that the parts of a review tab share. */
export function useReview(tab: ReviewTab) {
  const [commentedId, setCommentedId] = useState<string>();
  const reviewedTaskId = useReviewedTaskId(commentedId);
  const tabTarget = tab.reviewTarget ?? normalizeReviewTarget();
  const runId = tabTarget.scope === 'run' ? tabTarget.runId : reviewedTaskId;
  const target: ReviewTarget = { ...tabTarget, scope: 'run', runId };
  const { changes, identity } = usePinnedChanges(tab, target);
  const files = useSelectedFile(changes.files, target);
  const composer = useComposer(tab, { file: files.selected, identity });
  // The changes stay for as long as the user sees the comment that they are writing on them.
  const shownCommentedId = composer.isWriting ? runId : undefined;
  if (shownCommentedId !== commentedId) setCommentedId(shownCommentedId);
  const layout = useReviewLayout(changes.files.length);
  return { tab, changes, identity, files, composer, layout };
}

export type Review = ReturnType<typeof useReview>;

/**
 * Holds on to what was compared first after the run, so that comments can't end up with other changes. Until
 * then it is still changing.
 */
function usePinnedChanges(tab: ReviewTab, target: ReviewTarget) {
  const key = reviewTargetKey(target);
  const isTabKey = key === reviewTargetKey(tab.reviewTarget);
  const pinned = tab.reviewIdentities?.[key] ?? (isTabKey ? tab.reviewIdentity : undefined);
  const isAtWork = usePreviewedTasks((tasks) => isTaskBusy(tasks[target.runId ?? '']));
  const changes = useReviewChanges(target, pinned, isAtWork);
  const found = changes.reviewIdentityTargetKey === key ? changes.reviewIdentity : null;
  const { isFinal, stale } = changes;
  useEffect(() => {
    if (found && isFinal && !stale) getPageTabStore().setReviewIdentity(tab.id, found, key);
  }, [tab.id, found, isFinal, stale, key]);
  return { changes, identity: pinned ?? found };
}
