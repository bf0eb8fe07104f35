/*
 * Lays out a settings page in a scroll area of fixed height, with a section, a group of rows and a
 * loading placeholder.
 */
import { Button } from '#page/kit/components/button.tsx';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsScrollArea,
  SettingsSection,
  SettingsSectionLoading,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';

/**
 * The literal false between the rows is what a row behind an unmet condition leaves among the
 * children. React draws nothing for it, but SettingsRowGroup still receives it and has to cope.
 */
export default function Settings() {
  return (
    <SettingsScrollArea className="h-[480px]">
      <SettingsSectionPage>
        <SettingsSection
          title="Account"
          description="Who is signed in"
          action={<Button size="sm">Log out</Button>}
        >
          ada@example.com
        </SettingsSection>
        <SettingsRowGroup>
          <SettingsRow title="Language" description="Of the whole application" />
          {false}
          <SettingsRow title="Usage data" action={<Switch aria-label="Usage data" />}>
            Sent once a day.
          </SettingsRow>
        </SettingsRowGroup>
        <SettingsSectionLoading label="Loading" rows={1} />
      </SettingsSectionPage>
    </SettingsScrollArea>
  );
}
