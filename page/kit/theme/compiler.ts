import { isRecord } from '#api/json.ts';
import type {
  ThemeCatalog,
  ThemeMode,
  ThemeSeed,
} from '#page/foundation/appearance/theme-choice.ts';
import { buildCategoricalTokens } from './categorical-tokens.ts';
import {
  adjustForContrast,
  apcaContrast,
  asOpaqueHex,
  clamp,
  contrastRatio,
  gamutMapOklch,
  hexToOklch,
  readableColorOn,
} from './color-math.ts';
import { COMPONENT_ALIAS_TOKENS } from './component-aliases.ts';
import { resolveThemeSeed, type ThemeContract } from './contract.ts';
import { checkSeedAdmission, type SeedAdmissionIssue } from './seed-admission.ts';
import { buildSurfaceVariables } from './surface-variables.ts';
import {
  flattenTokenDocument,
  resolveTokenExtends,
  resolveTokenReferences,
} from './token-document.ts';
import { buildTokenGrid } from './token-grid.ts';
import { type CssVariables, TOKEN_RULES, type TokenMap } from './token-rules.ts';
import { buildToneVariables } from './tone-variables.ts';

interface ContrastDiagnostic {
  fg: string;
  bg: string;
  ratio: number;
  minRequired: number;
  passes: boolean;
  apcaLc: number;
}

export interface CompiledTheme {
  /** Names the theme that was compiled, which a missing one falls back to. */
  contract: ThemeContract;
  seed: ThemeSeed;
  tokens: TokenMap;
  cssVariables: CssVariables;
  diagnostics: { contrast: ContrastDiagnostic[]; seedAdmission: SeedAdmissionIssue[] };
}

export function compileTheme(contract: ThemeContract, catalog: ThemeCatalog): CompiledTheme {
  const normalized = normalizeThemeContract(contract);
  const { mode, contrast } = normalized;
  const { id: themeId, seed } = resolveThemeSeed(mode, normalized.themeId, catalog);

  // Thousands of entries: each map is made once and then added to, not copied.
  const tokens = buildTokenGrid(normalized, seed);
  Object.assign(tokens, buildCategoricalTokens(mode));
  if (mode === 'light') ensureBrandStrongOnWhite(tokens);
  assignInverseText(tokens);
  const contrastDiagnostics = enforceContrastPairs(tokens);

  const surfaceVariables = buildSurfaceVariables(tokens);
  const cssVariables = buildTokenVariables(tokens);
  Object.assign(
    cssVariables,
    surfaceVariables,
    buildToneVariables(tokens, mode),
    buildAliasVariables(tokens, mode),
  );
  cssVariables['--ds-theme-contrast'] = String(contrast);

  return {
    contract: { ...normalized, themeId },
    seed,
    tokens,
    cssVariables,
    diagnostics: {
      contrast: contrastDiagnostics,
      seedAdmission: checkSeedAdmission(themeId, mode, seed, tokens, surfaceVariables),
    },
  };
}

export function normalizeThemeContract(contract: ThemeContract): ThemeContract {
  return { ...contract, contrast: clamp(Math.round(contract.contrast), 0, 100) };
}

function ensureBrandStrongOnWhite(tokens: TokenMap): void {
  for (const state of TOKEN_RULES.axes.state) {
    const key = `bg.brand.strong.${state}`;
    const color = asOpaqueHex(tokens[key]);
    if (color) tokens[key] = darkenForWhiteText(color, 4.5);
  }
}

function darkenForWhiteText(color: string, minimum: number): string {
  if (contrastRatio('#ffffff', color) >= minimum) return color;
  const { l, c, h } = hexToOklch(color);
  for (let step = 1; step <= 100; step++) {
    const darker = gamutMapOklch({ l: l * (1 - step / 100), c, h });
    if (contrastRatio('#ffffff', darker) >= minimum) return darker;
  }
  return '#000000';
}

function assignInverseText(tokens: TokenMap): void {
  for (const tone of ['brand', 'success', 'error', 'warning', 'information']) {
    for (const state of TOKEN_RULES.axes.state) {
      const background = asOpaqueHex(tokens[`bg.${tone}.default.${state}`]);
      if (!background) continue;
      tokens[`text.${tone}.inverse.${state}`] = readableColorOn(background, '#ffffff', 4.5);
    }
  }
}

/** Corrects the foregrounds in place. */
function enforceContrastPairs(tokens: TokenMap): ContrastDiagnostic[] {
  const diagnostics: ContrastDiagnostic[] = [];
  for (const { foreground: fg, background: bg, minimum } of TOKEN_RULES.contrastPairs) {
    const foreground = asOpaqueHex(tokens[fg]);
    const background = asOpaqueHex(tokens[bg]);
    if (!foreground || !background) continue;
    const readable = adjustForContrast(foreground, background, minimum);
    tokens[fg] = readable;
    const ratio = contrastRatio(readable, background);
    diagnostics.push({
      fg,
      bg,
      ratio,
      minRequired: minimum,
      passes: ratio >= minimum,
      apcaLc: apcaContrast(readable, background),
    });
  }
  return diagnostics;
}

function tokenVariableName(key: string): string {
  return `--ds-${key.replaceAll('.', '-')}`;
}

function buildTokenVariables(tokens: TokenMap): CssVariables {
  const variables: CssVariables = {};
  for (const key in tokens) {
    const value = tokens[key];
    if (value) variables[tokenVariableName(key)] = value;
  }
  return variables;
}

export function buildAliasVariables(
  tokens: TokenMap,
  mode: ThemeMode,
  aliases = COMPONENT_ALIAS_TOKENS,
): CssVariables {
  const document = resolveTokenExtends({
    $description: 'Component aliases resolved from semantic tokens.',
    component: aliases,
  });
  const variables: CssVariables = {};
  for (const { value, extensions } of flattenTokenDocument(document)) {
    const name = extensions?.cssVar;
    if (typeof name !== 'string') continue;
    const color = isRecord(value)
      ? value[mode]
      : resolveTokenReferences(value, (path) => tokens[path]);
    if (typeof color === 'string' && color) variables[name] = color;
  }
  return variables;
}
