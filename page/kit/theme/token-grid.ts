/*
 * Computes one colour text for each combination of element, tone, emphasis and state. For each
 * tone it fixes a base colour per element, then for each cell it sums the contract's overrides and
 * asks several sources in turn: a translucent colour, a hand-picked shade, the neutral ramp, and
 * last a derivation from the base. A source that doesn't apply returns undefined and so passes the
 * cell on; the last one always answers, so no key stays empty. The brand background goes its own
 * way, outside this chain.
 */
import type { ThemeMode, ThemeSeed } from '#page/foundation/appearance/theme-choice.ts';
import {
  applyBrandDelta,
  applyOklchDelta,
  clamp,
  gamutMapOklch,
  hexToOklch,
  isAchromatic,
  type Oklch,
  parseTokenColor,
  sumDeltas,
  withAlpha,
} from './color-math.ts';
import {
  FIXED_SHADE_SCALES,
  type OklchDelta,
  SEMANTIC_ANCHORS,
  type ThemeContract,
  type ThemeOverrides,
} from './contract.ts';
import { buildNeutralRamp } from './neutral-ramp.ts';
import {
  DARK_SHADE_MAP,
  DARK_SHADE_OVERRIDES,
  FIXED_SCALE_TONES,
  FIXED_TRANSPARENT_ALPHA,
  LIGHT_SHADE_MAP,
  TOKEN_RULES,
  type TokenElement,
  type TokenEmphasis,
  type TokenState,
  type TokenTone,
  TRANSPARENT_ALPHA,
} from './token-rules.ts';

const { axes, transforms } = TOKEN_RULES;

interface Cell {
  tone: TokenTone;
  emphasis: TokenEmphasis;
  state: TokenState;
  /** The contract's changes to this cell. */
  override: OklchDelta;
}

/** One colour for every element, tone, emphasis and state, keyed "{element}.{tone}.{emphasis}.{state}". */
export function buildTokenGrid(
  contract: Pick<ThemeContract, 'mode' | 'contrast' | 'overrides'>,
  seed: ThemeSeed,
): Record<string, string> {
  const ramp = buildNeutralRamp(seed, contract.contrast);
  const tokens: Record<string, string> = {};
  for (const tone of axes.tone) {
    // The bases depend on neither emphasis nor state, so they are computed once per tone and not
    // for each of its 36 cells.
    const bases = baseColors(tone, contract.mode, seed);
    for (const emphasis of axes.emphasis) {
      for (const state of axes.state) {
        const override = overrideFor(contract.overrides, tone, emphasis, state);
        const cell = { tone, emphasis, state, override };
        for (const element of axes.element) {
          const key = `${element}.${tone}.${emphasis}.${state}`;
          // The order matters. Transparent cells must be caught first, because the derivation
          // would draw a hovered one opaque: neither its emphasis nor its state sets an alpha
          // there.
          tokens[key] =
            tone === 'brand' && element === 'bg'
              ? brandBackground(cell, seed.accent)
              : (transparentColor(cell, bases[element], contract.mode) ??
                shadeColor(cell, element, contract.mode) ??
                rampColor(cell, ramp[key]) ??
                derivedColor(cell, element, bases[element], contract));
        }
      }
    }
  }
  return tokens;
}

function baseColors(
  tone: TokenTone,
  mode: ThemeMode,
  seed: ThemeSeed,
): Record<TokenElement, Oklch> {
  const baseOf = (element: TokenElement) => toneBaseColor(tone, mode, seed, element);
  return {
    bg: baseOf('bg'),
    text: baseOf('text'),
    border: baseOf('border'),
    icon: baseOf('icon'),
    ring: baseOf('ring'),
  };
}

function overrideFor(
  overrides: ThemeOverrides | undefined,
  tone: TokenTone,
  emphasis: TokenEmphasis,
  state: TokenState,
): OklchDelta {
  // The four levels add up instead of replacing each other: a dL of -0.1 for a tone and -0.2 for
  // one of its cells darken that cell by 0.3.
  return sumDeltas(
    overrides?.tone?.[tone],
    overrides?.emphasis?.[emphasis],
    overrides?.state?.[state],
    overrides?.cell?.[`${tone}.${emphasis}.${state}`],
  );
}

/** The accent is the user's own choice: at rest it is drawn exactly as chosen. */
function brandBackground({ emphasis, state, override }: Cell, accent: string): string {
  const base = hexToOklch(accent);
  // A grey has no meaningful hue, so added chroma would tint it at random. Only the built-in steps
  // lose their chroma; an override passes with its own.
  const forAccent = (delta: OklchDelta) => (isAchromatic(base) ? { ...delta, dC: 0 } : delta);
  const delta = sumDeltas(
    forAccent(transforms.emphasis[emphasis]),
    forAccent(transforms.state[state]),
    override,
  );
  // Returns the user's text itself, without a round trip through OKLCH that could round it or
  // change its spelling. Any override, even of the alpha alone, leads past this line.
  if (emphasis === 'default' && state === 'default' && !hasChanges(delta)) return accent;
  return written(applyBrandDelta(base, delta), delta.alpha);
}

function hasChanges({ dL, dC, dH, alpha }: OklchDelta): boolean {
  // A zero step changes nothing, but an alpha of 0 is a real request, so alpha is compared with
  // undefined.
  return Boolean(dL || dC || dH) || alpha !== undefined;
}

function transparentColor(
  { tone, emphasis, state, override }: Cell,
  base: Oklch,
  mode: ThemeMode,
): string | undefined {
  if (emphasis !== 'transparent') return undefined;
  const hasScale = FIXED_SCALE_TONES.has(tone);
  // Tones with a fixed scale use one shade for all elements and states, lighter on a dark page.
  // Other tones, or a scale without this shade, fall back to the element's base.
  const shade = hasScale ? FIXED_SHADE_SCALES[tone]?.[mode === 'dark' ? '300' : '600'] : undefined;
  const alphas = hasScale ? FIXED_TRANSPARENT_ALPHA : TRANSPARENT_ALPHA;
  // The states differ only in alpha: a hovered status tone gets 0.5, a hovered neutral one 0.3. Of
  // an override only the alpha counts here.
  return withAlpha(shade ?? gamutMapOklch(base), override.alpha ?? alphas[state]);
}

function shadeColor(
  { tone, emphasis, state, override }: Cell,
  element: TokenElement,
  mode: ThemeMode,
): string | undefined {
  const shade = fixedShadeFor(tone, emphasis, state, mode);
  if (!shade) return undefined;
  // Elements share the cell's shade and differ only in how much of it they let through.
  const ofState: OklchDelta = transforms.state[state];
  const ofElement: OklchDelta = transforms.element[element];
  // The first alpha that is set wins; they aren't multiplied. A disabled border gets the element's
  // 0.75, a disabled background the state's 0.5.
  const alpha = override.alpha ?? ofElement.alpha ?? ofState.alpha ?? 1;
  return alpha < 1 ? withAlpha(shade, alpha) : shade;
}

function rampColor({ override }: Cell, rampValue: string | undefined): string | undefined {
  // Without an override the ramp's text passes unchanged. It is undefined for a key that the ramp
  // lacks, which sends the cell on to the derivation, where the override is applied instead.
  if (!hasChanges(override)) return rampValue;
  const color = parseTokenColor(rampValue);
  return color
    ? written(applyOklchDelta(color.oklch, override), override.alpha ?? color.alpha)
    : undefined;
}

function derivedColor(
  { emphasis, state, override }: Cell,
  element: TokenElement,
  base: Oklch,
  { mode, contrast }: Pick<ThemeContract, 'mode' | 'contrast'>,
): string {
  // For hovered default text in light mode at contrast 50 the lightness steps are 0 - 0.07 - 0.12
  // - 0.06 = -0.25, before any override.
  const delta = sumDeltas(
    transforms.emphasis[emphasis],
    transforms.state[state],
    transforms.element[element],
    override,
    contrastShift(element, mode, contrast),
  );
  return written(applyOklchDelta(base, delta), delta.alpha);
}

function written(color: Oklch, alpha = 1): string {
  // Summed steps can leave the range that sRGB can show, so the colour is mapped back before it
  // becomes hex.
  const hex = gamutMapOklch(color);
  return alpha < 1 ? withAlpha(hex, alpha) : hex;
}

/** Higher contrast moves derived colours away from the page: darker in light mode, lighter in dark. */
function contrastShift(element: TokenElement, mode: ThemeMode, contrast: number): OklchDelta {
  // A contrast outside 0 to 100 counts as the nearest end. At 0 a small shift remains: 0.01 for a
  // background, 0.02 for text.
  const share = clamp(contrast, 0, 100) / 100;
  const sign = mode === 'dark' ? 1 : -1;
  switch (element) {
    case 'bg':
      return { dL: sign * (0.01 + 0.07 * share) };
    case 'text':
    case 'icon':
      return { dL: sign * (0.02 + 0.08 * share) };
    case 'border':
    case 'ring':
      return { dL: sign * (0.01 + 0.05 * share) };
  }
}

/** The colour from which a tone's tokens are derived. */
function toneBaseColor(
  tone: TokenTone,
  mode: ThemeMode,
  seed: ThemeSeed,
  element: TokenElement,
): Oklch {
  const rule = TOKEN_RULES.tones[tone];
  // The element's own source goes before the tone's: neutral text starts from the ink, a neutral
  // border from the background. A tone without a rule uses its fixed anchor, or the accent if the
  // mode has none for it.
  const source = rule?.elementSources?.[element] ?? rule?.source ?? 'fixed';
  const color = hexToOklch(
    source === 'fixed' ? (SEMANTIC_ANCHORS[mode][tone] ?? seed.accent) : seed[source],
  );
  return applyOklchDelta(color, {
    dL: rule?.dLByMode?.[mode] ?? 0,
    // Greys stay grey.
    dC: isAchromatic(color) ? 0 : (rule?.dC ?? 0),
  });
}

/** The hand-picked shade of a status or notice tone, where it has one. */
function fixedShadeFor(
  tone: TokenTone,
  emphasis: TokenEmphasis,
  state: TokenState,
  mode: ThemeMode,
): string | null {
  if (!FIXED_SCALE_TONES.has(tone)) return null;
  const shades = (mode === 'dark' ? DARK_SHADE_MAP : LIGHT_SHADE_MAP)[emphasis];
  const override = mode === 'dark' ? DARK_SHADE_OVERRIDES[emphasis]?.[state] : undefined;
  // The state's position on its axis picks the shade: hover is second, so default emphasis in
  // light mode gives 700.
  const shade = override ?? shades?.[axes.state.indexOf(state)];
  // The maps have no inverse row, so inverse cells of status and notice tones end as null here and
  // are derived from the anchor.
  return (shade && FIXED_SHADE_SCALES[tone]?.[shade]) || null;
}
