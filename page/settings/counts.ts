import { useEffect } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import type { DesktopApi } from '#bridge/contract.ts';
import { useHost } from '#page/foundation/host.tsx';
import { localGet } from '#page/foundation/requests/local-backend.ts';

type CountedSection = 'browser-connections' | 'cookies';

interface SettingsCounts {
  /** Null until the entries of the section have been counted. */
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

/** Counts the entries unless the section has already done so. Null until they are counted. */
export function useSettingsCount(section: CountedSection): number | null {
  const count = useStore(settingsCountsStore, ({ counts }) => counts[section]);
  const isUnknown = count === null;
  const { desktopApi } = useHost();
  useEffect(() => {
    if (!isUnknown) return;
    let isGone = false;
    countEntries[section](desktopApi).then(
      (found) => !isGone && settingsCountsStore.getState().setCount(section, found),
      // The sidebar just shows no number.
      () => {},
    );
    return () => {
      isGone = true;
    };
  }, [section, isUnknown, desktopApi]);
  return count;
}

const countEntries: Record<CountedSection, (host?: DesktopApi) => Promise<number>> = {
  async 'browser-connections'(host) {
    const browsers = await (host?.getCdpBrowsers() ?? localGet('/browser/cdp/list'));
    return Array.isArray(browsers) ? browsers.length : 0;
  },
  async cookies() {
    const { domains } = await localGet('/browser/cookies');
    return domains?.length ?? 0;
  },
};
