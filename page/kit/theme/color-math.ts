import type { OklchDelta } from './contract.ts';

export interface Oklch {
  /** Lightness, 0 to 1. */
  l: number;
  c: number;
  /** Degrees, 0 up to but excluding 360. */
  h: number;
}

type Triple = readonly [number, number, number];

const BLACK = '#000000';
const WHITE = '#ffffff';

/** Don't darken beyond this, where the states of a dark colour would look alike. */
const LIGHTNESS_FLOOR = 0.05;
/** Below this chroma a colour counts as a grey. */
const ACHROMATIC_CHROMA = 0.01;

export function hexToOklch(hex: string): Oklch {
  const [lightness, a, b] = hexToOklab(hex);
  return {
    l: lightness,
    c: Math.hypot(a, b),
    h: normalizeHue((Math.atan2(b, a) * 180) / Math.PI),
  };
}

/** Formats the colour. Outside sRGB it loses chroma, but keeps lightness and hue. */
export function gamutMapOklch({ l, c, h }: Oklch): string {
  const lightness = clamp(l, 0, 1);
  const chroma = Math.max(0, c);
  const angle = (normalizeHue(h) * Math.PI) / 180;
  const a = Math.cos(angle);
  const b = Math.sin(angle);
  if (isInGamut(lightness, a * chroma, b * chroma)) {
    return oklabToHex(lightness, a * chroma, b * chroma);
  }
  let inside = 0;
  let outside = chroma;
  for (let step = 0; step < 24; step++) {
    const middle = (inside + outside) / 2;
    if (isInGamut(lightness, a * middle, b * middle)) inside = middle;
    else outside = middle;
  }
  return oklabToHex(lightness, a * inside, b * inside);
}

/** How far apart two colours look, as their distance in OKLab. */
export function deltaEOK(one: string, other: string): number {
  const [l1, a1, b1] = hexToOklab(one);
  const [l2, a2, b2] = hexToOklab(other);
  return Math.hypot(l1 - l2, a1 - a2, b1 - b2);
}

/** WCAG 2 contrast, 1 to 21. */
export function contrastRatio(one: string, other: string): number {
  const [first, second] = [luminance(one), luminance(other)];
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05);
}

/** Perceived lightness contrast; negative for light text on a dark background. */
export function apcaContrast(foreground: string, background: string): number {
  const [text, ground] = [luminance(foreground), luminance(background)];
  return ground >= text
    ? (ground ** 0.56 - text ** 0.57) * 114
    : -(ground ** 0.65 - text ** 0.62) * 114;
}

export function mixColors(from: string, to: string, share: number): string {
  const target = channels(to);
  const mixed = channels(from).map(
    (value, index) => value + ((target[index] ?? 0) - value) * share,
  );
  return channelsToHex(mixed);
}

export function withAlpha(color: string, alpha: number): string {
  const [red, green, blue] = channels(color);
  const shortened = Math.round(clamp(alpha, 0, 1) * 10_000) / 10_000;
  return `rgba(${red}, ${green}, ${blue}, ${shortened})`;
}

/** The preferred colour when it can be read on the background, else black or white. */
export function readableColorOn(background: string, preferred: string, minimum = 4.5): string {
  if (contrastRatio(preferred, background) >= minimum) return preferred;
  return contrastRatio(WHITE, background) >= contrastRatio(BLACK, background) ? WHITE : BLACK;
}

/**
 * The foreground itself when it can be read on the background, else the nearest lightness of it
 * that can, else less chroma, else black or white.
 */
export function adjustForContrast(foreground: string, background: string, minimum: number): string {
  const passes = (color: string) => contrastRatio(color, background) >= minimum;
  if (passes(foreground)) return foreground;

  const { l, c, h } = hexToOklch(foreground);
  let nearest: string | undefined;
  let nearestDistance = Number.POSITIVE_INFINITY;
  for (let step = 0; step <= 100; step++) {
    const distance = Math.abs(step / 100 - l);
    if (distance >= nearestDistance) continue;
    const candidate = gamutMapOklch({ l: step / 100, c, h });
    if (!passes(candidate)) continue;
    nearest = candidate;
    nearestDistance = distance;
  }
  if (nearest) return nearest;

  for (let step = 0; step <= 100; step++) {
    const candidate = gamutMapOklch({ l, c: (c * (100 - step)) / 100, h });
    if (passes(candidate)) return candidate;
  }
  return readableColorOn(background, foreground, minimum);
}

export function asOpaqueHex(text: string | undefined): string | null {
  const color = text?.trim().toLowerCase();
  return color && /^#[0-9a-f]{6}$/.test(color) ? color : null;
}

const RGBA = /^rgba\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(0|1|1\.0+|0?\.\d+)\s*\)$/i;

export function parseTokenColor(text: string | undefined): { oklch: Oklch; alpha?: number } | null {
  const opaque = asOpaqueHex(text);
  if (opaque) return { oklch: hexToOklch(opaque) };
  const parts = RGBA.exec(text?.trim() ?? '')
    ?.slice(1)
    .map(Number);
  const alpha = parts?.pop();
  if (!parts || alpha === undefined) return null;
  return { oklch: hexToOklch(channelsToHex(parts)), alpha };
}

export function isAchromatic({ c }: Oklch): boolean {
  return c < ACHROMATIC_CHROMA;
}

/** Adds up the numbers, except for alpha, where the last one counts. */
export function sumDeltas(...deltas: (OklchDelta | undefined)[]): OklchDelta {
  const sum: OklchDelta = {};
  for (const delta of deltas) {
    if (!delta) continue;
    if (delta.dL !== undefined) sum.dL = (sum.dL ?? 0) + delta.dL;
    if (delta.dC !== undefined) sum.dC = (sum.dC ?? 0) + delta.dC;
    if (delta.dH !== undefined) sum.dH = (sum.dH ?? 0) + delta.dH;
    if (delta.alpha !== undefined) sum.alpha = delta.alpha;
  }
  return sum;
}

export function applyOklchDelta(color: Oklch, { dL = 0, dC = 0, dH = 0 }: OklchDelta): Oklch {
  const l = color.l + dL;
  return {
    l: clamp(l, l < color.l ? LIGHTNESS_FLOOR : 0, 1),
    c: Math.max(0, color.c + dC),
    h: normalizeHue(color.h + dH),
  };
}

/** A brand colour that is too dark to darken turns lighter instead. */
export function applyBrandDelta(color: Oklch, delta: OklchDelta): Oklch {
  const { dL = 0 } = delta;
  const endsTooDark = dL < 0 && color.l > LIGHTNESS_FLOOR && color.l + dL < LIGHTNESS_FLOOR;
  return applyOklchDelta(color, endsTooDark ? { ...delta, dL: -dL } : delta);
}

export function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}

export function normalizeHue(degrees: number): number {
  const hue = ((degrees % 360) + 360) % 360;
  // Adding 360 to a tiny negative angle rounds to 360 itself.
  return hue === 360 ? 0 : hue;
}

function channels(hex: string): Triple {
  const value = Number.parseInt(hex.slice(1), 16);
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

function channelsToHex([red = 0, green = 0, blue = 0]: readonly number[]): string {
  const value = (toByte(red) << 16) | (toByte(green) << 8) | toByte(blue);
  return `#${value.toString(16).padStart(6, '0')}`;
}

function toByte(channel: number): number {
  return clamp(Math.round(channel), 0, 255);
}

function hexToLinear(hex: string): Triple {
  const [red, green, blue] = channels(hex);
  return [toLinear(red / 255), toLinear(green / 255), toLinear(blue / 255)];
}

function toLinear(value: number): number {
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}

function fromLinear(value: number): number {
  return value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055;
}

function luminance(hex: string): number {
  const [red, green, blue] = hexToLinear(hex);
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function hexToOklab(hex: string): Triple {
  const [red, green, blue] = hexToLinear(hex);
  const l = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
  const m = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
  const s = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ];
}

function oklabToHex(lightness: number, a: number, b: number): string {
  const l = longCone(lightness, a, b);
  const m = mediumCone(lightness, a, b);
  const s = shortCone(lightness, a, b);
  const linear = [linearRed(l, m, s), linearGreen(l, m, s), linearBlue(l, m, s)];
  return channelsToHex(linear.map((value) => fromLinear(clamp(value, 0, 1)) * 255));
}

/** Called tens of thousands of times per theme, so it must not allocate. */
function isInGamut(lightness: number, a: number, b: number): boolean {
  const l = longCone(lightness, a, b);
  const m = mediumCone(lightness, a, b);
  const s = shortCone(lightness, a, b);
  return (
    isChannel(linearRed(l, m, s)) &&
    isChannel(linearGreen(l, m, s)) &&
    isChannel(linearBlue(l, m, s))
  );
}

/** Tolerates rounding errors of the conversion. */
function isChannel(value: number): boolean {
  return value >= -1e-6 && value <= 1 + 1e-6;
}

function longCone(lightness: number, a: number, b: number): number {
  return cube(lightness + 0.3963377774 * a + 0.2158037573 * b);
}

function mediumCone(lightness: number, a: number, b: number): number {
  return cube(lightness - 0.1055613458 * a - 0.0638541728 * b);
}

function shortCone(lightness: number, a: number, b: number): number {
  return cube(lightness - 0.0894841775 * a - 1.291485548 * b);
}

function cube(value: number): number {
  return value * value * value;
}

function linearRed(l: number, m: number, s: number): number {
  return 4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s;
}

function linearGreen(l: number, m: number, s: number): number {
  return -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s;
}

function linearBlue(l: number, m: number, s: number): number {
  return -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s;
}
