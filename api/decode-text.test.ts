import { expect, test } from 'vitest';
import { decodeText } from './decode-text.ts';

test.each([
  ['UTF-8', Buffer.from('Grüße für 5 €'), 'Grüße für 5 €'],
  ['UTF-8 with a mark', Buffer.from('\uFEFFGrüße'), 'Grüße'],
  ['UTF-8 that was cut', Buffer.from('Grüße').subarray(0, 3), 'Gr'],
  ['damaged UTF-8', Buffer.concat([Buffer.from('Grüße '), Buffer.of(0xff)]), 'Grüße \uFFFD'],
  ['UTF-16', Buffer.from('\uFEFFGrüße', 'utf16le'), 'Grüße'],
  ['big-endian UTF-16', Buffer.from('\uFEFFGrüße', 'utf16le').swap16(), 'Grüße'],
  ['an older encoding', Buffer.from('Gr\xfc\xdfe f\xfcr 5 \x80', 'latin1'), 'Grüße für 5 €'],
])('text in %s', (_, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
});
