import type { getDocumentProxy } from 'unpdf';
import { type Annotation, type Entry, entryOf, withEntries } from './pdf-forms.ts';
import { type Column, layOut } from './pdf-layout.ts';
import { settleRaised } from './pdf-raised-letters.ts';
import type { Piece } from './pdf-reading-order.ts';
import { type Drawn, joinPictures, type Matrix } from './pdf-scans.ts';

type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;
type Page = Awaited<ReturnType<Pdf['getPage']>>;

/** More would need more memory than a document is worth. */
const MOST_PIXELS = 100_000_000;
/** Pictures that cover less of a page are illustrations. */
const LEAST_PART = 0.5;
/** A table of more pages names its columns again. */
const PAGES_BEFORE = 20;
/** In characters. Longer texts are what the page says. */
const LONGEST_MARK = 100;

let characterMaps = {};

/** East Asian texts whose fonts a PDF only names can be read with the maps in this folder. */
export function provideCharacterMaps(folder: string): void {
  characterMaps = { cMapUrl: `${folder}/` };
}

interface PageText {
  text: string;
  /** Whether there is little text, but a picture with more of it. */
  isPicture: boolean;
}

/** Returns the text of each page. */
export async function readPdf(bytes: Buffer): Promise<PageText[]> {
  // Without decoding any pictures, which would take minutes for a long scan.
  const pdf = await open(bytes, 1);
  const pages: PageText[] = [];
  let columns: Column[] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number);
    const { text, printed, ...read } = await readText(page, columns);
    columns = read.columns;
    pages.push({ text, isPicture: await isPicture(page, printed.trim()) });
  }
  return pages;
}

/** Returns the text of a page, and what it shows if that is a scan or has no text. */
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
  for (let before = Math.max(1, number - PAGES_BEFORE); before < number; before++) {
    columns = (await readText(await pdf.getPage(before), columns)).columns;
  }
  const { text } = await readText(page, columns);
  // Without any text, a small one is what the page says.
  const least = text.trim() ? width * height * LEAST_PART : 0;
  return { text, picture: await joinPictures(drawn, least) };
}

/** Without it, Node 20 finds nothing of a page behind its first letters. Newer versions have it. */
function provideTransfer(): void {
  if ('transferToFixedLength' in ArrayBuffer.prototype) return;
  Object.defineProperty(ArrayBuffer.prototype, 'transferToFixedLength', {
    // It is only used to shorten.
    value(this: ArrayBuffer, length: number) {
      return this.slice(0, length);
    },
  });
}

async function open(bytes: Buffer, maxImageSize: number): Promise<Pdf> {
  provideTransfer();
  const { getDocumentProxy } = await import('unpdf');
  return getDocumentProxy(new Uint8Array(bytes), {
    ...characterMaps,
    maxImageSize,
    verbosity: 0,
  });
}

/** See `layOut`. `printed` is the text without what was entered into a form. */
async function readText(page: Page, columns: Column[]) {
  const viewport = page.getViewport({ scale: 1 });
  const { items } = await page.getTextContent();
  const pieces = items.flatMap((item): Piece[] => {
    if (!('str' in item)) return [];
    const [, , , , x, y] = multiply(viewport.transform, item.transform);
    const { str: text, width, height, hasEOL: endsLine, dir } = item;
    return [{ text, x, y, width, height, endsLine, isRtl: dir === 'rtl' }];
  });
  const annotations: (Annotation & { rect: number[] })[] = await page.getAnnotations();
  const entries = annotations.flatMap((field): Entry[] => {
    const text = entryOf(field);
    const [x = 0, y = 0, z = 0, w = 0] = viewport.convertToViewportRectangle(field.rect);
    const [left, right, top, bottom] = [
      Math.min(x, z),
      Math.max(x, z),
      Math.min(y, w),
      Math.max(y, w),
    ];
    return text === null ? [] : [{ text, left, right, top, bottom }];
  });
  const printed = pieces.map(({ text }) => text).join('');
  return { ...layOut(withEntries(settleRaised(pieces), entries), columns), printed };
}

/** Many programs for scans write their own name on each page. */
async function isPicture(page: Page, text: string): Promise<boolean> {
  if (text.length > LONGEST_MARK) return false;
  const steps = await readSteps(page);
  if (!text) return steps.length > 0;
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const { width, height } = page.getViewport({ scale: 1 });
  // A picture that isn't decoded has a place, but nothing is drawn there.
  return steps.some(({ operation, place: [a, b, c, d] }, index) => {
    const isSkipped = operation === OPS.transform && steps[index + 1]?.operation === OPS.restore;
    return isSkipped && Math.abs(a * d - b * c) >= width * height * LEAST_PART;
  });
}

async function findPictures(page: Page): Promise<Drawn[]> {
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const found: Drawn[] = [];
  for (const { operation, given, place } of await readSteps(page)) {
    const isMask = operation === OPS.paintImageMaskXObject;
    if (!isMask && operation !== OPS.paintImageXObject && operation !== OPS.paintInlineImageXObject)
      continue;
    const [named] = given;
    const name = isMask ? named.data : named;
    const picture = typeof name === 'string' ? await pictureOf(page, name) : named;
    if (picture?.data) found.push({ ...picture, place, isMask });
  }
  return found;
}

interface Step {
  operation: number;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has others
  given: any[];
  /** Where a picture would be drawn now. */
  place: Matrix;
}

/** Returns what is done to draw a page. */
async function readSteps(page: Page): Promise<Step[]> {
  const { OPS } = await (await import('unpdf')).getResolvedPDFJS();
  const { fnArray, argsArray } = await page.getOperatorList();
  const earlier: Matrix[] = [];
  let place = page.getViewport({ scale: 1 }).transform as Matrix;
  return fnArray.map((operation, index) => {
    const given = argsArray[index] ?? [];
    if (operation === OPS.save || operation === OPS.paintFormXObjectBegin) earlier.push(place);
    if (operation === OPS.restore || operation === OPS.paintFormXObjectEnd) {
      place = earlier.pop() ?? place;
    }
    if (operation === OPS.transform) place = multiply(place, given);
    if (operation === OPS.paintFormXObjectBegin && given[0]) place = multiply(place, given[0]);
    return { operation, given, place };
  });
}

function pictureOf(page: Page, name: string): Promise<Omit<Drawn, 'place' | 'isMask'> | null> {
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
