import type { ComponentType } from 'react';
import type { SettingsSectionId } from './settings-request.ts';

/** Loads the code of a section. */
type SettingsSectionLoader = () => Promise<{ default: ComponentType }>;

/** Null for a section that hasn't been built yet. */
export type SettingsSections = Record<SettingsSectionId, SettingsSectionLoader | null>;

let sections: Partial<SettingsSections> = {};

/** Call once at each start. Screens may know each other's settings only by their names. */
export function offerSettingsSections(offered: Partial<SettingsSections>): void {
  sections = offered;
}

/** Ask before you lead the user to it. */
export function hasSettingsSection(section: SettingsSectionId): boolean {
  return Boolean(sections[section]);
}

export function getSettingsSectionLoader(section: SettingsSectionId): SettingsSectionLoader | null {
  return sections[section] ?? null;
}
