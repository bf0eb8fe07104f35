/*
 * Turns the phase from useUpdate into a single control: a download button, a progress figure, an
 * install button or a retry button. It keeps no state of its own, so a click only calls the hook's
 * download or install, and the control changes when the hook reports another phase.
 */
import { LoaderCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatPercent } from '#page/foundation/texts/formats.ts';
import { useUpdate } from '#page/foundation/updates/use-update.ts';
import { Button, type ButtonProps } from '#page/kit/components/button.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';

/** Lets the user download and install a new version. Hidden while there is none. */
export function UpdateStatusControl() {
  const { t } = useTranslation();
  const { phase, percent, newVersion, errorMessage, download, install } = useUpdate();

  switch (phase) {
    case 'available':
      // Without a known version the tooltip is disabled, so no empty one opens, and the button
      // still works.
      return (
        <TooltipSimple content={newVersion} enabled={!!newVersion}>
          <UpdateButton onClick={download}>{t('update.update')}</UpdateButton>
        </TooltipSimple>
      );
    case 'downloading':
      return (
        <span
          role="progressbar"
          aria-label={t('update.downloading')}
          aria-valuenow={percent}
          aria-valuemin={0}
          aria-valuemax={100}
          className="min-w-9 text-end text-ds-ink-muted-default text-ds-text-meta tabular-nums"
        >
          {formatPercent(percent)}
        </span>
      );
    case 'downloaded':
    // Shares its branch with the phase before, so the same button stays in place and turns busy.
    case 'installing':
      return (
        <UpdateButton isBusy={phase === 'installing'} onClick={install}>
          {phase === 'installing' && (
            <LoaderCircle aria-hidden className="motion-safe:animate-spin" />
          )}
          {t('update.launch-new-version')}
        </UpdateButton>
      );
    // Retrying calls download, whichever step led to the error.
    case 'error':
      return (
        <TooltipSimple content={errorMessage} enabled={!!errorMessage}>
          <UpdateButton
            variant="outline"
            aria-label={t('update.update-failed-retry')}
            onClick={download}
          >
            {t('layout.retry')}
          </UpdateButton>
        </TooltipSimple>
      );
    default:
      return null;
  }
}

/**
 * The props are spread last, so a caller can override the size and the radius.
 */
function UpdateButton(props: ButtonProps) {
  return <Button size="sm" buttonRadius="full" {...props} />;
}
