import { type ReactNode, useEffect, useInsertionEffect, useMemo } from 'react';
import {
  setResolvedAppearance,
  useAppearance,
} from '#page/foundation/appearance/account-appearance.ts';
import type { ThemeCatalog } from '#page/foundation/appearance/theme-choice.ts';
import { useMediaQuery } from '../media-query.ts';
import { buildThemeContract } from './build-contract.ts';
import { THEME_CATALOG } from './contract.ts';
import { rememberFirstPaint } from './first-paint.ts';
import { applyTheme } from './theme.ts';

/** Applies the user's theme to the page, and follows the system if the user wants that. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const appearanceMode = useAppearance((state) => state.appearanceMode);
  const appearance = useAppearance((state) => state.appearance);
  const lightThemeId = useAppearance((state) => state.lightColorThemeId);
  const darkThemeId = useAppearance((state) => state.darkColorThemeId);
  const contrast = useAppearance((state) => state.themeContrast);
  const catalog = useMergedCatalog();

  const systemMode = useMediaQuery('(prefers-color-scheme: dark)') ? 'dark' : 'light';
  const mode = appearanceMode === 'system' ? systemMode : appearanceMode;
  const themeId = mode === 'dark' ? darkThemeId : lightThemeId;

  useEffect(() => {
    if (appearance !== mode) setResolvedAppearance(mode);
  }, [appearance, mode]);

  // Runs before the page's layout effects, which may measure elements or read colours.
  useInsertionEffect(() => {
    const root = document.documentElement;
    const endChange = holdTransitions(root);
    root.dataset.theme = mode;
    root.dataset.themeMode = appearanceMode;
    root.dataset.colorTheme = themeId;
    root.style.colorScheme = mode;
    applyTheme(buildThemeContract(mode, { themeId, contrast }), root, catalog);
    return endChange;
  }, [appearanceMode, mode, themeId, contrast, catalog]);

  useEffect(
    () => rememberFirstPaint(appearanceMode, { light: lightThemeId, dark: darkThemeId }, catalog),
    [appearanceMode, lightThemeId, darkThemeId, catalog],
  );

  return children;
}

/** Must stay the same object until the user's themes change, because compiled themes are cached by it. */
function useMergedCatalog(): ThemeCatalog {
  const { light, dark } = useAppearance((state) => state.customThemeCatalog);
  return useMemo(
    () => ({
      light: { ...THEME_CATALOG.light, ...light },
      dark: { ...THEME_CATALOG.dark, ...dark },
    }),
    [light, dark],
  );
}

/** Disables transitions for one frame, so that everything changes colour at once. */
function holdTransitions(root: HTMLElement): () => void {
  root.dataset.themeChanging = '';
  const end = () => delete root.dataset.themeChanging;
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(end);
  });
  return () => {
    cancelAnimationFrame(frame);
    end();
  };
}
