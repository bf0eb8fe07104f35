import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { shareTriggers } from '../trigger-queries.ts';
import { deleteTrigger } from '../triggers-api.ts';

interface DeleteTriggerDialogProps {
  /** Null: closed. */
  trigger: CloudTrigger | null;
  onClose: () => void;
  onDeleted: (triggerId: number) => void;
}

export function DeleteTriggerDialog({ trigger, onClose, onDeleted }: DeleteTriggerDialogProps) {
  const { t } = useTranslation();
  const [isDeleting, setIsDeleting] = useState(false);
  // The question closes itself right after the answer, when no new state has been rendered yet.
  const isBusy = useRef(false);

  async function confirm(): Promise<void> {
    if (!trigger || isBusy.current) return;
    const { id } = trigger;
    isBusy.current = true;
    setIsDeleting(true);
    try {
      await deleteTrigger(id);
      await shareTriggers();
      toast.success(t('triggers.deleted'));
      onDeleted(id);
      onClose();
    } catch {
      toast.error(t('triggers.failed-to-delete'));
    } finally {
      isBusy.current = false;
      setIsDeleting(false);
    }
  }

  return (
    <AlertDialog
      isOpen={trigger !== null}
      onClose={() => isBusy.current || onClose()}
      onConfirm={() => void confirm()}
      title={t('triggers.delete-trigger')}
      message={t('triggers.confirm-delete-message', { name: trigger?.name ?? '' })}
      confirmText={t(isDeleting ? 'triggers.deleting' : 'triggers.delete-trigger')}
      cancelText={t('triggers.cancel')}
      confirmDisabled={isDeleting}
    />
  );
}
