import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FirstPaint } from '#bridge/first-paint.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { untilUnused } from './profile-in-use.ts';

/** Keeps Chromium from calling its maker. */
const SILENT = {
  // It would fetch them when the first word is typed. macOS has its own.
  spellcheck: { dictionary: '', dictionaries: [] },
  // After a failed connection, it would look for the sign-in page of a public network.
  alternate_error_pages: { enabled: false },
  // After each sign-in, it would ask whether the password has leaked.
  profile: { password_manager_leak_detection: false },
};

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
 * Keeps pages that may load nothing from elsewhere from telling others what they show: the names of hosts to
 * which Chromium connects in advance could contain text.
 */
const WAITING = { net: { network_prediction_options: 2 } };

/** The same for previewed reports, whose policy blocks requests, but no calls. */
const FENCED = { webrtc: { ip_handling_policy: 'disable_non_proxied_udp' } };

type Preferences = { [name: string]: Preferences | unknown };

/** How Chromium draws a window before its page does. */
const COLOUR_SCHEMES: Record<FirstPaint['mode'], number> = { system: 0, light: 1, dark: 2 };

/** For the application's window. The browser must not be running. */
export async function quietWindow(profileFolder: string, mode: FirstPaint['mode']): Promise<void> {
  const colours = {
    browser: { theme: { color_scheme: COLOUR_SCHEMES[mode], color_scheme2: COLOUR_SCHEMES[mode] } },
    extensions: { theme: { system_theme: 0 } },
  };
  await writePreferences(profileFolder, [SILENT, QUIET, WAITING, FENCED, colours]);
}

/** For the browsers that show other people's pages. They must not be running. */
export async function silenceBrowser(profileFolder: string): Promise<void> {
  await writePreferences(profileFolder, [SILENT, WAITING]);
}

/** A failure isn't worth keeping the browser from starting. */
async function writePreferences(profileFolder: string, ours: Preferences[]): Promise<void> {
  // An earlier browser would write its own over them.
  await untilUnused(profileFolder);
  const file = join(profileFolder, 'Default', 'Preferences');
  try {
    const before = await readFile(file, 'utf8').catch(() => '{}');
    const after = JSON.stringify(ours.reduce(merge, JSON.parse(before) as Preferences));
    if (after !== before) await writeWholeFile(file, after);
  } catch {
    // Chromium replaces what can't be read.
  }
}

function merge(preferences: Preferences, ours: Preferences): Preferences {
  const merged = { ...preferences };
  for (const [name, value] of Object.entries(ours)) {
    const isGroup = typeof value === 'object' && !Array.isArray(value);
    merged[name] = isGroup
      ? merge((merged[name] ?? {}) as Preferences, value as Preferences)
      : value;
  }
  return merged;
}
