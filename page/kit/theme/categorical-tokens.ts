import type { ThemeMode } from '#page/foundation/appearance/theme-choice.ts';
import document from './categorical.color.json';
import { clamp, gamutMapOklch, normalizeHue, type Oklch } from './color-math.ts';

/** Twelve steps from the lightest to the darkest for each palette. */
export interface CategoricalPaletteDocument {
  colors: Readonly<Record<string, readonly string[]>>;
}

const CATEGORICAL_PALETTE_NAMES = [
  'gray',
  'slate',
  'red',
  'blue',
  'green',
  'yellow',
  'orange',
  'purple',
  'pink',
  'cyan',
  'teal',
  'indigo',
  'amber',
  'lime',
  'mint',
  'tomato',
] as const;

/** What each step is for. */
const CATEGORICAL_SLOTS = [
  'background.app',
  'background.subtle',
  'background.default',
  'background.hover',
  'background.active',
  'border.subtle',
  'border.default',
  'border.hover',
  'solid.default',
  'solid.hover',
  'text.default',
  'text.strong',
] as const;

/** The palette step that each slot takes in dark mode. */
const DARK_CATEGORICAL_STEP_MAP = [11, 11, 11, 10, 9, 8, 7, 6, 5, 4, 2, 0] as const;

/** Colours that only tell things apart, keyed "category.{palette}.{style}.{state}". */
export function buildCategoricalTokens(
  mode: ThemeMode,
  { colors }: CategoricalPaletteDocument = document,
): Record<string, string> {
  const tokens: Record<string, string> = {};
  for (const name of CATEGORICAL_PALETTE_NAMES) {
    const steps = colors[name];
    const count = CATEGORICAL_SLOTS.length;
    if (steps?.length !== count) {
      throw new Error(`Categorical palette "${name}" must contain ${count} colors.`);
    }
    CATEGORICAL_SLOTS.forEach((slot, index) => {
      const step = mode === 'dark' ? DARK_CATEGORICAL_STEP_MAP[index] : index;
      tokens[`category.${name}.${slot}`] = gamutMapOklch(
        parseOklchText(steps[step ?? index] ?? ''),
      );
    });
  }
  return tokens;
}

const OKLCH = /^oklch\(\s*([01]|0?\.\d+)\s+(0|0?\.\d+)\s+([+-]?(?:\d+\.?\d*|\.\d+))\s*\)$/i;

export function parseOklchText(text: string): Oklch {
  const [, l, c, h] = OKLCH.exec(text.trim()) ?? [];
  if (!l || !c || !h) throw new Error(`Invalid categorical OKLCH color: ${text}`);
  return { l: clamp(Number(l), 0, 1), c: Math.max(0, Number(c)), h: normalizeHue(Number(h)) };
}
