import { extname } from 'node:path';
import { openArchive } from '#documents/archive.ts';
import { DRAWINGS } from '#documents/drawings.ts';
import { readSheets, type Sheet } from '#documents/sheets.ts';
import { readSlides, type SlidePart } from '#documents/slides.ts';
import { markHidden, markStruck } from '#documents/text-looks.ts';
import { readMail } from './mail-text.ts';
import { readPdf, readPdfPage } from './pdf-pages.ts';
import { readWordText } from './word-text.ts';

/** What a document says, or one of its pages. */
export interface DocumentContent {
  text: string;
  /** A JPEG of the page, if it is a scan. */
  picture?: Uint8Array;
  /** The files that a mail came with. */
  attached?: { name: string; content: Uint8Array }[];
}

/**
 * Reads an office document, a saved mail, or a PDF, of which it can be a single page. Returns null for
 * any other file.
 */
export async function readDocument(
  path: string,
  bytes: Buffer,
  page?: number,
): Promise<DocumentContent | null> {
  switch (extname(path).toLowerCase()) {
    case '.pdf':
      return page === undefined ? readPages(bytes) : readPage(bytes, page);
    case '.docx':
    case '.docm': {
      const text = await readWordText(await openArchive(bytes));
      return { text: withStrikes(markHidden(text, '(hidden: ', ')')) };
    }
    case '.pptx':
    case '.pptm': {
      const slides = await readSlides(await openArchive(bytes));
      const texts = slides.map(({ isHidden, parts }, index) => {
        const title = `--- Slide ${index + 1}${isHidden ? ' (hidden)' : ''}`;
        return [title, ...parts.flatMap(linesOf)].join('\n');
      });
      return { text: withStrikes(texts.join('\n')) };
    }
    case '.xlsx':
    case '.xlsm': {
      const sheets = await readSheets(await openArchive(bytes), { withAdditions: true });
      const texts = sheets.map((sheet) =>
        [titleOf(sheet), ...sheet.rows.flatMap(withNumber)].join('\n'),
      );
      return { text: withStrikes(texts.join('\n')) };
    }
    case '.eml':
      return readMail(bytes);
    default:
      return null;
  }
}

/** Web pages read like this, too. */
const withStrikes = (text: string) => markStruck(text, '~~', '~~');

async function readPages(bytes: Buffer): Promise<DocumentContent> {
  const pages = await readPdf(bytes);
  // Whoever opens a scanned letter wants to see it.
  if (pages.length === 1 && pages[0]?.isPicture) return readPage(bytes, 1);
  const texts = pages.map(({ text, isPicture }, index) => {
    const title = `--- Page ${index + 1}`;
    if (!isPicture) return `${title}\n${text}`;
    const kind = text.trim() ? 'The rest is a picture' : 'A picture without text';
    const hint = `(${kind}. read_file shows it with page ${index + 1}.)`;
    return [title, text.trim(), hint].filter(Boolean).join('\n');
  });
  return { text: texts.join('\n') };
}

async function readPage(bytes: Buffer, number: number): Promise<DocumentContent> {
  const { text, picture } = await readPdfPage(bytes, number);
  const lines = [`--- Page ${number}`, text.trimEnd()].filter(Boolean);
  if (picture) return { text: [...lines, '(Its picture follows.)'].join('\n'), picture };
  if (!text.trim()) lines.push("(Nothing on it can be read. If it isn't blank, use a command.)");
  return { text: lines.join('\n') };
}

function linesOf(part: SlidePart): string[] {
  switch (part.kind) {
    case 'text':
      return part.paragraphs;
    case 'table':
      return part.rows.map(withTabs);
    case 'drawing':
      return [DRAWINGS[part.name]];
    case 'notes':
      return ['--- Speaker notes', ...part.paragraphs];
    case 'picture':
      return [DRAWINGS.picture];
  }
}

function titleOf({ name, isHidden, rows }: Sheet): string {
  const hiddenRows = rows.filter((row) => row.isHidden && row.cells.some(Boolean)).length;
  const remarks = [
    isHidden && 'a hidden sheet',
    hiddenRows > 0 && `${hiddenRows} hidden row${hiddenRows === 1 ? '' : 's'}`,
  ].filter(Boolean);
  return `--- Sheet ${name}${remarks.length > 0 ? ` (${remarks.join(', ')})` : ''}`;
}

/**
 * Whoever changes a sheet needs its own numbers, here without a space, which would cost models a token in each row.
 * Rows without any text are left out.
 */
function withNumber({ number, isHidden, cells }: Sheet['rows'][number]): string[] {
  if (number === undefined || !cells.some(Boolean)) return [];
  return [withTabs([`${isHidden ? 'hidden' : 'row'}${number}`, ...cells])];
}

function withTabs(cells: string[]): string {
  return cells.join('\t');
}
