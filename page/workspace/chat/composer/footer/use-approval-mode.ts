/*
 * Connects a component to the permission profile of a Space: it reads the profile from a shared
 * store, loads it if it isn't there, and saves a new mode. Both loading and saving mark the Space
 * as busy, and clear the mark only if it is still theirs.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { PermissionProfile } from '#api/backend.ts';
import { getAuthStore, noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { generateId } from '#page/foundation/ids.ts';
import {
  fetchPermissionProfile,
  permissionProfileCache,
  updatePermissionProfile,
} from '#page/foundation/spaces/permission-profile.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/** The Space's approval mode, once the backend has confirmed it, and a function that changes it. */
export function useApprovalMode(spaceId: string | undefined) {
  const { t } = useTranslation();
  const profile = useStore(permissionProfileCache, (known) => known[spaceId ?? '']);
  // An answer may arrive when another Space is already shown.
  const [busySpaceId, setBusySpaceId] = useState<string>();

  // An effect event, so that a new `t` doesn't run the loading effect again.
  const showLoadError = useEffectEvent(() => toast.error(t('chat.approval-mode-load-failed')));
  const isKnown = profile !== undefined;
  useEffect(() => {
    if (!spaceId || isKnown) return;
    // Cleared when the Space changes or the component goes, so that a late failure shows no
    // message.
    let isCurrent = true;
    setBusySpaceId(spaceId);
    fetchPermissionProfile(spaceId)
      .catch(() => isCurrent && showLoadError())
      .finally(() => setBusySpaceId((busy) => (busy === spaceId ? undefined : busy)));
    return () => {
      isCurrent = false;
    };
  }, [spaceId, isKnown]);

  async function choose(mode: PermissionProfile['profile_name']): Promise<void> {
    if (!spaceId) return;
    // Taken before the first wait, so that the messages below can be held back if the user has
    // left by the time the answer comes.
    const hasLeft = noticeLeaving();
    setBusySpaceId(spaceId);
    try {
      // The update names the revision it is based on, so an unknown profile has to be fetched
      // first.
      const { revision } = profile ?? (await fetchPermissionProfile(spaceId, { refresh: true }));
      await updatePermissionProfile(spaceId, {
        profile_name: mode,
        request_id: generateId(),
        updated_by: String(getAuthStore().user_id ?? 'local-user'),
        expected_revision: revision,
      });
      if (!hasLeft()) toast.success(t('chat.approval-mode-updated'));
    } catch {
      if (!hasLeft()) toast.error(t('chat.approval-mode-update-failed'));
      // The revision may be outdated after a failure, so the profile is fetched afresh. A second
      // failure is swallowed, as the user has been told already.
      await fetchPermissionProfile(spaceId, { refresh: true }).catch(() => {});
    }
    // If Space b became busy while a was being saved, the mark stays with b.
    setBusySpaceId((busy) => (busy === spaceId ? undefined : busy));
  }

  return {
    mode: profile?.profile_name,
    isBusy: spaceId !== undefined && busySpaceId === spaceId,
    choose,
  };
}
