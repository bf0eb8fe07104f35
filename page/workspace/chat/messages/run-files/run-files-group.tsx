/*
 * Shows the files of a run and requests their added and removed line counts once the card nears
 * the viewport. The journal's artifact nodes become the file list at once; a visibility flag then
 * enables the line-change query, whose result fills in per-file counts, totals and the truncation
 * mark. Paths are normalized both here and in the query's map, so the two sides must keep using
 * the same function for lookups to match.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import type { ArtifactNode } from '#page/run-engine/events/index.ts';
import { normalizeRelativePath, runArtifactFiles } from '../../../run-reader/index.ts';
import { useFileOpening } from './open-file.ts';
import { RunFilesCard } from './run-files-card.tsx';
import { useRunLineChanges } from './run-line-changes.ts';

/**
 * Extends the observed area by 240 pixels above and below, so the request can start before the
 * card scrolls into view.
 */
const FILE_STATS_ROOT_MARGIN = '240px 0px';

interface Props {
  runId: string;
  projectId: string;
  artifactNodes: readonly ArtifactNode[];
  projectedArtifacts?: readonly TaskFileEntry[];
  deletedCount?: number;
}

/** The files in a run's journal, with the number of lines changed in each. */
export function RunFilesGroup(props: Props) {
  const { runId, projectId, artifactNodes, projectedArtifacts, deletedCount } = props;
  const rootFolder = useSpaceStore(({ spaces, getProjectMeta }) => {
    const spaceId = getProjectMeta(projectId)?.spaceId;
    return spaceId ? spaces[spaceId]?.rootPath : undefined;
  });
  const { canOpenFile, openFile } = useFileOpening(rootFolder);
  const files = useMemo(
    () => runArtifactFiles(artifactNodes, projectedArtifacts),
    [artifactNodes, projectedArtifacts],
  );
  const { isNear, root } = useNearViewport(files.length > 0);
  const changes = useRunLineChanges(runId, projectId, isNear);
  const countsOf = ({ relativePath }: TaskFileEntry) =>
    changes?.counts.get(normalizeRelativePath(relativePath) ?? '');
  // Files without known counts drop out here, as they all do while `changes` is null. With +3 −1
  // and +10 −0 left, the totals are 13 and 1; with none left, no totals are passed.
  const counts = files.map(countsOf).filter((one) => one !== undefined);
  const totals = counts.length > 0 && {
    added: counts.reduce((sum, { added }) => sum + added, 0),
    removed: counts.reduce((sum, { removed }) => sum + removed, 0),
  };

  return (
    <div ref={root} className="contents" data-run-files={runId}>
      <RunFilesCard
        files={files}
        deletedCount={deletedCount}
        totals={totals || undefined}
        // The journal has room for a few hundred.
        truncated={changes !== null && changes.remaining > files.length}
        lineChangesForFile={countsOf}
        canOpenFile={canOpenFile}
        onOpen={openFile}
        onViewChanges={() => getPageTabStore().openReviewPreview({ runId })}
      />
    </div>
  );
}

/** Becomes true once the card is close to the visible area. */
function useNearViewport(isEnabled: boolean) {
  const root = useRef<HTMLDivElement>(null);
  // Without IntersectionObserver the flag starts true, so the counts are still requested. Nothing
  // sets it back to false.
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === 'undefined');
  useEffect(() => {
    // The wrapper has no box of its own.
    const card = root.current?.firstElementChild;
    // `isEnabled` is a dependency so that the lookup runs again once there are files and a card
    // may have appeared.
    if (!isEnabled || isNear || !card) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setIsNear(true),
      { rootMargin: FILE_STATS_ROOT_MARGIN },
    );
    observer.observe(card);
    return () => observer.disconnect();
  }, [isEnabled, isNear]);
  return { isNear, root };
}
