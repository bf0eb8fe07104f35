/*
 * Turns a document into plain text, choosing the reader by the extension of the path and not by
 * the content. Pages, slides and sheets each get a heading line, and table cells are parted by
 * tabs. The libraries for PDF and Word files are imported only when such a file comes.
 */
import { extname } from 'node:path';
import { openArchive } from '#documents/archive.ts';
import { readSheets } from '#documents/sheets.ts';
import { readSlides, type SlidePart } from '#documents/slides.ts';

/** Returns the text of an office document or a PDF, or null for any other file. */
export async function readDocument(path: string, bytes: Buffer): Promise<string | null> {
  switch (extname(path).toLowerCase()) {
    case '.pdf':
      return (await readPages(bytes))
        .map((text, index) => `--- Page ${index + 1}\n${text}`)
        .join('\n');
    case '.docx': {
      // Mammoth gets the bytes and not the opened archive, so this check has to finish before it
      // starts.
      await (await openArchive(bytes)).verify();
      const { extractRawText } = await import('mammoth');
      // Mammoth ends each paragraph with two line breaks, so empty paragraphs pile up: four breaks
      // in a row become two.
      return (await extractRawText({ buffer: bytes })).value.replace(/\n{3,}/g, '\n\n');
    }
    case '.pptx': {
      const slides = await readSlides(await openArchive(bytes));
      return slides
        .map((parts, index) => [`--- Slide ${index + 1}`, ...parts.flatMap(linesOf)].join('\n'))
        .join('\n');
    }
    case '.xlsx': {
      const sheets = await readSheets(await openArchive(bytes));
      return sheets
        .map(({ name, rows }) => [`--- Sheet ${name}`, ...rows.map(withTabs)].join('\n'))
        .join('\n');
    }
    default:
      return null;
  }
}

async function readPages(bytes: Buffer): Promise<string[]> {
  const { extractText, getDocumentProxy } = await import('unpdf');
  // Without decoding any pictures, which would take minutes for a long scan.
  const how = { maxImageSize: 1, verbosity: 0 };
  const document = await getDocumentProxy(new Uint8Array(bytes), how);
  const { text: pages } = await extractText(document, { mergePages: false });
  for (const [index, text] of pages.entries()) {
    if (text.trim()) continue;
    // Pages count from 1, the texts from 0. An empty operator list means a blank page, which keeps
    // its empty text.
    const { fnArray: drawn } = await (await document.getPage(index + 1)).getOperatorList();
    if (drawn.length > 0) pages[index] = '(This page is a picture without text.)';
  }
  return pages;
}

function linesOf(part: SlidePart): string[] {
  // A slide with only pictures still gets its heading.
  if (part.kind === 'picture') return [];
  return part.kind === 'table' ? part.rows.map(withTabs) : part.paragraphs;
}

function withTabs(cells: string[]): string {
  return cells.join('\t');
}
