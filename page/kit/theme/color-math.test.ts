import { expect, test } from 'vitest';
import {
  adjustForContrast,
  applyBrandDelta,
  applyOklchDelta,
  contrastRatio,
  deltaEOK,
  gamutMapOklch,
  hexToOklch,
  mixColors,
  parseTokenColor,
  readableColorOn,
  sumDeltas,
  withAlpha,
} from './color-math.ts';

test.each(['#000000', '#ffffff', '#ff0000', '#00ff00', '#0000ff', '#cc7d5e', '#1d1d1d'])(
  '%s survives the way to OKLCH and back',
  (color) => {
    expect(gamutMapOklch(hexToOklch(color))).toBe(color);
  },
);

test('a colour outside sRGB gives up chroma, and neither lightness nor hue', () => {
  const asked = { l: 0.7, c: 0.4, h: 150 };
  const mapped = hexToOklch(gamutMapOklch(asked));
  expect(mapped.c).toBeLessThan(0.25);
  expect(mapped.l).toBeCloseTo(asked.l, 2);
  expect(mapped.h).toBeCloseTo(asked.h, 0);
});

test('black on white is the greatest contrast, in either order', () => {
  expect(contrastRatio('#000000', '#ffffff')).toBeCloseTo(21);
  expect(contrastRatio('#ffffff', '#000000')).toBeCloseTo(21);
  expect(contrastRatio('#777777', '#ffffff')).toBeCloseTo(4.48, 2);
  expect(deltaEOK('#000000', '#ffffff')).toBeCloseTo(1, 4);
});

test('a mixed or translucent colour is written as it is read', () => {
  expect(mixColors('#000000', '#ffffff', 0.5)).toBe('#808080');
  expect(withAlpha('#0169cc', 0.123456)).toBe('rgba(1, 105, 204, 0.1235)');
  expect(parseTokenColor(withAlpha('#0169cc', 0.5))).toEqual({
    oklch: hexToOklch('#0169cc'),
    alpha: 0.5,
  });
});

test.each([
  ['RGBA( 300,0,0, .5 )', 0.5],
  ['rgba(1,2,3,1.00)', 1],
  ['rgba(1,2,3,2)', undefined],
  ['rgb(1,2,3)', undefined],
  ['#fff', undefined],
  ['', undefined],
])('%j has the alpha %s', (text, alpha) => {
  expect(parseTokenColor(text)?.alpha).toBe(alpha);
});

test.each([
  { on: '#ffffff', prefer: '#333333', gives: '#333333' },
  { on: '#ede1db', prefer: '#ffffff', gives: '#000000' },
  { on: '#222222', prefer: '#444444', gives: '#ffffff' },
])('on $on, $prefer becomes $gives', ({ on, prefer, gives }) => {
  expect(readableColorOn(on, prefer)).toBe(gives);
});

test.each([
  ['#ffffff', '#16a34a', 4.5],
  ['#ff0000', '#ff0000', 4.5],
  ['#0169cc', '#111111', 4.5],
  ['#ffff00', '#ffffff', 3],
  // No lightness at all reaches this; black and white come nearest.
  ['#808080', '#808080', 21],
] as const)('%s on %s is corrected to %d:1 where anything can be', (color, background, minimum) => {
  const best = Math.max(contrastRatio('#000000', background), contrastRatio('#ffffff', background));
  const ratio = contrastRatio(adjustForContrast(color, background, minimum), background);
  expect(ratio).toBeGreaterThanOrEqual(Math.min(minimum, best));
});

test('a colour that can be read already stays as it is', () => {
  expect(adjustForContrast('#0169cc', '#ffffff', 4.5)).toBe('#0169cc');
});

test('darkening stops before black, and lifts what was darker', () => {
  const grey = (l: number) => ({ l, c: 0, h: 0 });
  expect(applyOklchDelta(grey(0.1), { dL: -0.07 }).l).toBe(0.05);
  expect(applyOklchDelta(grey(0.02), { dL: -0.01 }).l).toBe(0.05);
  expect(applyOklchDelta(grey(0.02), {}).l).toBe(0.02);
  expect(applyBrandDelta(grey(0.1), { dL: -0.07 }).l).toBeCloseTo(0.17);
});

test('deltas add up, of alphas the last one holds', () => {
  const sum = sumDeltas({ dL: 0.1, alpha: 0.5 }, undefined, { dL: 0.2, dC: 0.01, alpha: 0.9 });
  expect(sum).toEqual({ dL: expect.closeTo(0.3), dC: 0.01, alpha: 0.9 });
});
