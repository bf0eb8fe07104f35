/*
 * Shows the rows about the application itself: a link to its website and the version with its
 * update control. Each row has its own condition, so a build without a website page or a place to
 * show the version from simply lacks that row. What the version row offers is decided in
 * UpdateControl.
 */
import { ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { buildSettings, websitePage } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';
import { ApplicationMark } from '#page/kit/components/application-mark.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { UpdateControl } from './update-control.tsx';

export function AboutSettings() {
  const { t } = useTranslation();
  // Set in the desktop application. There the version row appears even if the build names no
  // source repository.
  const { desktopIpc } = useHost();
  // The row below is left out when this yields nothing, so the link never gets an empty address.
  const website = websitePage('/');
  return (
    <SettingsSectionPage>
      <SettingsRowGroup>
        {website && (
          <SettingsRow
            title="Quelix"
            description={t('setting.official-website')}
            action={
              <a
                href={website}
                target="_blank"
                rel="noopener noreferrer"
                className="flex items-center gap-ds-8 transition-opacity hover:opacity-60"
              >
                <ApplicationMark className="size-7" />
                <ExternalLink aria-hidden className="size-icon-md text-ds-ink-muted-default" />
              </a>
            }
          />
        )}
        {/* Elsewhere the version is that of the server, which the page doesn't know. */}
        {(desktopIpc || buildSettings.sourceRepositoryPage) && (
          <SettingsRow
            title={t('setting.version')}
            description={t('setting.version-description')}
            action={<UpdateControl />}
          />
        )}
      </SettingsRowGroup>
    </SettingsSectionPage>
  );
}
