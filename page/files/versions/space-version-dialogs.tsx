/*
 * Renders the question asked before a repository is created, and the dialog with the Space's
 * versions. The question follows `enableConfirmOpen` in the save point store, and agreeing to it
 * calls `enable(true)`. Whether the history is open is decided by the parent and passed through.
 */
import { lazy, Suspense, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import type { WorkspaceSavePoint } from './space-save-point.ts';

/**
 * Its code is fetched when it is first rendered, so not before the history is opened.
 */
const WorkspaceVersionHistory = lazy(() => import('./workspace-version-history.tsx'));

interface Props {
  savePoint: WorkspaceSavePoint;
  isHistoryOpen: boolean;
  onHistoryOpenChange: (open: boolean) => void;
}

/** Asks before a repository is created in the Space, and shows its versions. */
export function SpaceVersionDialogs({ savePoint, isHistoryOpen, onHistoryOpenChange }: Props) {
  const { t } = useTranslation();
  const { spaceId, user, saving, enableConfirmOpen, setEnableConfirmOpen, enable } =
    useStore(savePoint);
  // Stays once it was opened: it remembers what the user was writing in it.
  const [wasOpened, setWasOpened] = useState(isHistoryOpen);
  // Setting state while rendering makes React render again at once. The condition ends that after
  // one round, and `wasOpened` is never set back, so closing only passes `open` as false.
  if (isHistoryOpen && !wasOpened) setWasOpened(true);
  return (
    <>
      <AlertDialog
        isOpen={enableConfirmOpen}
        title={t('layout.workspace-version-enable-title')}
        message={t('layout.workspace-version-enable-message')}
        confirmText={t('layout.workspace-enable-version-history')}
        confirmVariant="primary"
        cancelText={t('layout.cancel')}
        onConfirm={() => void enable(true)}
        onClose={() => setEnableConfirmOpen(false)}
      />
      {wasOpened && (
        <Suspense>
          <WorkspaceVersionHistory
            spaceId={spaceId}
            user={user}
            isSaving={saving}
            open={isHistoryOpen}
            onOpenChange={onHistoryOpenChange}
          />
        </Suspense>
      )}
    </>
  );
}
