import {
  DEFAULT_THEME_ID,
  defaultThemeContrast,
  type ThemeMode,
} from '#page/foundation/appearance/theme-choice.ts';
import { clamp } from './color-math.ts';
import { THEME_CONTRACT_VERSION, type ThemeContract, type ThemeOverrides } from './contract.ts';
import { type DesignTokenDocument, resolveTokenExtends } from './token-document.ts';

/** What the contracts of both modes have in common; each may inherit from it and change it. */
const CONTRACT_TEMPLATE: DesignTokenDocument = {
  base: { themeId: DEFAULT_THEME_ID, contrast: 43 },
};

const DEFAULT_LIGHT_CONTRACT = readContract({ $extends: '{base}', mode: 'light' });
const DEFAULT_DARK_CONTRACT = readContract({ $extends: '{base}', mode: 'dark' });

function readContract(document: DesignTokenDocument): ThemeContract {
  const resolved = resolveTokenExtends({ ...CONTRACT_TEMPLATE, contract: document });
  const contract = resolved.contract as ThemeContract;
  return {
    ...contract,
    version: THEME_CONTRACT_VERSION,
    contrast: wholeContrast(contract.contrast),
  };
}

export function buildThemeContract(
  mode: ThemeMode,
  choice: { themeId?: string; contrast?: number | null; overrides?: ThemeOverrides } = {},
): ThemeContract {
  const base = mode === 'dark' ? DEFAULT_DARK_CONTRACT : DEFAULT_LIGHT_CONTRACT;
  return {
    ...base,
    version: THEME_CONTRACT_VERSION,
    mode,
    themeId: choice.themeId ?? base.themeId ?? DEFAULT_THEME_ID,
    contrast: wholeContrast(choice.contrast ?? base.contrast ?? defaultThemeContrast()),
    overrides: choice.overrides ?? base.overrides,
  };
}

function wholeContrast(contrast: number): number {
  return clamp(Math.round(contrast), 0, 100);
}
