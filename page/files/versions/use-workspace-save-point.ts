import { useEffect, useMemo } from 'react';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { isLocalFolderSpace } from '#page/foundation/spaces/space-kinds.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { createWorkspaceSavePoint, type WorkspaceSavePoint } from './space-save-point.ts';

/** Null for a Space without a folder of its own, where there is nothing to keep versions of. */
export function useWorkspaceSavePoint(): WorkspaceSavePoint | null {
  const space = useSpaceStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']);
  const email = useAuthStore((state) => state.email);
  const userId = useAuthStore((state) => state.user_id);
  const id = space && !space.id.startsWith('legacy_') && isLocalFolderSpace(space) && space.id;
  const isFolderOurs = space?.sourceType === 'blank';
  const savePoint = useMemo(
    () => (id && email ? createWorkspaceSavePoint({ id, isFolderOurs }, { email, userId }) : null),
    [id, isFolderOurs, email, userId],
  );
  useEffect(() => (savePoint ? saveByKey(savePoint) : undefined), [savePoint]);
  return savePoint;
}

const EDITED = 'input, textarea, [contenteditable]:not([contenteditable="false"])';

function saveByKey(savePoint: WorkspaceSavePoint): () => void {
  function handleKey(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, repeat, target } = event;
    if ((!ctrlKey && !metaKey) || key.toLowerCase() !== 's') return;
    if (target instanceof Element && target.closest(EDITED)) return;
    event.preventDefault();
    if (!repeat) void savePoint.getState().save();
  }
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}
