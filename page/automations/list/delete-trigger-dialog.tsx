/*
 * Asks whether to delete an automation, and deletes it once the user confirms. The automation
 * passed by the parent opens the dialog and is also what gets deleted, while DeletionDialog is
 * given the texts and the steps to run.
 */
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { DeletionDialog } from '#page/kit/components/deletion-dialog.tsx';
import { deleteAutomation } from '../runs/delete-automation.ts';

interface DeleteTriggerDialogProps {
  /** Null: closed. */
  trigger: CloudTrigger | null;
  onClose: () => void;
  onDeleted?: (triggerId: number) => void;
}

export function DeleteTriggerDialog({ trigger, onClose, onDeleted }: DeleteTriggerDialogProps) {
  const { t } = useTranslation();
  return (
    <DeletionDialog
      isOpen={trigger !== null}
      title={t('triggers.delete-trigger')}
      message={t('triggers.confirm-delete-message', { name: trigger?.name ?? '' })}
      confirmText={t('triggers.delete-trigger')}
      busyText={t('triggers.deleting')}
      cancelText={t('triggers.cancel')}
      remove={async () => {
        // A rejection is not caught here, so it reaches DeletionDialog, which has the text for a
        // failure.
        if (trigger) await answerInTime(deleteAutomation(trigger.id));
      }}
      successText={t('triggers.deleted')}
      failureText={t('triggers.failed-to-delete')}
      onDeleted={() => {
        // The parent learns which automation is gone before it is asked to close the dialog.
        if (trigger) onDeleted?.(trigger.id);
        onClose();
      }}
      onClose={onClose}
    />
  );
}
