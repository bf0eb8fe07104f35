import { useEffect, useRef, useState } from 'react';
import { normalizeReviewPath, type ReviewTarget } from '#page/foundation/tabs/preview-tabs.ts';
import type { ReviewFile } from './review-file.ts';

/** Which file is shown, and which ones the user is done with. */
export function useSelectedFile(files: ReviewFile[], { focusPath, focusRequestId }: ReviewTarget) {
  const [last, setLast] = useState<ReviewFile>();
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set());
  /** The user may have gone on to another file when the files are listed again. */
  const followed = useRef<string>(undefined);
  useEffect(() => {
    const request = `${focusRequestId}:${focusPath}`;
    const wanted = focusPath && files.find(({ path }) => normalizeReviewPath(path) === focusPath);
    if (!wanted || followed.current === request) return;
    followed.current = request;
    setLast(wanted);
  }, [files, focusPath, focusRequestId]);

  // A file is listed under another id once there are versions of it.
  const indexBy = (key: 'id' | 'path') => files.findIndex((file) => file[key] === last?.[key]);
  const index = Math.max(0, indexBy('id') >= 0 ? indexBy('id') : indexBy('path'));
  const selected = files[index];
  // The first one counts as selected once it is shown: others may come before it.
  if (selected && selected.id !== last?.id) setLast(selected);
  const reviewedIds = new Set(files.flatMap(({ id }) => (marked.has(id) ? id : [])));

  return {
    selected,
    /** From 1. */
    position: index + 1,
    reviewedIds,
    select: (fileId: string) => setLast(files.find(({ id }) => id === fileId)),
    /** Goes around at both ends. */
    go(steps: 1 | -1): void {
      setLast(files.at((index + steps) % files.length));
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
      if (next) setLast(next);
    },
  };
}
