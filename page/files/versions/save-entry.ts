/*
 * Turns the state of a save point store into one menu item: its text, its icon, whether it can be
 * chosen and what choosing it does. The cases are tried in order, from loading, saving and needing
 * attention to being off and ready to save, and the first match wins.
 */
import { LoaderCircle, type LucideIcon, Save, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { needsAttention, type WorkspaceSavePoint } from './space-save-point.ts';

interface SaveEntry {
  text: string;
  Icon: LucideIcon;
  isBusy?: boolean;
  isSelectable: boolean;
  /** Version history is on. */
  isEnabled: boolean;
  select(): void;
}

/** The menu item that saves the Space's changes, or first turns its version history on. */
export function useSaveEntry(savePoint: WorkspaceSavePoint): SaveEntry {
  const { t } = useTranslation();
  const { status, loading, saving, save, requestEnable } = useStore(savePoint);
  const isEnabled = status?.enabled === true;
  const busy = { Icon: LoaderCircle, isBusy: true, isSelectable: false, isEnabled, select() {} };
  if (loading || !status) return { ...busy, text: t('layout.workspace-version-loading') };
  if (saving) return { ...busy, text: t('layout.workspace-save-point-saving') };
  // May come before the case of being off, since `needsAttention` is false while versions are off.
  if (needsAttention(status)) {
    const text = t('layout.workspace-version-needs-attention');
    return { text, Icon: TriangleAlert, isSelectable: false, isEnabled, select() {} };
  }
  if (!isEnabled) {
    const text = t('layout.workspace-enable-version-history');
    const select = () => void requestEnable();
    return { text, Icon: Save, isSelectable: true, isEnabled, select };
  }
  // Two paths in a truncated list give the count 2 and the suffix `+`. With no path the item can't
  // be chosen.
  const count = status.pending_managed_paths?.length ?? 0;
  const suffix = status.pending_managed_paths_truncated ? '+' : '';
  return {
    text: t('layout.workspace-save-point', { count, suffix }),
    Icon: Save,
    isSelectable: count > 0,
    isEnabled,
    select: () => void save(),
  };
}
