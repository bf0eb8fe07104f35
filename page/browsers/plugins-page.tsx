import { Puzzle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';
import { EmptyList } from './empty-list.tsx';

export default function BrowserPluginsSettingsPage() {
  const { t } = useTranslation();
  return (
    <SettingsSectionPage>
      <SettingsSection title={t('layout.coming-soon')}>
        <EmptyList
          Icon={Puzzle}
          title={t('layout.coming-soon')}
          hint={t('layout.browser-plugins-description')}
        />
      </SettingsSection>
    </SettingsSectionPage>
  );
}
