import { openArchive } from './archive.ts';
import { convertSheets } from './sheets.ts';
import { convertSlides } from './slides.ts';

/**
 * An office document as HTML. The older types fail here, unless a newer document hides behind the
 * name.
 */
export async function convertDocument(type: string, content: Buffer): Promise<string> {
  const archive = await openArchive(content);
  if (type.startsWith('xls')) return convertSheets(archive);
  if (type.startsWith('ppt')) return convertSlides(archive);
  await archive.verify();
  // The largest package of all, and only letters need it.
  const { convertToHtml } = await import('mammoth');
  return (await convertToHtml({ buffer: content })).value;
}
