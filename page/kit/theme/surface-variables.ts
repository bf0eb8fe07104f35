/*
 * Translates compiled tokens into the `--ds-` variables and derives those that no token holds.
 * Copies come first, then readable text colours, then the focus ring and the inverse colours. All
 * go into one map, and a variable whose source is missing is left out. The inverse colours are
 * read back from that map, so they must come after the text colours.
 */
import {
  adjustForContrast,
  asOpaqueHex,
  gamutMapOklch,
  mixColors,
  parseTokenColor,
  readableColorOn,
} from './color-math.ts';
import type { CssVariables, TokenMap } from './token-rules.ts';

/** The names that components use for the surfaces, texts and lines of a theme. */
const SURFACE_GROUPS = [
  { group: 'accent', element: 'bg', tone: 'brand' },
  { group: 'neutral', element: 'bg', tone: 'neutral' },
  { group: 'ink', element: 'text', tone: 'neutral' },
  { group: 'hairline', element: 'border', tone: 'neutral' },
] as const;

/**
 * `checkSeedAdmission` walks this list too and expects a text colour for each entry.
 */
export const SURFACE_EMPHASES = ['subtle', 'muted', 'default', 'strong'] as const;
const SURFACE_STATES = ['default', 'hover', 'disabled', 'selected'] as const;

/** The surfaces, and the text colour for each opaque one. */
export function buildSurfaceVariables(tokens: TokenMap): CssVariables {
  const variables: CssVariables = {};
  const set = (name: string, value: string | undefined) => {
    // An empty string counts as missing, so it can't produce an empty variable.
    if (value) variables[name] = value;
  };
  // A translucent surface gets no text colour, because what lies behind it would decide the
  // contrast.
  const setReadable = (name: string, surface: string | undefined, minimum = 4.5) => {
    const color = asOpaqueHex(surface);
    if (color) variables[name] = readableColorOn(color, '#ffffff', minimum);
  };

  for (const { group, element, tone } of SURFACE_GROUPS) {
    for (const emphasis of SURFACE_EMPHASES) {
      for (const state of SURFACE_STATES) {
        set(
          `--ds-${group}-${emphasis}-${state}`,
          tokens[`${element}.${tone}.${emphasis}.${state}`],
        );
      }
    }
  }
  for (const { group, element, tone } of SURFACE_GROUPS) {
    for (const emphasis of SURFACE_EMPHASES) {
      // Text is matched to the surface at rest; the other states get no colour of their own.
      setReadable(`--ds-${group}-on-${emphasis}`, tokens[`${element}.${tone}.${emphasis}.default`]);
    }
  }
  for (const tone of ['success', 'warning', 'error', 'information']) {
    for (const emphasis of SURFACE_EMPHASES) {
      setReadable(`--ds-${tone}-on-${emphasis}`, tokens[`bg.${tone}.${emphasis}.default`]);
    }
  }
  // An indicator needs a contrast of only 3, so it gets its own variable beside the text colour
  // with 4.5.
  setReadable('--ds-success-indicator-on-default', tokens['bg.success.default.default'], 3);

  set('--ds-ring-focus', focusRing(tokens));
  // Undefined if the strong accent isn't opaque; both inverse variables are then left out.
  const onAccent = variables['--ds-accent-on-strong'];
  set('--ds-ink-inverse', onAccent);
  set('--ds-icon-inverse', onAccent);
  return variables;
}

/** The accent as it shines through on a surface, but never too faint to be found. */
function focusRing(tokens: TokenMap): string | undefined {
  const token = tokens['ring.brand.default.default'];
  const ring = parseTokenColor(token);
  const surface = asOpaqueHex(tokens['bg.neutral.strong.default']);
  if (!ring || !surface) return token;
  // Contrast is measured between solid colours, so the ring is first laid over the surface. A ring
  // without alpha counts as opaque.
  const seen = mixColors(surface, gamutMapOklch(ring.oklch), ring.alpha ?? 1);
  return adjustForContrast(seen, surface, 3);
}
