import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

const SETTINGS_SECTION_IDS = [
  'models',
  'sub-agents',
  'skills',
  'connectors',
  'channels',
  'memory',
  'browser-connections',
  'browser-plugins',
  'cookies',
  'settings',
] as const;
export type SettingsSectionId = (typeof SETTINGS_SECTION_IDS)[number];

export function isSettingsSectionId(value: unknown): value is SettingsSectionId {
  return SETTINGS_SECTION_IDS.some((id) => id === value);
}

/** The home page with a section of the settings. */
export function settingsPath(section: SettingsSectionId): string {
  return `/home?section=settings&tab=${section}`;
}

interface SettingsRequest {
  /** Whether a screen has asked for the settings, to which the shell then takes the user. */
  isOpen: boolean;
  /** Remembered for the next visit too. */
  activeSection: SettingsSectionId;
  setActiveSection(section: SettingsSectionId): void;
  closeSettings(): void;
}

export const settingsRequestStore = createStore<SettingsRequest>()((set) => ({
  isOpen: false,
  activeSection: 'models',
  setActiveSection: (activeSection) => set({ activeSection }),
  closeSettings: () => set({ isOpen: false }),
}));

export function useSettingsRequest<Selected>(
  select: (request: SettingsRequest) => Selected,
): Selected {
  return useStore(settingsRequestStore, select);
}

/** Works from any screen, and outside components. */
export function openSettingsSection(activeSection: SettingsSectionId): void {
  settingsRequestStore.setState({ activeSection, isOpen: true });
}
