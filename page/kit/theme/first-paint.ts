import { FIRST_PAINT_KEY } from '#bridge/first-paint.ts';
import type {
  AppearanceMode,
  ThemeCatalog,
  ThemeMode,
} from '#page/foundation/appearance/theme-choice.ts';
import { resolveThemeSeed } from './contract.ts';

/** Saves the background for the next start in both modes, because the system's may change. */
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
    // If storage is full, the next start briefly shows the wrong colour.
  }
}
