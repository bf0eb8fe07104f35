/*
 * Shows the user's invitation code in a dialog and copies it on request. The code is fetched by
 * the dialog's content rather than by the dialog, so the request belongs to one opening. Until the
 * code arrives a spinner takes its place; if it can't be had, a toast gives the reason and the
 * dialog closes through the same onOpenChange that the parent passed in.
 */
import { Check, Copy, LoaderCircle } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cloudGet } from '#page/foundation/requests/cloud.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { copyText } from '#page/kit/copying.ts';

/**
 * The parent owns the open state; the dialog only asks for a change, also when the fetch fails.
 */
interface Props {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function InvitationDialog({ open, onOpenChange }: Props) {
  const { t } = useTranslation();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent overlayVariant="dimmed" size="sm" aria-describedby={undefined}>
        <DialogHeader title={t('layout.refer-friends')} />
        <DialogContentSection>
          <InvitationCode onFailure={() => onOpenChange(false)} />
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}

/** Fetches the code when it is first rendered. */
function InvitationCode({ onFailure }: { onFailure: () => void }) {
  const { t } = useTranslation();
  const [code, setCode] = useState<string>();
  const [isCopied, setIsCopied] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: one request for each opening.
  useEffect(() => {
    // Set by the cleanup, since the request itself isn't cancelled. Without it, a failure that
    // arrives after closing would still raise a toast and call onOpenChange(false), which could
    // shut a dialog opened again since.
    let isClosed = false;
    fetchInviteCode().then(
      (found) => !isClosed && setCode(found),
      (error: Error) => {
        if (isClosed) return;
        toast.error(reasonOf(error, t('layout.failed-to-get-invite-code')));
        onFailure();
      },
    );
    return () => {
      isClosed = true;
    };
  }, []);

  // Also holds after a failure, so the spinner stays until the parent has closed the dialog.
  if (!code) {
    return (
      <div role="status" aria-label={t('layout.loading')} className="flex h-16 items-center">
        <LoaderCircle aria-hidden className="mx-auto size-icon-md animate-spin" />
      </div>
    );
  }

  // The copied state is never set back while this is mounted, so the button keeps its check mark,
  // and stays usable for another copy. A later failure adds a toast but doesn't undo it.
  async function copy(text: string): Promise<void> {
    if (await copyText(text)) setIsCopied(true);
    else toast.error(t('setting.copy-failed'));
  }

  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-center justify-between gap-3 rounded-field bg-ds-neutral-default-default py-2 pe-2 ps-3">
        <div className="min-w-0">
          <p className="text-ds-ink-muted-default text-ds-text-meta">
            {t('layout.invitation-code-label')}
          </p>
          <p className="wrap-anywhere select-text font-medium font-mono text-ds-text-body-large">
            {code}
          </p>
        </div>
        <Button
          size="sm"
          variant={isCopied ? 'outline' : 'primary'}
          autoFocus
          onClick={() => copy(code)}
        >
          {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
          {t(isCopied ? 'layout.invitation-code-copy-success' : 'layout.copy-code')}
        </Button>
      </div>
      <p role="status" className="text-ds-ink-muted-default text-ds-text-meta">
        {isCopied && (
          <span className="font-medium text-ds-ink-default-default">
            {t('layout.invitation-code-copied-title')}{' '}
          </span>
        )}
        {t('layout.invitation-code-copied-description')}
      </p>
    </div>
  );
}

/**
 * Resolves only with a code that isn't empty. A failed request is rethrown with a translated
 * message and the first error as its cause; an answer without a code throws a message of its own.
 * Both reach the error handler of the effect above.
 */
async function fetchInviteCode(): Promise<string> {
  const answer = await cloudGet('/api/v1/user/invite-code').catch((error: Error) => {
    throw new Error(translate('layout.failed-to-get-invitation-link'), { cause: error });
  });
  // A refusal looks like an ordinary answer, but has no code.
  if (!answer?.invite_code) throw new Error(translate('layout.failed-to-get-invite-code'));
  return answer.invite_code;
}
