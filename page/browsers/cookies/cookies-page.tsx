import { Cookie, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { websitePage } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionLoading,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { EntryList } from '../entry-list.tsx';
import { type CookieGroup, groupCookies } from './cookie-groups.ts';
import { useSavedCookies } from './use-saved-cookies.ts';

export default function CookiesSettingsPage() {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  const [asksForRestart, setAsksForRestart] = useState(false);
  // Elsewhere there is no application to restart: browsers have the cookies from their next start on.
  const cookies = useSavedCookies(() => setAsksForRestart(desktopApi !== undefined));
  const { domains, isLoading, deleting } = cookies;
  const groups = groupCookies(domains);
  const privacyPolicy = websitePage('/privacy-policy');

  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        <SettingsRow
          title={t('layout.domains')}
          description={t('layout.browser-cookies-description')}
          action={
            <Button isBusy={cookies.isOpening} onClick={() => void cookies.openBrowser()}>
              {t(cookies.isOpening ? 'layout.opening' : 'layout.open-browser')}
            </Button>
          }
        />
        <SettingsRow
          title={
            <span className="flex items-center gap-ds-8">
              {t('layout.saved-cookies')}
              {groups.length > 0 && (
                <Badge variant="secondary" size="xs">
                  {formatNumber(groups.length)}
                </Badge>
              )}
            </span>
          }
          description={t('layout.saved-cookies-description')}
          action={
            <div className="flex items-center gap-ds-8">
              <Button
                variant="text"
                tone="error"
                size="sm"
                disabled={domains.length === 0}
                isBusy={deleting === ''}
                onClick={() => void cookies.removeAll()}
              >
                {t(deleting === '' ? 'layout.deleting' : 'layout.delete-all')}
              </Button>
              <TooltipButton
                label={t('setting.refresh')}
                isBusy={isLoading}
                onClick={cookies.reload}
              >
                <RefreshCw aria-hidden className={isLoading ? 'animate-spin' : undefined} />
              </TooltipButton>
            </div>
          }
        >
          <CookieList cookies={cookies} groups={groups} />
        </SettingsRow>
      </SettingsRowGroup>
      {privacyPolicy && (
        <p className="text-center text-ds-ink-muted-default text-ds-text-meta">
          {t('layout.for-more-info')}{' '}
          <a href={privacyPolicy} target="_blank" rel="noopener noreferrer" className="underline">
            {t('layout.privacy-policy')}
          </a>
        </p>
      )}
      <AlertDialog
        isOpen={asksForRestart}
        onClose={() => setAsksForRestart(false)}
        onConfirm={() => void desktopApi?.restartApp()}
        title={t('layout.cookies-updated')}
        message={t('layout.cookies-updated-message')}
        confirmText={t('layout.yes-restart')}
        confirmVariant="information"
        cancelText={t('layout.no-add-more')}
      />
    </SettingsSectionPage>
  );
}

interface CookieListProps {
  cookies: ReturnType<typeof useSavedCookies>;
  groups: CookieGroup[];
}

function CookieList({ cookies, groups }: CookieListProps) {
  const { t } = useTranslation();
  const { isLoading, loadError, deleting } = cookies;
  if (isLoading && groups.length === 0) {
    return <SettingsSectionLoading label={t('setting.loading-cookies')} rows={2} />;
  }
  const failure = loadError && <LoadFailure text={loadError} onRetry={cookies.reload} />;
  if (failure && groups.length === 0) return failure;
  if (groups.length === 0) {
    return (
      <EmptyState
        icon={Cookie}
        title={t('layout.no-cookies-saved-yet')}
        hint={t('layout.no-cookies-saved-yet-description')}
      />
    );
  }
  return (
    <div className="flex flex-col gap-ds-12">
      <EntryList
        entries={groups.map((group) => ({
          id: group.mainDomain,
          name: group.mainDomain,
          detail: t('layout.cookie-count', { count: group.totalCookies }),
          removeLabel: t('layout.delete-cookies-for-domain', { domain: group.mainDomain }),
          isBeingRemoved: deleting === group.mainDomain,
          onRemove: () => void cookies.removeGroup(group),
        }))}
      />
      {failure}
    </div>
  );
}
