import type {
  AppearanceMode,
  ThemeCatalog,
  ThemeMode,
} from '#page/foundation/appearance/theme-choice.ts';
import { resolveThemeSeed } from './contract.ts';

/** The script in index.html reads it before the page's code is there. */
const FIRST_PAINT_KEY = 'quelix-first-paint';

/** Keeps what an empty window must look like at the next start, whichever mode the system is in then. */
export function rememberFirstPaint(
  mode: AppearanceMode,
  themeIds: Record<ThemeMode, string>,
  catalog: ThemeCatalog,
): void {
  const backgroundIn = (drawn: ThemeMode) =>
    resolveThemeSeed(drawn, themeIds[drawn], catalog).seed.background;
  const record = JSON.stringify({ mode, light: backgroundIn('light'), dark: backgroundIn('dark') });
  try {
    localStorage.setItem(FIRST_PAINT_KEY, record);
  } catch {
    // A full storage costs no more than a moment of the wrong colour.
  }
}
