/*
 * Shows a blocking dialog when the installation or the start of the backend has failed, and offers
 * the matching retry. It follows the installation store alone: it has no close button, and it
 * disappears once the store no longer holds an error to show.
 */
import { useTranslation } from 'react-i18next';
import { useInstallationStore } from '#page/foundation/installation/installation-store.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';

/** Nothing works without the programs and the backend, so all the user can do is retry. */
export function InstallFailureDialog() {
  const { t } = useTranslation();
  const backendError = useInstallationStore((state) => state.backendError);
  // The message counts only in the `error` state, so one left over during a new attempt doesn't
  // keep the dialog open.
  const error = useInstallationStore(({ state, error }) => (state === 'error' ? error : undefined));
  const retryBackend = useInstallationStore((state) => state.retryBackend);
  const retryInstallation = useInstallationStore((state) => state.retryInstallation);
  // A backend error takes precedence: with both present, its title, text and retry are used
  // together.
  const [title, retry] = backendError
    ? (['layout.backend-startup-failed', retryBackend] as const)
    : (['layout.installation-failed', retryInstallation] as const);

  return (
    <Dialog open={Boolean(backendError || error)}>
      <DialogContent size="sm" showCloseButton={false} overlayVariant="dimmed">
        <DialogHeader title={t(title)} />
        <DialogContentSection className="wrap-anywhere select-text text-ds-ink-muted-default">
          {backendError || error}
        </DialogContentSection>
        <DialogFooter
          showConfirmButton
          confirmButtonText={t('layout.retry')}
          onConfirm={() => void retry()}
        />
      </DialogContent>
    </Dialog>
  );
}
