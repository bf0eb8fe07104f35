/*
 * Gives the active Space a save point store and lets Ctrl+S or Cmd+S save through it while the
 * component is mounted.
 */
import { useEffect, useMemo } from 'react';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
import { FIELDS } from '#page/foundation/keyboard/fields-and-surfaces.ts';
import { isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { createWorkspaceSavePoint, type WorkspaceSavePoint } from './space-save-point.ts';

/** Null for a Space without a folder of its own, where there is nothing to keep versions of. */
export function useWorkspaceSavePoint(): WorkspaceSavePoint | null {
  const space = useSpaceStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']);
  const user = useCurrentUser();
  const id = space && !space.id.startsWith('legacy_') && isLocalFolderSpace(space) && space.id;
  const isFolderOurs = space?.sourceType === 'blank';
  // A new store would start without a status, so it is kept until the Space's id, its kind of
  // folder or the user changes.
  const savePoint = useMemo(
    () => (id && user ? createWorkspaceSavePoint({ id, isFolderOurs }, user) : null),
    [id, isFolderOurs, user],
  );
  useEffect(() => (savePoint ? saveByKey(savePoint) : undefined), [savePoint]);
  return savePoint;
}

function saveByKey(savePoint: WorkspaceSavePoint): () => void {
  function handleKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, repeat, target } = event;
    // With Shift or Caps Lock the key is `S`, hence the lower case.
    if ((!ctrlKey && !metaKey) || key.toLowerCase() !== 's') return;
    if (target instanceof Element && target.closest(FIELDS)) return;
    event.preventDefault();
    // Holding the keys down saves once, but the browser's own save dialog is kept away on repeats
    // too.
    if (!repeat) void savePoint.getState().save();
  }
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}
