import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { countLineChanges, type LineCounts } from '#api/line-counts.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
import { useHost } from '#page/foundation/host.tsx';
import { holdPreviewRoot } from '#page/foundation/preview-roots.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { isLocalLegacySpaceId } from '#page/foundation/spaces/space-state.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import {
  type ReviewIdentity,
  type ReviewTarget,
  reviewTargetKey,
} from '#page/foundation/tabs/preview-tabs.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { useSessionFolder } from '../session-folder.ts';
import { useTaskFilePaths } from './latest-task.ts';
import { readLocalSides } from './read-sides.ts';
import type { ReviewFile } from './review-file.ts';
import {
  NO_CHANGES,
  type ReviewPlace,
  type ReviewScanResult,
  scanChanges,
} from './scan-changes.ts';

export interface ReviewChanges extends ReviewScanResult {
  /** There is nothing to show yet. */
  loading: boolean;
  /** Also true while the files that are shown are looked for again. */
  isScanning: boolean;
  error: string | null;
  /** The target that `reviewIdentity` belongs to; null before the first scan. */
  reviewIdentityTargetKey: string | null;
  /** The run had ended when its changes were looked for. */
  isFinal: boolean;
  refresh: () => void;
}

const UNKNOWN = {
  ...NO_CHANGES,
  isScanning: true,
  error: null as string | null,
  reviewIdentityTargetKey: null as string | null,
  isFinal: false,
};

/** Follows what a run has changed in the session whose preview is shown. */
export function useReviewChanges(
  target: ReviewTarget,
  pinned: ReviewIdentity | undefined,
  isAtWork: boolean,
): ReviewChanges {
  const host = useHost();
  const place = useReviewPlace(target.runId?.trim() ?? '');
  const [scan, setScan] = useState(UNKNOWN);
  const [rescans, setRescans] = useState(0);
  const targetKey = reviewTargetKey(target);

  const refresh = () => setRescans((count) => count + 1);
  /** The last commit that no longer matched the files. */
  const outdated = useRef<string>(undefined);
  function replaceOutdated({ targetCommit }: ReviewIdentity): boolean {
    if (outdated.current === targetCommit) return false;
    outdated.current = targetCommit;
    refresh();
    return true;
  }

  // What a first scan has found is pinned at once, which is no reason for a second one.
  const start = useEffectEvent((known: ReviewPlace) =>
    scanChanges(known, host, pinned, replaceOutdated),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request to show the target scans again, and so does the end of the run.
  useEffect(() => {
    if (!place) return;
    let isCurrent = true;
    setScan((last) => ({ ...last, isScanning: true, error: null }));
    start(place).then(
      (result) =>
        isCurrent &&
        setScan({
          ...result,
          isScanning: false,
          error: null,
          isFinal: !isAtWork,
          reviewIdentityTargetKey: targetKey,
        }),
      (error) => {
        if (!isCurrent) return;
        console.error('[ReviewTab] Failed to scan changed files:', error);
        const reason = reasonOf(error, '');
        setScan({ ...UNKNOWN, isScanning: false, error: reason });
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [place, targetKey, target.focusRequestId, rescans, isAtWork]);

  const counted = useCountedTotals(scan.files, scan.totals);
  // Agents write while the user comments on what is already there.
  const isShown = scan.reviewIdentityTargetKey === targetKey;
  return {
    ...scan,
    loading: scan.isScanning && !isShown,
    totals: counted,
    refresh,
  };
}

/** Undefined until it is known where the session works. */
function useReviewPlace(runId: string): ReviewPlace | undefined {
  const user = useCurrentUser();
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  const project = useProjectStore((state) => state.getProjectById(projectId));
  const activeSpaceId = useSpaceStore((state) => state.activeSpaceId);
  const spaceId = project?.spaceId ?? activeSpaceId;
  const space = useSpaceStore((state) => state.spaces[spaceId ?? '']);
  const taskFilePaths = useTaskFilePaths(runId);
  const editedFilePaths = useTaskFilePaths(runId, 'edited');
  const folder = useSessionFolder();
  useEffect(() => (folder ? holdPreviewRoot(folder) : undefined), [folder]);

  const isWrittenDirectly = project?.workdirMode
    ? project.workdirMode === 'direct-write'
    : isLocalFolderSpace(space);
  const isInCloud = !!project?.metadata.serverSynced || !!project?.metadata.historyId;
  const hasOverlays =
    !!spaceId && !isLocalLegacySpaceId(spaceId) && isInCloud && !isWrittenDirectly;
  const spaceRoot = space?.rootPath ?? null;
  const isFolderKnown = folder !== undefined;
  return useMemo(() => {
    if (!isFolderKnown) return undefined;
    return {
      runId,
      projectId,
      spaceId,
      spaceRoot,
      user,
      hasOverlays,
      taskFilePaths,
      editedFilePaths,
    };
  }, [
    isFolderKnown,
    runId,
    projectId,
    spaceId,
    spaceRoot,
    user,
    hasOverlays,
    taskFilePaths,
    editedFilePaths,
  ]);
}

/** Counts the changed lines of local files. For others the backend has done so. */
function useCountedTotals(files: ReviewFile[], known: LineCounts | null): LineCounts | null {
  const { desktopApi } = useHost();
  const [counted, setCounted] = useState<{ files: ReviewFile[]; totals: LineCounts }>();
  useEffect(() => {
    if (known || !desktopApi) return;
    const stop = new AbortController();
    void countLines(desktopApi, files, stop.signal).then(
      (totals) => !stop.signal.aborted && setCounted({ files, totals }),
    );
    return () => stop.abort();
  }, [files, known, desktopApi]);
  return known ?? (counted?.files === files ? counted.totals : null);
}

async function countLines(
  desktopApi: DesktopApi,
  files: ReviewFile[],
  signal: AbortSignal,
): Promise<LineCounts> {
  const totals = { added: 0, removed: 0 };
  for (const file of files) {
    if (signal.aborted) break;
    if (file.binary || file.tooLarge || file.beforeUnavailable) continue;
    // What can't be read has no lines to count.
    const sides = await readLocalSides(desktopApi, file).catch(() => null);
    const counts = sides && countLineChanges(sides.original, sides.modified);
    totals.added += counts?.added ?? 0;
    totals.removed += counts?.removed ?? 0;
  }
  return totals;
}
