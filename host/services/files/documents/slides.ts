/*
 * Turns a presentation archive into one HTML string with a div for each slide. The slide list in
 * the presentation part sets the order; each reference leads through the relations to a slide
 * part, whose shapes become headings, paragraphs, tables or inline pictures. The slides share one
 * byte budget for pictures, so they are read one after another and earlier pictures are served
 * first.
 */
import { escapeHtml } from '#api/escape-html.ts';
import { PreviewLimits } from '#bridge/preview-limits.ts';
import { mediaType } from '../media-type.ts';
import type { Archive } from './archive.ts';
import { toTable } from './html.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

const PRESENTATION = 'ppt/presentation.xml';
/** Browsers can't show other formats, such as Windows metafiles. */
const SHOWN_PICTURES = /^image\/(png|jpeg|gif|webp|bmp|svg\+xml)$/;

/** Converts the texts, tables and pictures of all slides, in presentation order. */
export async function convertSlides(archive: Archive): Promise<string> {
  const { root } = await archive.readXml(PRESENTATION);
  const relations = await archive.relations(PRESENTATION);
  // Once a picture takes this below zero it stays there, so later pictures are left out too,
  // however small. With 10 bytes left, a picture of 12 gives -2, and one of 1 byte after it gives
  // -3.
  let pictureBytesLeft: number = PreviewLimits.imageBytes;

  async function readPicture(name: string): Promise<string> {
    // The caller passes an empty name when a picture has no known relation. Checking the type
    // before reading also keeps formats that aren't shown from using up the budget.
    if (!archive.has(name) || !SHOWN_PICTURES.test(mediaType(name))) return '';
    const content = await archive.read(name);
    pictureBytesLeft -= content.length;
    if (pictureBytesLeft < 0) return '';
    return `<p><img src="data:${mediaType(name)};base64,${content.toString('base64')}" alt=""></p>`;
  }

  const slides: string[] = [];
  for (const reference of childrenOf(findInside(root, 'sldIdLst'), 'sldId')) {
    const name = relations.get(relationOf(reference)) ?? '';
    const { root: slide } = await archive.readXml(name);
    const pictures = await archive.relations(name);
    const parts: string[] = [];
    for (const shape of shapesOf(findInside(slide, 'spTree'))) {
      if (shape.name === 'sp') parts.push(readShape(shape));
      const table = shape.name === 'graphicFrame' && findInside(shape, 'tbl');
      if (table) parts.push(readTable(table));
      const picture = shape.name === 'pic' && findInside(shape, 'blip');
      if (picture) parts.push(await readPicture(pictures.get(relationOf(picture, 'embed')) ?? ''));
    }
    slides.push(`<div>${parts.join('')}</div>`);
  }
  return slides.join('\n');
}

/** Shapes may be in nested groups. */
function shapesOf(tree: XmlElement | undefined): XmlElement[] {
  // A group is replaced by its content at the place where it stood, at any depth, so the order
  // within the slide is kept.
  return (
    tree?.children.flatMap((shape) => (shape.name === 'grpSp' ? shapesOf(shape) : shape)) ?? []
  );
}

function readShape(shape: XmlElement): string {
  // A shape that is no placeholder, or has no type, gets an empty role and so plain paragraphs.
  const role = findInside(shape, 'ph')?.attributes.type ?? '';
  const tag = ['title', 'ctrTitle'].includes(role) ? 'h2' : 'p';
  return childrenOf(findInside(shape, 'txBody'), 'p')
    .map(readParagraph)
    .filter((text) => text !== '')
    .map((text) => `<${tag}>${text}</${tag}>`)
    .join('');
}

function readTable(table: XmlElement): string {
  const readCell = (cell: XmlElement) =>
    childrenOf(findInside(cell, 'txBody'), 'p').map(readParagraph).join('<br>');
  return toTable(childrenOf(table, 'tr').map((row) => childrenOf(row, 'tc').map(readCell)));
}

function readParagraph(paragraph: XmlElement): string {
  // A line break is a sibling of the runs, not part of one. Children without a text element, such
  // as properties, add nothing.
  return paragraph.children
    .map((run) => (run.name === 'br' ? '<br>' : escapeHtml(childrenOf(run, 't')[0]?.text ?? '')))
    .join('');
}
