/*
 * Shows one control for the state of the application's update. In the desktop application the
 * phase from useUpdate selects it: an offer to download, the progress, a button that installs, or
 * a retry. In any other phase, and in an ordinary browser, it is the version, linked to the source
 * repository if the build names one. The version itself is asked from the desktop side, so it
 * arrives after the first render.
 */
import { Download, LoaderCircle, RotateCw, Tag as TagIcon } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';
import { formatPercent } from '#page/foundation/texts/formats.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { useUpdate } from '#page/foundation/updates/use-update.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Progress } from '#page/kit/components/progress.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';

/** The running version, or what the user can do about a newer one. */
export function UpdateControl() {
  const { t } = useTranslation();
  const { desktopIpc } = useHost();
  const { phase, percent, newVersion, errorMessage, download, install } = useUpdate();

  // Without the desktop side the phase is ignored, so a browser always gets the version and never
  // an offer to update.
  switch (desktopIpc ? phase : 'idle') {
    case 'downloading':
      return (
        <div className="flex w-40 items-center gap-ds-8 text-ds-ink-muted-default text-ds-text-meta tabular-nums">
          <Progress aria-label={t('update.downloading')} value={percent} />
          {formatPercent(percent)}
        </div>
      );
    // Both phases share one button, so it stays in place when the user clicks it and merely turns
    // busy.
    case 'downloaded':
    case 'installing':
      return (
        <Button isBusy={phase === 'installing'} onClick={install}>
          {phase === 'installing' && (
            <LoaderCircle aria-hidden className="motion-safe:animate-spin" />
          )}
          {t('update.launch-new-version')}
        </Button>
      );
    // Retrying starts the download again. The tooltip gives the reason if there is one, or else
    // the general text, while the accessible name is always the general one.
    case 'error':
      return (
        <TooltipSimple content={errorMessage || t('update.update-failed-retry')}>
          <Button aria-label={t('update.update-failed-retry')} onClick={download}>
            <RotateCw aria-hidden />
            {t('layout.retry')}
          </Button>
        </TooltipSimple>
      );
    case 'available':
      return (
        <Button onClick={download}>
          <Download aria-hidden />
          {t('update.update-to', { version: newVersion })}
        </Button>
      );
    default:
      return <VersionButton />;
  }
}

function VersionButton() {
  const { t } = useTranslation();
  // The hook returns an empty string until the version is known. The word for "version" then fills
  // the place, so the control isn't just an icon.
  const version = useAppVersion() || t('setting.version');
  const { sourceRepositoryPage } = buildSettings;
  const content = (
    <>
      <TagIcon aria-hidden className="text-ds-success-text!" />
      {version}
    </>
  );
  // Without a repository there is nothing to open, so the same content is plain text rather than a
  // button.
  if (!sourceRepositoryPage) {
    return (
      <span className="flex items-center gap-ds-6 text-ds-ink-default-default text-ds-text-base [&_svg]:size-icon-md">
        {content}
      </span>
    );
  }
  return (
    <Button asChild variant="outline">
      <a href={sourceRepositoryPage} target="_blank" rel="noopener noreferrer">
        {content}
      </a>
    </Button>
  );
}

/** Empty until it is known, and in an ordinary browser. */
function useAppVersion(): string {
  const { desktopIpc } = useHost();
  const [version, setVersion] = useState('');
  useEffect(() => {
    // In a browser nothing is asked and the version stays empty. If the request fails, it becomes
    // the text for "unknown". Taking that from translate rather than from t keeps the effect
    // independent of the language, so switching it doesn't ask again.
    desktopIpc
      ?.invoke('get-app-version')
      .then(setVersion, () => setVersion(translate('layout.unknown')));
  }, [desktopIpc]);
  return version;
}
