import { type Annotation, type Entry, entryOf, withEntries } from './pdf-forms.ts';
import { type Column, layOut } from './pdf-layout.ts';
import { settleRaised } from './pdf-raised-letters.ts';
import type { Piece } from './pdf-reading-order.ts';
import {
  findPictures,
  isPicture,
  joinPictures,
  LEAST_PART,
  multiply,
  type Page,
  type Pdf,
} from './pdf-scans.ts';

/** More would need more memory than a document is worth. */
const MOST_PIXELS = 100_000_000;
/** A table of more pages names its columns again. */
const PAGES_BEFORE = 20;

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
