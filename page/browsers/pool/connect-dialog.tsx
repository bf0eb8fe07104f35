import { Link, LoaderCircle } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PoolBrowser } from '#api/backend.ts';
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
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { NoBrowser } from './pool-access.ts';

interface ConnectDialogProps {
  open: boolean;
  onClose: () => void;
  browsers: PoolBrowser[];
  connect: (port: number) => Promise<void>;
}

/** Adds a browser that is already running with a debugging port to the pool. */
export function ConnectDialog({ open, onClose, ...form }: ConnectDialogProps) {
  const { t } = useTranslation();
  const [isChecking, setIsChecking] = useState(false);
  const close = () => !isChecking && onClose();
  return (
    <Dialog open={open} onOpenChange={close}>
      <DialogContent size="sm" showCloseButton={false} overlayVariant="dimmed">
        <DialogHeader
          title={t('layout.connect-existing-browser')}
          subtitle={t('layout.connect-existing-browser-description')}
        />
        <ConnectForm
          {...form}
          isChecking={isChecking}
          setIsChecking={setIsChecking}
          onClose={onClose}
        />
      </DialogContent>
    </Dialog>
  );
}

interface ConnectFormProps extends Omit<ConnectDialogProps, 'open'> {
  isChecking: boolean;
  setIsChecking: (isChecking: boolean) => void;
}

function ConnectForm({ browsers, connect, isChecking, setIsChecking, onClose }: ConnectFormProps) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const [error, setError] = useState('');
  const field = useRef<HTMLInputElement>(null);

  function refuse(reason: string): void {
    setError(reason);
    field.current?.focus();
  }

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    const port = Number.parseInt(text, 10);
    if (!(port >= 1 && port <= 65_535)) return refuse(t('layout.invalid-port'));
    if (browsers.some((browser) => browser.port === port)) {
      return refuse(t('layout.port-already-in-use'));
    }
    setIsChecking(true);
    setError('');
    try {
      await answerInTime(connect(port));
      toast.success(t('layout.connected-browser', { port }));
      onClose();
    } catch (failure) {
      refuse(
        failure instanceof NoBrowser
          ? t('layout.no-browser-on-port', { port, button: t('layout.open-new-browser') })
          : reasonOf(failure, t('layout.failed-to-add-browser')),
      );
    }
    setIsChecking(false);
  }

  return (
    <form onSubmit={submit}>
      <DialogContentSection>
        <Input
          ref={field}
          dir="ltr"
          inputMode="numeric"
          aria-label={t('layout.enter-port-number')}
          placeholder={t('layout.enter-port-number')}
          state={error ? 'error' : 'default'}
          note={error || undefined}
          value={text}
          readOnly={isChecking}
          onChange={(event) => {
            setText(event.target.value);
            setError('');
          }}
        />
      </DialogContentSection>
      <DialogFooter>
        <Button type="button" variant="outline" size="sm" disabled={isChecking} onClick={onClose}>
          {t('layout.cancel')}
        </Button>
        <Button size="sm" isBusy={isChecking}>
          {isChecking ? (
            <LoaderCircle aria-hidden className="animate-spin" />
          ) : (
            <Link aria-hidden />
          )}
          {t('layout.check-and-connect')}
        </Button>
      </DialogFooter>
    </form>
  );
}
