import { MessagesSquare } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { SettingsSection, SettingsSectionPage } from '#page/kit/components/settings-layout.tsx';

export default function ChannelsSettingsPage() {
  const { t } = useTranslation();
  return (
    <SettingsSectionPage>
      <SettingsSection title={t('layout.coming-soon')} boxClassName="items-center gap-ds-8 py-12">
        <div className="flex size-16 items-center justify-center">
          <MessagesSquare aria-hidden className="size-8 text-ds-ink-muted-default" />
        </div>
        <h2 className="font-bold text-ds-ink-default-default text-ds-text-body-large">
          {t('layout.coming-soon')}
        </h2>
        <p className="text-center text-ds-ink-muted-default text-ds-text-base">
          {t('layout.channels-overview-coming-soon-description')}
        </p>
      </SettingsSection>
    </SettingsSectionPage>
  );
}
