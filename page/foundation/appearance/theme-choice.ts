/** The mode in effect. */
export type ThemeMode = 'light' | 'dark';

/** What the user chose; "system" follows the operating system. */
export type AppearanceMode = ThemeMode | 'system';

/** Three opaque colours, "#" and six lower-case hexadecimal digits, from which a theme is made. */
export interface ThemeSeed {
  accent: string;
  background: string;
  ink: string;
}

export interface ThemeCatalogEntry {
  id: string;
  mode: ThemeMode;
  seed: ThemeSeed;
}

export type ThemeCatalog = Record<ThemeMode, Record<string, ThemeCatalogEntry>>;

export const DEFAULT_THEME_ID = 'quelix';

const NORMAL_CONTRAST = 43;

/** The initial contrast, which follows the operating system's preference. */
export function defaultThemeContrast(): number {
  try {
    if (matchMedia('(prefers-contrast: more)').matches) return 80;
    if (matchMedia('(prefers-contrast: less)').matches) return 20;
  } catch {
    // There is no preference outside a browser.
  }
  return NORMAL_CONTRAST;
}
