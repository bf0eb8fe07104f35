import {
  DEFAULT_THEME_ID,
  type ThemeCatalog,
  type ThemeCatalogEntry,
  type ThemeMode,
  type ThemeSeed,
} from '#page/foundation/appearance/theme-choice.ts';
import baseColors from './base.color.json';

export interface OklchDelta {
  dL?: number;
  dC?: number;
  /** Degrees. */
  dH?: number;
  /** 0 to 1; replaces the colour's own. */
  alpha?: number;
}

export interface ThemeOverrides {
  tone?: Record<string, OklchDelta>;
  emphasis?: Record<string, OklchDelta>;
  state?: Record<string, OklchDelta>;
  /** Keyed "{tone}.{emphasis}.{state}". */
  cell?: Record<string, OklchDelta>;
}

/** One request to the theme compiler. */
export interface ThemeContract {
  version: typeof THEME_CONTRACT_VERSION;
  mode: ThemeMode;
  themeId: string;
  /** 0 to 100: how far neutral surfaces, texts and borders stand apart. */
  contrast: number;
  overrides?: ThemeOverrides;
}

export interface ThemePickerOption {
  id: string;
  label: string;
  lightAccent: string;
  darkAccent: string;
}

export const THEME_CONTRACT_VERSION = 2;

type ByMode<Value> = Record<ThemeMode, Readonly<Record<string, Value>>>;

export const THEME_SEEDS: ByMode<ThemeSeed> = baseColors.themes;
export const SEMANTIC_ANCHORS: ByMode<string> = baseColors.fixedAnchors;
export const FIXED_SHADE_SCALES: Readonly<Record<string, Readonly<Record<string, string>>>> =
  baseColors.fixedShadeScales;

export const THEME_CATALOG: ThemeCatalog = {
  light: catalogEntries('light'),
  dark: catalogEntries('dark'),
};

function catalogEntries(mode: ThemeMode): Record<string, ThemeCatalogEntry> {
  return Object.fromEntries(
    Object.entries(THEME_SEEDS[mode]).map(([id, seed]) => [id, { id, mode, seed }]),
  );
}

/** Finds the theme to compile, or another one when the catalogue lacks it. */
export function resolveThemeSeed(
  mode: ThemeMode,
  themeId: string,
  catalog: Partial<ThemeCatalog> = THEME_CATALOG,
): ThemeCatalogEntry {
  const entries = catalog[mode] ?? {};
  const entry =
    own(entries, themeId) ?? own(entries, DEFAULT_THEME_ID) ?? Object.values(entries)[0];
  if (!entry) throw new Error(`No color themes configured for mode "${mode}"`);
  return entry;
}

const PICKER_LABELS = { quelix: 'Quelix', zarno: 'ZARNO', claw: 'Vavu', starfish: 'Zazadazi' };

/** The themes offered at first run. */
export function listThemePickerOptions(): ThemePickerOption[] {
  return Object.entries(PICKER_LABELS).map(([id, label]) => {
    const light = THEME_SEEDS.light[id];
    const dark = THEME_SEEDS.dark[id];
    if (!light || !dark) throw new Error(`Theme "${id}" is missing from base.color.json`);
    return { id, label, lightAccent: light.accent, darkAccent: dark.accent };
  });
}

/** A stored id may be any text, even the name of a built-in property such as "constructor". */
function own<Value>(record: Record<string, Value>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}
