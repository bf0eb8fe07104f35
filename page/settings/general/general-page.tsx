/*
 * Stacks the four general sections into one page. The container sets the spacing, and its class
 * removes the vertical padding of the sections so that the gaps don't add up.
 */
import { AppearanceSettingsSection } from '../appearance/appearance-section.tsx';
import { AboutSettings } from './about-section.tsx';
import { AccountSettingsSection } from './account-section.tsx';
import { PrivacySettingsSection } from './privacy-section.tsx';

export default function GeneralSettingsPage() {
  return (
    <div className="flex w-full flex-col gap-ds-16 py-ds-16 *:py-0">
      <AccountSettingsSection />
      <AppearanceSettingsSection />
      <PrivacySettingsSection />
      <AboutSettings />
    </div>
  );
}
