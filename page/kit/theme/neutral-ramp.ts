/*
 * Builds the neutral colours of a theme from two seed colours and a contrast setting. Contrast is
 * first reduced to a factor from 0 to 1, which goes to the builders for backgrounds, for texts
 * with icons, and for the translucent borders and rings. Each builder returns rows of six colours
 * for each emphasis. Names are attached only at the end and by position, so the order within a row
 * must match `TOKEN_RULES.axes.state`.
 */
import type { ThemeSeed } from '#page/foundation/appearance/theme-choice.ts';
import { clamp, mixColors, readableColorOn, withAlpha } from './color-math.ts';
import { TOKEN_RULES, type TokenElement, type TokenEmphasis } from './token-rules.ts';

/**
 * One value for each state. The fixed length makes a forgotten or extra entry a type error, which
 * matters because only the position tells the states apart.
 */
type ByState<Value> = readonly [Value, Value, Value, Value, Value, Value];
type Rows<Value> = Record<Exclude<TokenEmphasis, 'transparent'>, ByState<Value>>;

/**
 * The neutral tone's tokens, mixed between the seed's background and ink. Every figure is a share
 * at contrast 0 and what full contrast adds to it.
 */
export function buildNeutralRamp(seed: ThemeSeed, contrast: number): Record<string, string> {
  const { background, ink } = seed;
  // A setting of 60 gives 0.6; one outside the range, such as 150, counts as 100.
  const full = clamp(contrast, 0, 100) / 100;
  // The mixture is the same as that of the first inverse background, so a change to 0.88 must be
  // made in both places.
  const inverseInk = readableColorOn(mixColors(ink, background, 0.88), ink);

  const rows: [TokenElement, Rows<string>][] = [
    ['bg', backgrounds(background, ink, full)],
    ...texts(background, ink, inverseInk, full),
    ['border', lines(BORDER_SHARES, ink, inverseInk, full)],
    ['ring', lines(RING_SHARES, ink, inverseInk, full)],
  ];
  // The key is put together from element, emphasis and state, as in `bg.neutral.subtle.default`. A
  // state without a seventh colour to match would get an empty string, not an error.
  return Object.fromEntries(
    rows.flatMap(([element, byEmphasis]) =>
      Object.entries(byEmphasis).flatMap(([emphasis, colors]) =>
        TOKEN_RULES.axes.state.map((state, index) => [
          `${element}.neutral.${emphasis}.${state}`,
          colors[index] ?? '',
        ]),
      ),
    ),
  );
}

/**
 * Surfaces are mixed to solid colours, not made translucent. `toInk(0.04, 0.065)`, for example,
 * has an ink share of 0.04 at contrast 0, 0.0725 at 50 and 0.105 at 100.
 */
function backgrounds(background: string, ink: string, full: number): Rows<string> {
  const toInk = (share: number, more: number) => mixColors(background, ink, share + more * full);
  // Takes no account of contrast, so the inverse surfaces are the same at every setting.
  const toBackground = (share: number) => mixColors(ink, background, share);

  const disabled = toInk(0.08, 0.07);
  const subtleSelected = toInk(0.06, 0.08);
  const mutedHover = toInk(0.08, 0.07);
  const defaultActive = toInk(0.05, 0.08);
  const strongHover = toInk(0.1, 0.1);
  const strongActive = toInk(0.16, 0.12);
  const inverseHover = toBackground(0.82);
  return {
    subtle: [
      background,
      toInk(0.04, 0.065),
      toInk(0.05, 0.08),
      subtleSelected,
      subtleSelected,
      disabled,
    ],
    muted: [
      toInk(0.06, 0.06),
      mutedHover,
      toInk(0.1, 0.08),
      toInk(0.12, 0.09),
      mutedHover,
      disabled,
    ],
    default: [
      toInk(0.02, 0.06),
      toInk(0.03, 0.05),
      defaultActive,
      toInk(0.1, 0.1),
      defaultActive,
      disabled,
    ],
    strong: [toInk(0.04, 0.08), strongHover, strongActive, strongActive, strongHover, disabled],
    inverse: [
      toBackground(0.88),
      inverseHover,
      toBackground(0.76),
      toBackground(0.7),
      inverseHover,
      toBackground(0.5),
    ],
  };
}

/**
 * Contrast affects only subtle and muted text; default and strong text are near the ink already.
 */
function texts(
  background: string,
  ink: string,
  inverseInk: string,
  full: number,
): [TokenElement, Rows<string>][] {
  const toBackground = (share: number) => mixColors(ink, background, share);
  // The background's share falls from 0.28 to 0.2 as contrast rises, and for subtle text from 0.45
  // to 0.33, which brings both closer to the ink.
  const muted = toBackground(0.28 - 0.08 * full);
  const subtle = toBackground(0.45 - 0.12 * full);
  const disabled = withAlpha(ink, 0.38);

  // Subtle and muted text moves towards the ink under the pointer. Default text starts as pure
  // ink, so it can only move away from it.
  const subtleHover = mixColors(subtle, ink, 0.2);
  const mutedHover = mixColors(muted, ink, 0.16);
  // Text under the pointer becomes slightly softer, but must stay readable.
  const soft = (inkLeft: number) => mixColors(background, ink, inkLeft);
  const defaultHover = soft(0.9);
  const text: Rows<string> = {
    subtle: [
      subtle,
      subtleHover,
      mixColors(subtle, ink, 0.3),
      mixColors(subtle, ink, 0.26),
      subtleHover,
      disabled,
    ],
    muted: [
      muted,
      mutedHover,
      mixColors(muted, ink, 0.26),
      mixColors(muted, ink, 0.22),
      mutedHover,
      disabled,
    ],
    default: [ink, defaultHover, soft(0.82), soft(0.86), defaultHover, disabled],
    strong: [soft(0.95), ink, soft(0.9), ink, ink, disabled],
    inverse: [
      inverseInk,
      inverseInk,
      inverseInk,
      inverseInk,
      inverseInk,
      withAlpha(inverseInk, 0.5),
    ],
  };
  // At rest, muted and default icons are one step fainter than text of the same emphasis. In the
  // other states they share the text's colours.
  const icon: Rows<string> = {
    ...text,
    muted: withFirst(subtle, text.muted),
    default: withFirst(muted, text.default),
  };
  return [
    ['text', text],
    ['icon', icon],
  ];
}

/**
 * Returns a new row, because the text tokens still use the one passed in.
 */
function withFirst<Value>(first: Value, [, ...rest]: ByState<Value>): ByState<Value> {
  return [first, ...rest];
}

/** How much of the ink is left, by state. */
interface Shares {
  atZero: ByState<number>;
  more: ByState<number>;
}

/**
 * Opacity, not a mixture: a default border at rest has 0.08 at contrast 0, 0.16 at 50 and 0.24 at
 * 100. The zeros keep inverse borders independent of contrast.
 */
const BORDER_SHARES: Record<keyof Rows<string>, Shares> = {
  subtle: { atZero: [0.05, 0.08, 0.1, 0.11, 0.14, 0.04], more: [0.1, 0.12, 0.14, 0.16, 0.2, 0.08] },
  muted: { atZero: [0.07, 0.1, 0.12, 0.13, 0.15, 0.05], more: [0.12, 0.14, 0.16, 0.17, 0.2, 0.08] },
  default: {
    atZero: [0.08, 0.1, 0.12, 0.11, 0.14, 0.05],
    more: [0.16, 0.18, 0.2, 0.19, 0.22, 0.08],
  },
  strong: { atZero: [0.14, 0.16, 0.18, 0.2, 0.22, 0.06], more: [0.2, 0.22, 0.24, 0.24, 0.26, 0.1] },
  inverse: { atZero: [0.35, 0.45, 0.55, 0.5, 0.58, 0.22], more: [0, 0, 0, 0, 0, 0] },
};

/**
 * Apart from inverse, rings are stronger than borders in every state. The highest sum is 0.32 +
 * 0.28 = 0.6, so full contrast can't push an opacity past 1.
 */
const RING_SHARES: Record<keyof Rows<string>, Shares> = {
  subtle: { atZero: [0.1, 0.14, 0.18, 0.2, 0.2, 0.06], more: [0.12, 0.14, 0.18, 0.2, 0.2, 0.1] },
  muted: { atZero: [0.12, 0.16, 0.2, 0.22, 0.26, 0.07], more: [0.14, 0.16, 0.2, 0.22, 0.22, 0.1] },
  default: {
    atZero: [0.14, 0.18, 0.22, 0.24, 0.28, 0.08],
    more: [0.16, 0.2, 0.22, 0.24, 0.24, 0.1],
  },
  strong: {
    atZero: [0.18, 0.22, 0.26, 0.28, 0.32, 0.1],
    more: [0.2, 0.24, 0.26, 0.28, 0.28, 0.12],
  },
  inverse: { atZero: [0.3, 0.36, 0.42, 0.44, 0.5, 0.2], more: [0, 0, 0, 0, 0, 0] },
};

/** Lines are translucent, so that they are visible on every surface. */
function lines(
  shares: Record<keyof Rows<string>, Shares>,
  ink: string,
  inverseInk: string,
  full: number,
): Rows<string> {
  const drawn = (color: string, { atZero, more }: Shares) => {
    const line = (state: 0 | 1 | 2 | 3 | 4 | 5) =>
      withAlpha(color, atZero[state] + more[state] * full);
    // Written out because `map` would return an array of unknown length, which `ByState` doesn't
    // accept.
    return [line(0), line(1), line(2), line(3), line(4), line(5)] as const;
  };
  return {
    subtle: drawn(ink, shares.subtle),
    muted: drawn(ink, shares.muted),
    default: drawn(ink, shares.default),
    strong: drawn(ink, shares.strong),
    inverse: drawn(inverseInk, shares.inverse),
  };
}
