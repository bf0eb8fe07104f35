import { extname } from 'node:path';
import { openArchive } from '#documents/archive.ts';
import { readSheets } from '#documents/sheets.ts';
import { readSlides, type SlidePart } from '#documents/slides.ts';

/** Returns the text of an office document or a PDF, or null for any other file. */
export async function readDocument(path: string, bytes: Buffer): Promise<string | null> {
  switch (extname(path).toLowerCase()) {
    case '.pdf': {
      const { extractText } = await import('unpdf');
      const { text } = await extractText(new Uint8Array(bytes), { mergePages: false });
      return text.map((page, index) => `--- Page ${index + 1}\n${page}`).join('\n');
    }
    case '.docx': {
      await (await openArchive(bytes)).verify();
      const { extractRawText } = await import('mammoth');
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

function linesOf(part: SlidePart): string[] {
  if (part.kind === 'picture') return [];
  return part.kind === 'table' ? part.rows.map(withTabs) : part.paragraphs;
}

function withTabs(cells: string[]): string {
  return cells.join('\t');
}
