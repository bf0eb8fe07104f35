/*
 * Checks the way from kept text to CSS declarations. One colour that isn't `#` and six hex digits
 * discards the whole record, including its valid mode, just as broken JSON or null does.
 */
import { expect, test } from 'vitest';
import { firstPaintStyle, parseFirstPaint } from './first-paint.ts';

test.each([
  [
    '{"mode":"dark","light":"#faf7f6","dark":"#101010"}',
    'dark; background: light-dark(#faf7f6, #101010)',
  ],
  [
    '{"mode":"system","light":"#ffffff","dark":"#000000"}',
    'light dark; background: light-dark(#ffffff, #000000)',
  ],
  [
    '{"mode":"dark","light":"red</style>","dark":"#000000"}',
    'light; background: light-dark(#faf7f6, #1f1f1f)',
  ],
  ['{', 'light; background: light-dark(#faf7f6, #1f1f1f)'],
  [null, 'light; background: light-dark(#faf7f6, #1f1f1f)'],
])('%s', (kept, style) => {
  expect(firstPaintStyle(parseFirstPaint(kept))).toBe(`color-scheme: ${style}`);
});
