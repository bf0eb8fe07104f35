/*
 * Builds a small PDF by hand and checks what `readDocument` returns for a page with text, a page
 * with only a picture and a page that draws nothing.
 */
import { expect, test } from 'vitest';
import { readDocument } from './documents.ts';

/**
 * The length is in characters, which equals the bytes PDF counts only while the content is ASCII.
 */
const stream = (fields: string, content: string) =>
  `<< ${fields} /Length ${content.length} >>\nstream\n${content}\nendstream`;

/** A PDF document with a picture P and a font F. `pages` are the drawing commands of each page. */
function pdf(pages: string[]): Buffer {
  // Objects 1 to 4 are shared, then each page takes two numbers: the second page is object 7 and
  // its commands are object 8. A new shared object would shift both formulas.
  const ids = pages.map((_, index) => 5 + index * 2);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${ids.map((id) => `${id} 0 R`).join(' ')}] /Count ${pages.length} >>`,
    stream(
      '/Subtype /Image /Width 2 /Height 2 /ColorSpace /DeviceGray /BitsPerComponent 8',
      'abcd',
    ),
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ...pages.flatMap((commands, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents ${6 + index * 2} 0 R
        /Resources << /XObject << /P 3 0 R >> /Font << /F 4 0 R >> >> >>`,
      stream('', commands),
    ]),
  ];
  const numbered = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`);
  return Buffer.from(`%PDF-1.4\n${numbered.join('\n')}\ntrailer << /Root 1 0 R >>`);
}

test('scanned pages of a PDF are told from blank ones', async () => {
  const bytes = pdf(['BT /F 9 Tf (Tea) Tj ET', 'q 99 0 0 99 0 0 cm /P Do Q', '']);
  expect(await readDocument('letter.pdf', bytes)).toBe(
    '--- Page 1\nTea\n--- Page 2\n(This page is a picture without text.)\n--- Page 3\n',
  );
});
