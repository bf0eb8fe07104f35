/*
 * Turns the bytes of a PDF into the text of its pages and, for a single page, also finds the
 * pictures drawn on it. Both exported functions open the document anew and read pages in ascending
 * order, because the columns that come out of one page go into the layout of the next. For the
 * pictures, the page's drawing operations are replayed to learn where each one lands. Text and
 * pictures pass through the same viewport matrix at scale 1, so their positions are comparable.
 */
import type { getDocumentProxy } from 'unpdf';
import { type Column, layOut, type Piece } from './page-layout.ts';
import { type Drawn, joinPictures, type Matrix } from './page-picture.ts';

type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;
type Page = Awaited<ReturnType<Pdf['getPage']>>;

/** More would need more memory than a document is worth. */
const MOST_PIXELS = 100_000_000;
/** A table of more pages names its columns again. */
const PAGES_BEFORE = 20;

/** Returns the text of each page. Null stands for one that is a picture. */
export async function readPdf(bytes: Buffer): Promise<(string | null)[]> {
  // Without decoding any pictures, which would take minutes for a long scan.
  const pdf = await open(bytes, 1);
  const pages: (string | null)[] = [];
  let columns: Column[] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    const { text, ...read } = await readText(page, columns);
    columns = read.columns;
    // The operations are fetched only for a page without text. A blank page has none, so it yields
    // its empty text instead of null.
    const isPicture = !text.trim() && (await page.getOperatorList()).fnArray.length > 0;
    pages.push(isPicture ? null : text);
  }
  return pages;
}

/** Returns the text of a page, and what it shows if that is a scan. */
export async function readPdfPage(
  bytes: Buffer,
  number: number,
): Promise<{ text: string; picture: Buffer | null }> {
  const pdf = await open(bytes, MOST_PIXELS);
  if (number > pdf.numPages) throw new Error(`The document has only ${pdf.numPages} pages.`);
  const page = await pdf.getPage(number);
  const drawn = await findPictures(page);
  const { width, height } = page.getViewport({ scale: 1 });
  let columns: Column[] = [];
  // Page 25 is prepared by pages 5 to 24, page 3 by pages 1 and 2. Their text is dropped.
  for (let before = Math.max(1, number - PAGES_BEFORE); before < number; before++) {
    columns = (await readText(await pdf.getPage(before), columns)).columns;
  }
  const { text } = await readText(page, columns);
  return { text, picture: await joinPictures(drawn, width * height) };
}

async function open(bytes: Buffer, maxImageSize: number): Promise<Pdf> {
  const { getDocumentProxy } = await import('unpdf');
  // PDF.js wants a plain Uint8Array, not a Buffer. The copy also keeps the caller's bytes intact
  // if the library hands its own to a worker.
  return getDocumentProxy(new Uint8Array(bytes), { maxImageSize, verbosity: 0 });
}

/** See `layOut`. */
async function readText(page: Page, columns: Column[]): Promise<ReturnType<typeof layOut>> {
  const { transform } = page.getViewport({ scale: 1 });
  const { items } = await page.getTextContent();
  return layOut(
    items.flatMap((item): Piece[] => {
      if (!('str' in item)) return [];
      // PDF measures y upwards, the viewport downwards. With the matrix [1, 0, 0, -1, 0, 792], an
      // item at (72, 700) lands at (72, 92).
      const [, , , , x, y] = multiply(transform, item.transform);
      const { str: text, width, height, hasEOL: endsLine, dir } = item;
      return [{ text, x, y, width, height, endsLine, isRtl: dir === 'rtl' }];
    }),
    columns,
  );
}

async function findPictures(page: Page): Promise<Drawn[]> {
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const { fnArray, argsArray } = await page.getOperatorList();
  const found: Drawn[] = [];
  const earlier: Matrix[] = [];
  let place = page.getViewport({ scale: 1 }).transform as Matrix;
  for (const [index, operation] of fnArray.entries()) {
    const given = argsArray[index] ?? [];
    // A form saves the matrix just as an explicit save does. This must come before the form's own
    // matrix is applied below, or its end would restore the wrong place.
    if (operation === OPS.save || operation === OPS.paintFormXObjectBegin) earlier.push(place);
    if (operation === OPS.restore || operation === OPS.paintFormXObjectEnd) {
      // A restore without a matching save changes nothing.
      place = earlier.pop() ?? place;
    }
    if (operation === OPS.transform) place = multiply(place, given);
    if (operation === OPS.paintFormXObjectBegin && given[0]) place = multiply(place, given[0]);
    const isMask = operation === OPS.paintImageMaskXObject;
    if (!isMask && operation !== OPS.paintImageXObject && operation !== OPS.paintInlineImageXObject)
      continue;
    const [named] = given;
    const name = isMask ? named.data : named;
    // A string is the key of an object that PDF.js stores separately. Otherwise the argument
    // itself holds the pixels.
    const picture = typeof name === 'string' ? await pictureOf(page, name) : named;
    if (picture?.data) found.push({ ...picture, place, isMask });
  }
  return found;
}

function pictureOf(page: Page, name: string): Promise<Omit<Drawn, 'place' | 'isMask'> | null> {
  // Objects whose names start with "g_" are shared between pages. The callback makes `get` wait
  // until the object has arrived.
  const objects = name.startsWith('g_') ? page.commonObjs : page.objs;
  return new Promise((resolve) => objects.get(name, resolve));
}

/** Returns the matrix that does what `inner` does, and then what `outer` does. */
function multiply(outer: ArrayLike<number>, inner: ArrayLike<number>): Matrix {
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = Array.from(outer);
  const [g = 1, h = 0, i = 0, j = 1, k = 0, l = 0] = Array.from(inner);
  return [
    a * g + c * h,
    b * g + d * h,
    a * i + c * j,
    b * i + d * j,
    a * k + c * l + e,
    b * k + d * l + f,
  ];
}
