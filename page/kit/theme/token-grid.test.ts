/*
 * Checks the grid from buildTokenGrid key by key against the seed, the fixed shades and the colour
 * helpers. One light and one dark grid are built when the module loads and are read by several
 * tests. Tests that need another accent, contrast or override build their own grid through the
 * same helper, so only the argument they pass can explain a difference.
 */
import { describe, expect, test } from 'vitest';
import type { ThemeSeed } from '#page/foundation/appearance/theme-choice.ts';
import { contrastRatio, hexToOklch, mixColors, parseTokenColor } from './color-math.ts';
import { FIXED_SHADE_SCALES, THEME_SEEDS, type ThemeOverrides } from './contract.ts';
import { buildTokenGrid } from './token-grid.ts';

const seed: ThemeSeed = { accent: '#cc7d5e', background: '#f9f9f7', ink: '#2d2d2b' };
const error = FIXED_SHADE_SCALES['status-error'] ?? {};
const grid = (mode: 'light' | 'dark', overrides?: ThemeOverrides, contrast = 43, of = seed) =>
  buildTokenGrid({ mode, contrast, overrides }, of);
const light = grid('light');
const dark = grid('dark');

test('every element, tone, emphasis and state has a colour', () => {
  // 5 elements × 21 tones × 6 emphases × 6 states = 3780, so a new value on an axis changes this
  // number.
  expect(Object.keys(light)).toHaveLength(3780);
  // Comparing the failing entries with an empty list, rather than counting them, makes a failure
  // show their keys.
  expect(Object.entries(light).filter(([, color]) => !parseTokenColor(color))).toEqual([]);
});

describe('brand', () => {
  test('at rest the accent is drawn as the user chose it', () => {
    expect(light['bg.brand.default.default']).toBe(seed.accent);
    expect(light['bg.brand.transparent.default']).toBe(seed.accent);
    // Even an override that sets only the alpha ends the verbatim path: the accent is converted
    // and written as rgba, where cc, 7d and 5e become 204, 125 and 94.
    const faded = grid('light', { cell: { 'brand.default.default': { alpha: 0.5 } } });
    expect(faded['bg.brand.default.default']).toBe('rgba(204, 125, 94, 0.5)');
  });

  test('a grey accent stays grey in every state', () => {
    const tokens = grid('light', undefined, 43, { ...seed, accent: '#1d1d1d' });
    const chromas = Object.keys(tokens)
      .filter((key) => key.startsWith('bg.brand.'))
      .map((key) => parseTokenColor(tokens[key])?.oklch.c ?? 1);
    // A colour that can't be parsed counts as chroma 1 above, so it fails here instead of passing
    // as grey.
    expect(Math.max(...chromas)).toBeLessThan(0.001);
  });

  test('an accent too dark to darken turns lighter under the pointer', () => {
    const accent = '#030303';
    const tokens = grid('light', undefined, 43, { ...seed, accent });
    const hover = hexToOklch(tokens['bg.brand.default.hover'] ?? '');
    // The hover rule takes 0.07 off the lightness. Near black there is no room for that, so the
    // same distance is expected upwards.
    expect(hover.l).toBeCloseTo(hexToOklch(accent).l + 0.07, 2);
  });
});

test.each([
  ['light', 'bg.status-error.subtle.default', '50'],
  ['light', 'bg.status-error.subtle.hover', '100'],
  ['light', 'text.status-error.default.hover', '700'],
  ['dark', 'bg.status-error.subtle.default', '900'],
  ['dark', 'text.status-error.strong.default', '50'],
] as const)('in %s mode %s is shade %s', (mode, key, shade) => {
  // In dark mode the subtle background at rest is 900 although the shade map says 950, because the
  // dark override comes first.
  expect((mode === 'light' ? light : dark)[key]).toBe(error[shade]);
});

// The border's own alpha of 0.75 applies under hover, which sets none. A background has no alpha
// of its own, so the disabled state's 0.5 shows through.
test('elements of one cell share the shade and differ in how much they let through', () => {
  expect(parseTokenColor(light['border.status-error.default.hover'])).toEqual({
    ...parseTokenColor(error['700']),
    alpha: 0.75,
  });
  expect(parseTokenColor(dark['bg.status-error.subtle.disabled'])).toEqual({
    ...parseTokenColor(error['950']),
    alpha: 0.5,
  });
});

describe('neutral', () => {
  test.each([
    [0, 0.02],
    [100, 0.08],
  ])('at contrast %d surfaces stand %d of the way to the ink', (contrast, share) => {
    const tokens = grid('light', undefined, contrast);
    expect(tokens['bg.neutral.default.default']).toBe(mixColors(seed.background, seed.ink, share));
  });

  test.each(['light', 'dark'] as const)('in %s mode no text sinks into the page', (mode) => {
    for (const of of Object.values(THEME_SEEDS[mode])) {
      const tokens = grid(mode, undefined, 43, of);
      for (const emphasis of ['muted', 'default', 'strong']) {
        // The disabled state is left out, so its text isn't held to this ratio.
        for (const state of ['default', 'hover', 'active', 'selected', 'focus']) {
          const text = tokens[`text.neutral.${emphasis}.${state}`] ?? '';
          expect(contrastRatio(text, of.background)).toBeGreaterThan(4.5);
        }
      }
    }
  });

  test('an override changes its cells and no others', () => {
    const tokens = grid('light', { cell: { 'neutral.subtle.hover': { dL: -0.2 } } });
    // Both grids have the same seed and contrast, so the override alone can make a key differ. A
    // cell has no element in its name, hence five changed tokens.
    const changed = Object.keys(tokens).filter((key) => tokens[key] !== light[key]);
    expect(changed.sort()).toEqual(
      ['bg', 'border', 'icon', 'ring', 'text'].map((element) => `${element}.neutral.subtle.hover`),
    );
  });
});
