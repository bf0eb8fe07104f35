/*
 * Checks the colour conversions by examples, including a full turn of hue and a grey, and by a
 * round trip.
 */
import { expect, test } from 'vitest';
import { hexToHsv, hsvToHex, normalizeHexColor } from './hsv.ts';

test.each([
  [' AABBCC ', '#aabbcc'],
  ['#aAbB01', '#aabb01'],
  ['abc', null],
  ['##aabbcc', null],
  ['aabbccd', null],
  ['aabbcg', null],
])('%j is the colour %j', (text, color) => {
  expect(normalizeHexColor(text)).toBe(color);
});

test.each([
  [0, 1, 1, '#ff0000'],
  [360, 1, 1, '#ff0000'],
  [120, 1, 1, '#00ff00'],
  [240, 0.5, 0.5, '#404080'],
  [90, 0, 1, '#ffffff'],
])('hue %f, saturation %f and value %f make %s', (hue, saturation, value, color) => {
  expect(hsvToHex(hue, saturation, value)).toBe(color);
});

// The step of 997 samples 16,828 colours across the whole range and varies all three channels;
// padding turns 3e5 into #0003e5.
test('a colour is the same after conversion to HSV and back', () => {
  for (let color = 0; color <= 0xffffff; color += 997) {
    const hex = `#${color.toString(16).padStart(6, '0')}`;
    expect(hsvToHex(...hexToHsv(hex))).toBe(hex);
  }
});
