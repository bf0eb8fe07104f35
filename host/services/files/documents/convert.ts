import { openArchive } from './archive.ts';
import { convertSheets } from './sheets.ts';
import { convertSlides } from './slides.ts';

/**
 * Converts an office document to HTML. Fails for the older binary formats, unless the file is
 * really a newer document.
 */
export async function convertDocument(type: string, content: Buffer): Promise<string> {
  const archive = await openArchive(content);
  if (type.startsWith('xls')) return convertSheets(archive);
  if (type.startsWith('ppt')) return convertSlides(archive);
  await archive.verify();
  // Only text documents need this package, the largest of all.
  const { convertToHtml } = await import('mammoth');
  return (await convertToHtml({ buffer: content })).value;
}
