export { settingsCountsStore, useSettingsCount } from './counts.ts';
export { SettingsContentFrame } from './shell/content-frame.tsx';
export { SettingsHeaderProvider, SettingsSectionHeader } from './shell/header.tsx';
export { prefetchSettingsSection, settingsNavigation } from './shell/navigation.ts';

/**
 * The dynamic imports let a bundler split the pages off, so their code loads on the first call.
 * Importing them statically here would undo that.
 */
export const loadChannelsSettings = () => import('./channels-page.tsx');
export const loadGeneralSettings = () => import('./general/general-page.tsx');
