import { Puzzle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';

export default function BrowserPluginsSettingsPage() {
  const { t } = useTranslation();
  return (
    <SettingsSectionPage>
      <SettingsSection>
        <EmptyState
          icon={Puzzle}
          title={t('layout.coming-soon')}
          hint={t('layout.browser-plugins-description')}
        />
      </SettingsSection>
    </SettingsSectionPage>
  );
}
