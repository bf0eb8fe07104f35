/*
 * Asks for confirmation and then deletes one of the user's own MCP servers. The parent decides
 * through `target` whether the dialog is open, and the dialog only reports back through its
 * callbacks. While the deletion runs, `isDeleting` blocks every way of closing, so it has to be
 * cleared whatever the outcome.
 */
import { useState } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import type { UserConnector } from '#api/cloud.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { tellFailure, toast } from '#page/kit/components/toaster.tsx';
import { deleteCustomMcpServer } from './custom-servers.ts';

interface DeleteMcpServerDialogProps {
  /** The dialog is open while this is set. */
  target: UserConnector | null;
  onClose: () => void;
  onDeleted: () => void;
}

export function DeleteMcpServerDialog({ target, onClose, onDeleted }: DeleteMcpServerDialogProps) {
  const { t } = useTranslation();
  const [isDeleting, setIsDeleting] = useState(false);

  async function remove(): Promise<void> {
    if (!target) return;
    setIsDeleting(true);
    try {
      // The time limit matters because nothing can close the dialog while this is pending. Without
      // an answer or an error, `finally` would not be reached and the dialog would stay locked.
      await answerInTime(deleteCustomMcpServer(target));
      toast.success(t('connectors.deleted'));
      onClose();
      onDeleted();
    } catch (error) {
      // Neither callback has run if the deletion failed, so the dialog stays open for another try.
      tellFailure(error, reasonOf(error, t('connectors.delete-failed')));
    } finally {
      setIsDeleting(false);
    }
  }

  // Requests to close, such as the Escape key, arrive in `onOpenChange` and are dropped during a
  // deletion, in line with the disabled cancel button.
  return (
    <Dialog open={target !== null} onOpenChange={(open) => !open && !isDeleting && onClose()}>
      <DialogContent
        size="sm"
        overlayVariant="dimmed"
        showCloseButton={false}
        aria-describedby={undefined}
      >
        <DialogHeader title={t('setting.confirm-delete')} />
        <DialogContentSection className="text-ds-text-base wrap-anywhere">
          <Trans
            i18nKey="connectors.delete-confirmation"
            components={{ name: <bdi className="font-bold">{target?.mcp_name}</bdi> }}
          />
        </DialogContentSection>
        <DialogFooter>
          <Button variant="outline" size="sm" disabled={isDeleting} onClick={onClose}>
            {t('setting.cancel')}
          </Button>
          <Button size="sm" tone="error" isBusy={isDeleting} onClick={() => void remove()}>
            {t(isDeleting ? 'setting.deleting' : 'setting.delete')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
