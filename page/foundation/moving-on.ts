import { noticeLeaving } from './account/auth-store.ts';
import { FIELDS, LEFT, OPEN_SURFACES } from './keyboard/fields-and-surfaces.ts';
import { runtimeProjects } from './spaces/runtime-projects.ts';
import { getSpaceStore } from './spaces/space-store.ts';
import { getPageTabStore } from './tabs/page-tab-store.ts';

/**
 * For whatever moves the user once an answer has come. Returns a function that tells whether they have gone
 * elsewhere since, or have opened something over the page: then they stay there.
 */
export function noticeMovingOn(): () => boolean {
  const hasLeft = noticeLeaving();
  const before = whereUserIs();
  return () => {
    const now = whereUserIs();
    // On a slow cloud, the Spaces may have been loading.
    const isInSpace = !before.spaceId || now.spaceId === before.spaceId;
    const isOverPage = now.opened !== null && now.opened !== before.opened;
    return (
      hasLeft() ||
      !isInSpace ||
      isOverPage ||
      now.tab !== before.tab ||
      now.startRequestId !== before.startRequestId ||
      now.sessionId !== before.sessionId ||
      now.address !== before.address
    );
  };
}

/**
 * Returns a function that tells whether the user has typed since. Any key counts, or with `input` only what
 * has changed a field.
 */
export function noticeTyping(sign: 'keydown' | 'input' = 'keydown'): () => boolean {
  let hasTyped = false;
  const note = () => {
    hasTyped = true;
  };
  globalThis.document?.addEventListener(sign, note, { capture: true, once: true });
  return () => hasTyped;
}

/** For whatever comes without being waited for: whether the user is writing, or has something open. */
export function isUserOccupied(): boolean {
  const focused = globalThis.document?.activeElement;
  const isInField = focused?.matches(FIELDS) && !focused.closest(LEFT);
  // The composer has the keyboard even if nobody writes.
  const isUnused = focused?.matches('[contenteditable]') && focused.textContent === '';
  return (isInField && !isUnused) || whereUserIs().opened !== null;
}

function whereUserIs() {
  const { activeWorkspaceTab: tab, startRequestId } = getPageTabStore();
  return {
    spaceId: getSpaceStore().activeSpaceId,
    tab,
    startRequestId,
    // The start page belongs to none, although the last one may still be open behind it.
    sessionId: tab === 'workforce' ? null : runtimeProjects()?.shownProjectId(),
    address: globalThis.location?.href,
    opened: globalThis.document?.querySelector(OPEN_SURFACES) ?? null,
  };
}
