import { useEffect, useRef, useState } from 'react';
import { normalizeReviewPath, type ReviewTarget } from '#page/foundation/tabs/preview-tabs.ts';
import type { ReviewFile } from './review-file.ts';

/** Which file is shown, and which ones the user is done with. */
export function useSelectedFile(files: ReviewFile[], { focusPath, focusRequestId }: ReviewTarget) {
  const [selectedId, setSelectedId] = useState<string>();
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set());
  /** The user may have gone on to another file when the files are listed again. */
  const followed = useRef<string>(undefined);
  useEffect(() => {
    const request = `${focusRequestId}:${focusPath}`;
    const wanted = focusPath && files.find(({ path }) => normalizeReviewPath(path) === focusPath);
    if (!wanted || followed.current === request) return;
    followed.current = request;
    setSelectedId(wanted.id);
  }, [files, focusPath, focusRequestId]);

  const index = Math.max(
    0,
    files.findIndex(({ id }) => id === selectedId),
  );
  const selected = files[index];
  const reviewedIds = new Set(files.flatMap(({ id }) => (marked.has(id) ? id : [])));

  return {
    selected,
    /** From 1. */
    position: index + 1,
    reviewedIds,
    select: setSelectedId,
    /** Goes around at both ends. */
    go(steps: 1 | -1): void {
      setSelectedId(files.at((index + steps) % files.length)?.id);
    },
    /** Goes on to the next file that isn't reviewed. */
    toggleReviewed(): void {
      if (!selected) return;
      if (reviewedIds.delete(selected.id)) {
        setMarked(reviewedIds);
        return;
      }
      setMarked(reviewedIds.add(selected.id));
      const following = [...files.slice(index + 1), ...files.slice(0, index)];
      const next = following.find(({ id }) => !reviewedIds.has(id));
      if (next) setSelectedId(next.id);
    },
  };
}
