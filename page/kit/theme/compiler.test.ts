import { describe, expect, test } from 'vitest';
import type {
  ThemeCatalog,
  ThemeMode,
  ThemeSeed,
} from '#page/foundation/appearance/theme-choice.ts';
import { buildThemeContract } from './build-contract.ts';
import { asOpaqueHex, contrastRatio } from './color-math.ts';
import { buildAliasVariables, type CompiledTheme, compileTheme } from './compiler.ts';
import { THEME_CATALOG } from './contract.ts';
import { applyTheme, getCompiledTheme } from './theme.ts';

const MODES: ThemeMode[] = ['light', 'dark'];
const everyTheme = MODES.flatMap((mode) =>
  Object.keys(THEME_CATALOG[mode]).map((themeId) => ({ mode, themeId })),
);

function catalogOf(seed: ThemeSeed): ThemeCatalog {
  return { light: { own: { id: 'own', mode: 'light', seed } }, dark: {} };
}

/** The variables' colours are seen on the page, so contrast is measured between them. */
function ratioOf({ cssVariables }: CompiledTheme, text: string, surface: string): number {
  const [on, under] = [asOpaqueHex(cssVariables[text]), asOpaqueHex(cssVariables[surface])];
  return on && under ? contrastRatio(on, under) : 0;
}

describe.each(everyTheme)('$themeId, $mode', ({ mode, themeId }) => {
  const theme = compileTheme(buildThemeContract(mode, { themeId }), THEME_CATALOG);

  test('everything that the rules pair can be read', () => {
    expect(theme.diagnostics.contrast).toHaveLength(23);
    expect(theme.diagnostics.contrast.filter(({ passes }) => !passes)).toEqual([]);
    expect(theme.diagnostics.seedAdmission.map(({ code }) => code)).not.toContain(
      'foreground-contrast',
    );
  });

  test.each([
    ['--ds-ink-default-default', '--ds-neutral-strong-default'],
    ['--ds-ink-inverse', '--ds-accent-strong-default'],
    ['--ds-accent-on-default', '--ds-accent-default-default'],
    ['--ds-error-on-strong', '--ds-bg-error-strong-default'],
    ['--ds-text-warning-strong-default', '--ds-bg-warning-subtle-default'],
    ['--ds-success-text', '--ds-neutral-default-default'],
    ['--ds-warning-text', '--ds-bg-warning-subtle-default'],
    ['--ds-status-reassigning-text', '--ds-neutral-subtle-default'],
    ['--ds-error-on-solid', '--ds-error-solid-default'],
    ['--ds-ink-default-default', '--ds-category-yellow-background-hover'],
  ])('%s is readable on %s', (text, surface) => {
    expect(ratioOf(theme, text, surface)).toBeGreaterThanOrEqual(4.5);
  });

  test.each(['--ds-neutral-subtle-default', '--ds-neutral-strong-default'])(
    'the focus is seen on %s',
    (surface) => {
      expect(ratioOf(theme, '--ds-ring-focus', surface)).toBeGreaterThanOrEqual(3);
    },
  );
});

test('white can be read on every opaque strong brand surface of a light theme', () => {
  const { tokens } = compileTheme(buildThemeContract('light', { themeId: 'claw' }), THEME_CATALOG);
  for (const state of ['default', 'hover', 'active', 'selected', 'focus']) {
    const surface = tokens[`bg.brand.strong.${state}`] ?? '';
    expect(contrastRatio('#ffffff', surface)).toBeGreaterThanOrEqual(4.5);
  }
  expect(tokens['bg.brand.strong.disabled']).toMatch(/^rgba/);
});

test('colours that cannot make a theme compile all the same, and are reported', () => {
  const catalog = catalogOf({ accent: '#888888', background: '#808080', ink: '#999999' });
  const { diagnostics } = compileTheme(buildThemeContract('light', { themeId: 'own' }), catalog);
  expect(diagnostics.seedAdmission[0]).toEqual({
    themeId: 'own',
    mode: 'light',
    code: 'mode-not-established',
    message: 'light background #808080 and Ink #999999 contrast 1.39 is below 3:1.',
  });
});

test('a translucent surface has no colour to write on it', () => {
  const overrides = { cell: { 'neutral.default.default': { alpha: 0.5 } } };
  const theme = compileTheme(buildThemeContract('light', { overrides }), THEME_CATALOG);
  expect(theme.cssVariables).not.toHaveProperty('--ds-neutral-on-default');
  expect(theme.diagnostics.seedAdmission).toEqual([
    expect.objectContaining({
      code: 'missing-foreground-pair',
      message: 'No conforming foreground pair for neutral default.',
    }),
  ]);
});

test('aliases follow their tokens; one that refers to nothing is left out', () => {
  const tokens = { 'text.neutral.default.default': '#123456' };
  const variables = buildAliasVariables(tokens, 'dark');
  expect(variables).toEqual({
    '--text-heading': '#123456',
    '--text-body': '#123456',
    '--text-primary': '#123456',
    '--text-action': '#123456',
    '--dialog-overlay-scrim': '#ffffff4d',
    '--terminal-viewport-surface': '#000000',
    '--fill-fill-transparent': 'transparent',
    '--fill-fill-transparent-disabled': 'transparent',
  });
  const { tokens: all } = getCompiledTheme(buildThemeContract('light'));
  expect(Object.keys(buildAliasVariables(all, 'light'))).toHaveLength(74);
});

test('an element is given every variable', () => {
  const drawn = new Map<string, string>();
  const style = { setProperty: (name: string, value: string) => drawn.set(name, value) };
  const theme = applyTheme(buildThemeContract('dark'), { style } as unknown as HTMLElement);
  expect(Object.fromEntries(drawn)).toEqual(theme.cssVariables);
  expect(drawn.get('--ds-theme-contrast')).toBe('43');
});

describe('requests', () => {
  test.each([
    [43.6, 44],
    [-5, 0],
    [150, 100],
  ])('contrast %d compiles as %d', (asked, contrast) => {
    expect(buildThemeContract('dark', { contrast: asked }).contrast).toBe(contrast);
  });

  test('an unknown theme falls back to another one, and fails if there is none', () => {
    const unknown = buildThemeContract('light', { themeId: 'toString' });
    expect(getCompiledTheme(unknown).contract.themeId).toBe('quelix');
    const own = catalogOf({ accent: '#0169cc', background: '#ffffff', ink: '#0d0d0d' });
    expect(getCompiledTheme(unknown, own).contract.themeId).toBe('own');
    expect(() => getCompiledTheme({ ...unknown, mode: 'dark' }, own)).toThrow(
      'No color themes configured for mode "dark"',
    );
  });
});

describe('compiled themes', () => {
  const at = (contrast: number) => buildThemeContract('light', { contrast });

  test('are kept for contracts that mean the same', () => {
    const catalog = { ...THEME_CATALOG };
    const theme = getCompiledTheme(at(43), catalog);
    expect(getCompiledTheme({ ...at(43), contrast: 43.4 }, catalog)).toBe(theme);
    expect(getCompiledTheme(at(43), { ...catalog })).not.toBe(theme);
  });

  test('make room for new ones, the longest unused first', () => {
    const catalog = { ...THEME_CATALOG };
    const [first, second] = [getCompiledTheme(at(0), catalog), getCompiledTheme(at(1), catalog)];
    for (let contrast = 2; contrast < 32; contrast++) getCompiledTheme(at(contrast), catalog);
    expect(getCompiledTheme(at(0), catalog)).toBe(first);
    getCompiledTheme(at(32), catalog);
    expect(getCompiledTheme(at(0), catalog)).toBe(first);
    expect(getCompiledTheme(at(1), catalog)).not.toBe(second);
  });
});
