/*
 * Puts a confirmation before the ending and the deletion of a session. Each action has its own
 * pending id, which tells both what is asked about and whether the dialog is open: asking sets it,
 * closing clears it, and confirming runs the action with it. The caller has to render the returned
 * dialogs, or asking shows nothing.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SessionDeletion } from '#page/automations/index.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { deleteAndLeaveSession, endAndLeaveSession } from '../session/leave-session.ts';
import { menuButtonId } from './session-row-menu.tsx';

/** Asks for confirmation before a session is ended or deleted. */
export function useEndOrDeleteDialogs() {
  const { t } = useTranslation();
  const ending = useConfirmation(endAndLeaveSession);
  const deleting = useConfirmation(deleteSessionOfRow);
  const dialogs = (
    <>
      <AlertDialog
        {...ending.dialog}
        title={t('layout.achieve-project')}
        message={t('layout.ending-this-project-will-stop')}
        confirmText={t('layout.yes-end-project')}
        confirmVariant="primary"
        confirmTone="error"
      />
      <SessionDeletion
        projectId={deleting.pendingId}
        onConfirm={deleting.dialog.onConfirm}
        onClose={deleting.dialog.onClose}
      />
    </>
  );
  return { askToEnd: ending.ask, askToDelete: deleting.ask, dialogs };
}

/** Moves the focus to a neighbouring row, since the deleted one had it. */
async function deleteSessionOfRow(projectId: string): Promise<void> {
  // Looked up before the deletion, because the row can no longer be found by its button
  // afterwards.
  const row = document.getElementById(menuButtonId(projectId))?.closest('li');
  // The last row falls back to the one before it. Without any neighbour, or if the session has no
  // row, the focus isn't moved.
  const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
  await deleteAndLeaveSession(projectId);
  // The focus falls back to the body when its element is removed. If the user has moved it
  // elsewhere in the meantime, it stays there.
  if (document.activeElement === document.body) neighbour?.querySelector('button')?.focus();
}

function useConfirmation(act: (projectId: string) => Promise<void>) {
  const [pendingId, setPendingId] = useState<string | null>(null);
  return {
    ask: setPendingId,
    pendingId,
    dialog: {
      isOpen: pendingId !== null,
      // The action goes on without the dialog, and reports its own result.
      onConfirm: () => void (pendingId && act(pendingId)),
      onClose: () => setPendingId(null),
    },
  };
}
