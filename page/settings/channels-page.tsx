/*
 * A placeholder page for the channels section: it shows a title and a hint that the section is
 * still to come, and has no state or requests of its own.
 */
import { MessagesSquare } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';

export default function ChannelsSettingsPage() {
  const { t } = useTranslation();
  return (
    <SettingsSectionPage>
      <SettingsSection>
        <EmptyState
          icon={MessagesSquare}
          title={t('layout.coming-soon')}
          hint={t('layout.channels-overview-coming-soon-description')}
        />
      </SettingsSection>
    </SettingsSectionPage>
  );
}
