/*
 * Holds the data from which the token grid is built: the axes that span it, the steps that each
 * emphasis, state and element adds to a base colour, the source of each tone's base, and the
 * hand-picked shades and alphas that take the place of such steps. The axis types are read from
 * the arrays, so a new value is typed at once and the records that must be complete then fail to
 * compile until they have it. It also lists the pairs of tokens that need a minimum contrast.
 */
import type { ThemeMode } from '#page/foundation/appearance/theme-choice.ts';
import type { OklchDelta } from './contract.ts';

export const STATUS_TONES = [
  'status-running',
  'status-splitting',
  'status-pending',
  'status-error',
  'status-reassigning',
  'status-completed',
  'status-blocked',
  'status-paused',
  'status-skipped',
  'status-cancelled',
] as const;
/**
 * These tones have no hand-picked shades, so apart from transparent cells their colours are
 * derived from their anchors.
 */
const AGENT_TONES = ['single-agent', 'workforce', 'browser', 'terminal', 'document'] as const;
export const NOTICE_TONES = ['success', 'error', 'warning', 'information'] as const;

/**
 * The grid is the product of these lists: one more tone adds 5 × 6 × 6 = 180 tokens. The order of
 * the states also matters, because the shade maps are read by position.
 */
const AXES = {
  element: ['bg', 'text', 'border', 'icon', 'ring'],
  tone: ['neutral', 'brand', ...STATUS_TONES, ...AGENT_TONES, ...NOTICE_TONES],
  emphasis: ['subtle', 'muted', 'default', 'strong', 'inverse', 'transparent'],
  state: ['default', 'hover', 'active', 'selected', 'focus', 'disabled'],
} as const;

export type TokenElement = (typeof AXES.element)[number];
export type TokenTone = (typeof AXES.tone)[number];
export type TokenEmphasis = (typeof AXES.emphasis)[number];
export type TokenState = (typeof AXES.state)[number];

/**
 * Membership decides two things in the grid: whether a cell looks for a hand-picked shade, and
 * which table of alphas its transparent emphasis uses.
 */
export const FIXED_SCALE_TONES: ReadonlySet<TokenTone> = new Set([
  ...STATUS_TONES,
  ...NOTICE_TONES,
]);

/** Colour texts, opaque "#rrggbb" or translucent "rgba(r, g, b, alpha)", by token key. */
export type TokenMap = Record<string, string>;
export type CssVariables = Record<string, string>;

/**
 * The first three name a field of the seed and are used to index it. "fixed" isn't one, and stands
 * for the mode's semantic anchor.
 */
type SeedSource = 'accent' | 'background' | 'ink' | 'fixed';

interface ToneRule {
  /**
   * Used for the elements that elementSources doesn't name.
   */
  source: SeedSource;
  elementSources?: Partial<Record<TokenElement, SeedSource>>;
  dC?: number;
  dLByMode?: Record<ThemeMode, number>;
}

export interface ContrastPair {
  /** May be changed to be readable. */
  foreground: string;
  /** Never changes. */
  background: string;
  minimum: number;
}

/**
 * Pairs a tone's strong text with its own subtle background, both at rest; other states aren't
 * covered.
 */
function strongTextOnSubtle(tones: readonly TokenTone[]): ContrastPair[] {
  return tones.map((tone) => ({
    foreground: `text.${tone}.strong.default`,
    background: `bg.${tone}.subtle.default`,
    minimum: 4.5,
  }));
}

/**
 * The steps are in OKLCH: dL is added to the lightness, which runs from 0 to 1, and dC to the
 * chroma. A positive dL is lighter in both modes, as the steps don't know the mode. An alpha is
 * set only where the colour should let something through.
 */
export const TOKEN_RULES = {
  axes: AXES,

  transforms: {
    emphasis: {
      subtle: { dL: 0.18, dC: -0.02 },
      muted: { dL: 0.1, dC: -0.01 },
      default: { dL: 0, dC: 0 },
      strong: { dL: -0.08, dC: 0.02 },
      inverse: { dL: -0.22, dC: 0.01 },
      transparent: { dL: 0, dC: 0 },
    } satisfies Record<TokenEmphasis, OklchDelta>,
    state: {
      default: { dL: 0, dC: 0 },
      hover: { dL: -0.07, dC: 0.01 },
      active: { dL: -0.06, dC: 0.015 },
      selected: { dL: -0.1, dC: 0.015 },
      focus: { dL: -0.05, dC: 0.03 },
      disabled: { dL: 0.08, dC: -0.03, alpha: 0.5 },
    } satisfies Record<TokenState, OklchDelta>,
    element: {
      bg: { dL: 0, dC: 0 },
      text: { dL: -0.12, dC: -0.005 },
      border: { dL: -0.06, dC: -0.01, alpha: 0.75 },
      icon: { dL: -0.1, dC: -0.005, alpha: 0.92 },
      ring: { dL: -0.04, dC: 0.01, alpha: 0.62 },
    } satisfies Record<TokenElement, OklchDelta>,
  },

  /** Every other tone is drawn from its fixed anchor as it is. */
  tones: {
    neutral: {
      source: 'background',
      elementSources: { text: 'ink', icon: 'ink' },
      dC: -0.08,
      dLByMode: { light: 0.08, dark: -0.08 },
    },
    brand: { source: 'accent', dC: 0.03 },
  } as Partial<Record<TokenTone, ToneRule>>,

  /** In the order in which they are enforced. */
  contrastPairs: [
    {
      foreground: 'text.neutral.default.default',
      background: 'bg.neutral.subtle.default',
      minimum: 4.5,
    },
    {
      foreground: 'text.neutral.muted.default',
      background: 'bg.neutral.subtle.default',
      minimum: 4.5,
    },
    {
      // The names in sidebars.
      foreground: 'text.neutral.subtle.default',
      background: 'bg.neutral.default.default',
      minimum: 4.5,
    },
    {
      // Large text.
      foreground: 'text.brand.inverse.default',
      background: 'bg.brand.default.default',
      minimum: 3,
    },
    ...strongTextOnSubtle([
      'status-completed',
      'status-error',
      'status-splitting',
      'status-pending',
      'status-running',
      'status-reassigning',
      'status-blocked',
      'status-paused',
      'status-skipped',
      'status-cancelled',
      ...AGENT_TONES,
      'success',
      'error',
      'warning',
      'information',
    ]),
  ] satisfies ContrastPair[],
};

/** Shade names by state, in the order of the axis. */
type ShadeMap = Partial<Record<TokenEmphasis, readonly string[]>>;

/**
 * Each row has one shade per state: selected is fourth, so default emphasis gives 800. The names
 * are plain strings, so a misspelt or missing one isn't a type error; the cell is then derived
 * from the tone's anchor. Inverse has no row and takes that way, while transparent is handled
 * before these maps are read.
 */
export const LIGHT_SHADE_MAP: ShadeMap = {
  subtle: ['50', '100', '200', '200', '100', '50'],
  muted: ['300', '400', '500', '500', '400', '300'],
  default: ['600', '700', '800', '800', '700', '600'],
  strong: ['900', '950', '950', '950', '950', '900'],
};

/**
 * Runs against the light map: subtle starts from the darkest shades and strong from the lightest,
 * so that emphasis still means distance from the page.
 */
export const DARK_SHADE_MAP: ShadeMap = {
  subtle: ['950', '900', '800', '800', '900', '950'],
  muted: ['600', '500', '400', '400', '500', '600'],
  default: ['300', '400', '500', '500', '400', '300'],
  strong: ['50', '100', '100', '100', '100', '50'],
};

/** At rest, 950 can hardly be distinguished from a dark page. */
export const DARK_SHADE_OVERRIDES: Partial<
  Record<TokenEmphasis, Partial<Record<TokenState, string>>>
> = { subtle: { default: '900' } };

/**
 * For the tones without a fixed scale. The brand background doesn't use it, since it is drawn
 * apart from the other transparent cells.
 */
export const TRANSPARENT_ALPHA: Record<TokenState, number> = {
  default: 0.1,
  hover: 0.3,
  active: 0.5,
  selected: 0.7,
  focus: 0.3,
  disabled: 0.5,
};

/**
 * For status and notice tones, laid over a single shade per mode. Being complete records, both
 * tables must get an entry for a new state.
 */
export const FIXED_TRANSPARENT_ALPHA: Record<TokenState, number> = {
  default: 0.3,
  hover: 0.5,
  active: 0.5,
  selected: 0.7,
  focus: 0.5,
  disabled: 0.1,
};
