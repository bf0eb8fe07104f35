import { PreviewLimits } from '#bridge/preview-limits.ts';
import { type Archive, openArchive } from '#documents/archive.ts';
import { DRAWINGS } from '#documents/drawings.ts';
import { readSheets } from '#documents/sheets.ts';
import { readSlides, type SlidePart } from '#documents/slides.ts';
import { chosenIn, isHidden, openWordDocument } from '#documents/word-document.ts';
import {
  childrenOf,
  findAllInside,
  findInside,
  writeXml,
  type XmlElement,
} from '#documents/xml.ts';
import { mediaType } from '../media-type.ts';
import { asSpan, STRUCK, toHtml, toTable } from './html.ts';

/** For a whole workbook, since the page shows all of its sheets at once. */
const MAXIMUM_CELLS = 100_000;
/** As much as these cells take, and more than any slide has. */
const MAXIMUM_XML_BYTES = 4 * 1024 * 1024;
/** Browsers can't show other formats, such as Windows metafiles. */
const SHOWN_PICTURES = /^image\/(png|jpeg|gif|webp|bmp|svg\+xml)$/;
/**
 * Lists whose numbers are part of their text, unlike those of footnotes, which have ids; and items that only
 * hold deeper ones.
 */
const UNMARKED = /<ol>(?!<li id=)|<li>(?=<[ou]l>)/g;
/** The converter drops these with all that is in them: fields, words with readings or a direction, equations, ovals. */
const WRAPPERS = new Set(['fldSimple', 'ruby', 'rubyBase', 'bdo', 'dir', 'oMathPara', 'oval']);
/** Previews drop these tags, which change the meaning of a text, and the boxes of forms. */
const SHOWN_OTHERWISE: [RegExp, string][] = [
  [/<s>/g, STRUCK],
  [/<sup>/g, asSpan('vertical-align: super; font-size: smaller')],
  [/<sub>/g, asSpan('vertical-align: sub; font-size: smaller')],
  [/<\/(s|sup|sub)>/g, '</span>'],
  [/<input type="checkbox" checked="checked" \/>/g, '☒'],
  [/<input type="checkbox" \/>/g, '☐'],
];

/**
 * Converts an office document to HTML. Fails for the older binary formats, unless the file is
 * really a newer document. Numbers and dates are shown as usual in the locale, and `drawings` in place of what has no
 * text.
 */
export async function convertDocument(
  type: string,
  content: Buffer,
  locale = 'en-US',
  drawings = DRAWINGS,
): Promise<string> {
  if (type.startsWith('doc')) return convertText(await openArchive(content));
  const archive = await openArchive(content, MAXIMUM_XML_BYTES);
  return type.startsWith('xls') ? convertSheets(archive, locale) : convertSlides(archive, drawings);
}

async function convertText(archive: Archive): Promise<string> {
  const { name, read } = await openWordDocument(archive);
  const shown = shownOf(await read());
  const text = Buffer.from(shown.map(writeXml).join(''));
  const file = {
    exists: archive.has,
    async read(part: string, encoding?: BufferEncoding) {
      const content = part === name ? text : await archive.read(part);
      return encoding ? content.toString(encoding) : content;
    },
  };
  // Only text documents need this package, the largest of all.
  const { convertToHtml } = await import('mammoth');
  // Its types don't know that it also takes a file that is open.
  const given: unknown = { file };
  const { value } = await convertToHtml(given as Parameters<typeof convertToHtml>[0]);
  return SHOWN_OTHERWISE.reduce(
    (html, [tag, shown]) => html.replace(tag, shown),
    value.replace(UNMARKED, (tag) => tag.replace('>', ' style="list-style: none">')),
  );
}

/** Returns what the converter understands of an element that the page shows. */
function shownOf(element: XmlElement): XmlElement[] {
  const { name } = element;
  if (name === 'rt' || (name === 'r' && isHidden(element))) return [];
  const children = element.children.flatMap(shownOf);
  if (WRAPPERS.has(name)) return children;
  const shown = { ...element, children };
  const list = name === 'fldChar' && findInside(shown, 'ddList');
  if (list) {
    const tag = shown.tag.replace(name, 't');
    return [shown, { name: 't', tag, attributes: {}, children: [], text: chosenIn(list) }];
  }
  // It knows text boxes only as older programs write them.
  if (name === 'drawing') {
    const boxes = findAllInside(shown, 'txbxContent');
    const tag = shown.tag.replace(name, 'pict');
    return [boxes.length > 0 ? { ...shown, tag, children: boxes } : shown];
  }
  if (name !== 'AlternateContent' || findInside(childrenOf(shown, 'Fallback')[0], 'txbxContent')) {
    return [shown];
  }
  const [newer] = childrenOf(shown, 'Choice');
  return newer && findInside(newer, 'txbxContent') ? newer.children : [shown];
}

async function convertSheets(archive: Archive, locale: string): Promise<string> {
  const sheets = await readSheets(archive, {
    visibleOnly: true,
    mostCells: MAXIMUM_CELLS,
    locale,
  });
  return sheets
    .map(({ name, rows }) => `<h2>${toHtml(name)}</h2>\n${toTable(rows.map(({ cells }) => cells))}`)
    .join('\n');
}

async function convertSlides(archive: Archive, drawings: typeof DRAWINGS): Promise<string> {
  let pictureBytesLeft: number = PreviewLimits.imageBytes;

  async function convertPicture(name: string): Promise<string> {
    const inWords = `<p>${toHtml(drawings.picture)}</p>`;
    if (!archive.has(name) || !SHOWN_PICTURES.test(mediaType(name))) return inWords;
    const content = await archive.read(name);
    pictureBytesLeft -= content.length;
    if (pictureBytesLeft < 0) return inWords;
    return `<p><img src="data:${mediaType(name)};base64,${content.toString('base64')}" alt=""></p>`;
  }

  async function convertPart(part: SlidePart): Promise<string> {
    if (part.kind === 'picture') return convertPicture(part.name);
    if (part.kind === 'table') return toTable(part.rows);
    if (part.kind === 'drawing') return `<p>${toHtml(drawings[part.name])}</p>`;
    if (part.kind !== 'text') return '';
    const tag = part.isTitle ? 'h2' : 'p';
    return part.paragraphs.map((text) => `<${tag}>${toHtml(text)}</${tag}>`).join('');
  }

  const slides: string[] = [];
  for (const { parts } of await readSlides(archive)) {
    const converted: string[] = [];
    for (const part of parts) converted.push(await convertPart(part));
    slides.push(`<div>${converted.join('')}</div>`);
  }
  return slides.join('\n');
}
