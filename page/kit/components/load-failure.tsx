/*
 * Shows an error text beside a retry button as an alert, so that screen readers announce it.
 * Nothing is loaded here: the caller tries again in onRetry and reports through isRetrying, which
 * makes the button busy.
 */
import { useTranslation } from 'react-i18next';
import { Button } from './button.tsx';

interface LoadFailureProps {
  /** Why. */
  text: string;
  isRetrying?: boolean;
  onRetry: () => void;
}

/** Says that something couldn't be loaded, and lets the user try again. */
export function LoadFailure({ text, isRetrying = false, onRetry }: LoadFailureProps) {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="flex flex-wrap items-center gap-x-ds-16 gap-y-ds-8 rounded-card bg-ds-bg-error-subtle-default px-ds-16 py-ds-8 text-ds-error-text text-ds-text-base"
    >
      <span className="wrap-anywhere min-w-0 flex-[1_1_10rem]">{text}</span>
      <Button variant="outline" size="xs" isBusy={isRetrying} onClick={onRetry}>
        {t('layout.retry')}
      </Button>
    </div>
  );
}
