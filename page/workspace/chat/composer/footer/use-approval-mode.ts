import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PermissionProfile } from '#api/backend.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { generateId } from '#page/foundation/ids.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { fetchPermissionProfile, updatePermissionProfile } from './permission-profile.ts';

/** The Space's approval mode, once the backend has confirmed it, and a function that changes it. */
export function useApprovalMode(spaceId: string | undefined) {
  const { t } = useTranslation();
  const [known, setKnown] = useState<{ spaceId: string; profile: PermissionProfile }>();
  // An answer may arrive when another Space is already shown, so each is kept with its own.
  const [busySpaceId, setBusySpaceId] = useState<string>();
  const profile = known?.spaceId === spaceId ? known?.profile : undefined;

  const showLoadError = useEffectEvent(() => toast.error(t('chat.approval-mode-load-failed')));
  useEffect(() => {
    if (!spaceId) return;
    let isCurrent = true;
    setBusySpaceId(spaceId);
    fetchPermissionProfile(spaceId)
      .then((profile) => isCurrent && setKnown({ spaceId, profile }))
      .catch(() => isCurrent && showLoadError())
      .finally(() => isCurrent && setBusySpaceId(undefined));
    return () => {
      isCurrent = false;
    };
  }, [spaceId]);

  async function choose(mode: PermissionProfile['profile_name']): Promise<void> {
    if (!spaceId) return;
    setBusySpaceId(spaceId);
    const show = (profile: PermissionProfile) =>
      setKnown((shown) => (shown && shown.spaceId !== spaceId ? shown : { spaceId, profile }));
    try {
      const { revision } = profile ?? (await fetchPermissionProfile(spaceId, { refresh: true }));
      const changed = await updatePermissionProfile(spaceId, {
        profile_name: mode,
        request_id: generateId(),
        updated_by: String(getAuthStore().user_id ?? 'local-user'),
        expected_revision: revision,
      });
      show(changed);
      toast.success(t('chat.approval-mode-updated'));
    } catch {
      toast.error(t('chat.approval-mode-update-failed'));
      await fetchPermissionProfile(spaceId, { refresh: true }).then(show, () => {});
    }
    setBusySpaceId((busy) => (busy === spaceId ? undefined : busy));
  }

  return {
    mode: profile?.profile_name,
    isBusy: spaceId !== undefined && busySpaceId === spaceId,
    choose,
  };
}
