import { useEffect, useState } from 'react';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { useAppearance } from '#page/foundation/appearance/account-appearance.ts';
import {
  DEFAULT_THEME_ID,
  type ThemeMode,
  type ThemeSeed,
} from '#page/foundation/appearance/theme-choice.ts';
import { resolveThemeSeed } from '#page/kit/theme/contract.ts';
import { normalizeHexColor } from './hsv.ts';

export const THEME_OPTION_IDS = ['quelix', 'zarno', 'claw', 'starfish', 'whale', 'custom'] as const;
type ThemeOptionId = (typeof THEME_OPTION_IDS)[number];

interface ThemeEditor {
  themeId: ThemeOptionId;
  chooseTheme: (id: string) => void;
  /** The fields' texts, which may not be valid colours yet. */
  texts: ThemeSeed;
  /** Changes the theme as soon as all three are colours. */
  setText: (part: keyof ThemeSeed, text: string) => void;
  reset: () => void;
}

/** Edits the theme of the mode that is shown. The other mode keeps its own. */
export function useThemeEditor(): ThemeEditor {
  const mode = useAppearance((state) =>
    state.appearanceMode === 'system' ? state.appearance : state.appearanceMode,
  );
  const storedId = useAppearance((state) =>
    mode === 'dark' ? state.darkColorThemeId : state.lightColorThemeId,
  );
  const themeId = THEME_OPTION_IDS.find((id) => id === storedId) ?? DEFAULT_THEME_ID;
  const own = useAppearance((state) => state.customThemeCatalog[mode][themeId]);
  const builtIn = resolveThemeSeed(mode, themeId).seed;
  const seed = own?.seed ?? builtIn;

  const [shown, setShown] = useState(seed);
  const [texts, setTexts] = useState(seed);
  if (shown !== seed) {
    setShown(seed);
    const typed = readSeed(texts);
    // Written in another way, the user's own text would take the caret to its end.
    if (!typed || !isSameSeed(typed, seed)) setTexts(seed);
  }

  useEffect(() => {
    if (storedId !== themeId) getAuthStore().setColorThemeForMode(mode, themeId);
  }, [mode, storedId, themeId]);

  return {
    themeId,
    chooseTheme: (id) => getAuthStore().setColorThemeForMode(mode, id),
    texts,
    setText(part, text) {
      const next = { ...texts, [part]: text };
      setTexts(next);
      const colors = readSeed(next);
      if (colors && !isSameSeed(colors, seed)) saveSeed(mode, themeId, colors, builtIn);
    },
    reset() {
      getAuthStore().removeCustomThemeTemplate(mode, themeId);
      setTexts(builtIn);
    },
  };
}

/** A theme that has come back to its built-in colours isn't the user's own any more. */
function saveSeed(mode: ThemeMode, themeId: string, seed: ThemeSeed, builtIn: ThemeSeed): void {
  const { upsertCustomThemeTemplate, removeCustomThemeTemplate } = getAuthStore();
  if (isSameSeed(seed, builtIn)) removeCustomThemeTemplate(mode, themeId);
  else upsertCustomThemeTemplate(mode, themeId, seed);
}

function readSeed(texts: ThemeSeed): ThemeSeed | null {
  const accent = normalizeHexColor(texts.accent);
  const background = normalizeHexColor(texts.background);
  const ink = normalizeHexColor(texts.ink);
  return accent && background && ink ? { accent, background, ink } : null;
}

function isSameSeed(one: ThemeSeed, other: ThemeSeed): boolean {
  return (
    one.accent === other.accent && one.background === other.background && one.ink === other.ink
  );
}
