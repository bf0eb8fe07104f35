import type { ComponentType } from 'react';
import type { SettingsSectionId } from './settings-request.ts';

/** Loads the code of a section. */
type SettingsSectionLoader = () => Promise<{ default: ComponentType }>;

export type SettingsSections = Record<SettingsSectionId, SettingsSectionLoader>;

let sections: Partial<SettingsSections> = {};

/**
 * Call once at each start. Screens may know each other's settings only by their names. The navigation
 * leaves out what isn't offered.
 */
export function offerSettingsSections(offered: Partial<SettingsSections>): void {
  sections = offered;
}

export function getSettingsSectionLoader(section: SettingsSectionId): SettingsSectionLoader | null {
  return sections[section] ?? null;
}
