/*
 * Checks decoding in two rounds: first without a locale, then with the locale whose usual encoding
 * the bytes are in.
 */
import { expect, test } from 'vitest';
import { decodeText, recognizeText } from './decode-text.ts';

// The damaged text stays UTF-8 because its two whole special letters outnumber the one broken
// byte. In the older text all four special bytes are broken, so a Windows encoding is tried
// instead.
test.each([
  ['UTF-8', Buffer.from('Grüße für 5 €'), 'Grüße für 5 €'],
  ['UTF-8 with a mark', Buffer.from('\uFEFFGrüße'), 'Grüße'],
  ['UTF-8 that was cut', Buffer.from('Grüße').subarray(0, 3), 'Gr'],
  ['damaged UTF-8', Buffer.concat([Buffer.from('Grüße '), Buffer.of(0xff)]), 'Grüße \uFFFD'],
  ['UTF-8 about a damaged letter', Buffer.from('M\uFFFDnchen'), 'M\uFFFDnchen'],
  ['UTF-16', Buffer.from('\uFEFFGrüße', 'utf16le'), 'Grüße'],
  ['big-endian UTF-16', Buffer.from('\uFEFFGrüße', 'utf16le').swap16(), 'Grüße'],
  ['an older encoding', Buffer.from('Gr\xfc\xdfe f\xfcr 5 \x80', 'latin1'), 'Grüße für 5 €'],
])('text in %s', (_, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
});

/** What programs on Windows store there, by the locale of the system. */
const TABLES = {
  'ru-RU': ['Дата;Имя\n1 мая;Пётр', 'c4e0f2e03bc8ecff0a3120ece0ff3bcfb8f2f0'],
  'ja-JP': ['日付;品名\n5;PDFデータ', '93fa95743b956996bc0a353b5044468366815b835e'],
  'ko-KR': ['날짜;이름\n5;Excel 표', 'b3afc2a53bc0ccb8a70a353b457863656c20c7a5'],
  'zh-CN': ['日期;名称\n5;Excel表', 'c8d5c6da3bc3fbb3c60a353b457863656cb1ed'],
  'th-TH': ['ชื่อ;พ.ศ. 2569', 'aad7e8cd3bbe2ec82e2032353639'],
  'cs-CZ': ['Příjmení;Částka', '50f8ed6a6d656eed3bc8e173746b61'],
};

test.each(Object.entries(TABLES))(
  'a table of a system in %s, and a German one there',
  (locale, [text, hex = '']) => {
    expect(recognizeText(Buffer.from(hex, 'hex'), {}, locale).text).toBe(text);
    // Latin-1 writes each code as one byte, so \x80 becomes the byte that windows-1252 reads as
    // the euro sign. The locale's encoding is tried first, and windows-1252 takes over if that
    // result makes no sense.
    const german = Buffer.from('Gr\xf6\xdfe;St\xfcck;5 \x80;\xd6l f\xfcr M\xe4rz', 'latin1');
    expect(recognizeText(german, {}, locale).text).toBe('Größe;Stück;5 €;Öl für März');
  },
);
