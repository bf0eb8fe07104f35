import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

type CountedSection = 'browser-connections' | 'cookies';

interface SettingsCounts {
  /** How many entries a section has; null while nobody has counted them. */
  counts: Record<CountedSection, number | null>;
  setCount(section: CountedSection, count: number): void;
}

/** The numbers beside the sections in the sidebar. */
export const settingsCountsStore = createStore<SettingsCounts>()((set, get) => ({
  counts: { 'browser-connections': null, cookies: null },
  setCount(section, count) {
    const { counts } = get();
    const next = Math.max(0, count);
    if (next !== counts[section]) set({ counts: { ...counts, [section]: next } });
  },
}));

export function useSettingsCount(section: CountedSection): number | null {
  return useStore(settingsCountsStore, ({ counts }) => counts[section]);
}
