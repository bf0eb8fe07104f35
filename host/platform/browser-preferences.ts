import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FirstPaint } from '#bridge/first-paint.ts';
import { writeWholeFile } from '#disk/whole-file.ts';

/** What Chromium would otherwise show on top of the window. */
const QUIET = {
  // The file still has its temporary name when Chromium shows this.
  download_bubble: { partial_view_enabled: false },
  // "Save password?", and addresses and cards in the page's own fields.
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/**
 * Keeps a previewed report from revealing what it shows. Its policy blocks requests, but not the
 * connections that Chromium opens in advance, whose host names could contain text.
 */
const FENCED = {
  net: { network_prediction_options: 2 },
  webrtc: { ip_handling_policy: 'disable_non_proxied_udp' },
};

type Preferences = { [name: string]: Preferences | unknown };

/** How Chromium draws a window before its page does. */
const COLOUR_SCHEMES: Record<FirstPaint['mode'], number> = { system: 0, light: 1, dark: 2 };

/** Writes our preferences into a profile. The browser must not be running. */
export async function quietBrowser(profileFolder: string, mode: FirstPaint['mode']): Promise<void> {
  const file = join(profileFolder, 'Default', 'Preferences');
  const before = await readFile(file, 'utf8').catch(() => '{}');
  const colours = {
    browser: { theme: { color_scheme: COLOUR_SCHEMES[mode], color_scheme2: COLOUR_SCHEMES[mode] } },
    extensions: { theme: { system_theme: 0 } },
  };
  const after = JSON.stringify(
    [QUIET, FENCED, colours].reduce(merge, JSON.parse(before) as Preferences),
  );
  if (after === before) return;
  await writeWholeFile(file, after);
}

function merge(preferences: Preferences, ours: Preferences): Preferences {
  const merged = { ...preferences };
  for (const [name, value] of Object.entries(ours)) {
    const isGroup = typeof value === 'object' && value !== null;
    merged[name] = isGroup
      ? merge((merged[name] ?? {}) as Preferences, value as Preferences)
      : value;
  }
  return merged;
}
