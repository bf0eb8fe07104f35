import type { Archive } from './archive.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

const PRESENTATION = 'ppt/presentation.xml';

/** Something on a slide. Its texts have line breaks where the slide has them. */
export type SlidePart =
  | { kind: 'text'; isTitle: boolean; paragraphs: string[] }
  | { kind: 'table'; rows: string[][] }
  /** `name` is that of its file in the archive. */
  | { kind: 'picture'; name: string };

/** Reads the texts, tables and pictures of all slides, in presentation order. */
export async function readSlides(archive: Archive): Promise<SlidePart[][]> {
  const { root } = await archive.readXml(PRESENTATION);
  const relations = await archive.relations(PRESENTATION);
  const slides: SlidePart[][] = [];
  for (const reference of childrenOf(findInside(root, 'sldIdLst'), 'sldId')) {
    const name = relations.get(relationOf(reference)) ?? '';
    const { root: slide } = await archive.readXml(name);
    const files = await archive.relations(name);
    slides.push(shapesOf(findInside(slide, 'spTree')).flatMap((shape) => readShape(shape, files)));
  }
  return slides;
}

/** Shapes may be in nested groups. */
function shapesOf(tree: XmlElement | undefined): XmlElement[] {
  return (
    tree?.children.flatMap((shape) => (shape.name === 'grpSp' ? shapesOf(shape) : shape)) ?? []
  );
}

function readShape(shape: XmlElement, files: Map<string, string>): SlidePart[] {
  if (shape.name === 'sp') {
    const role = findInside(shape, 'ph')?.attributes.type ?? '';
    const isTitle = ['title', 'ctrTitle'].includes(role);
    return [{ kind: 'text', isTitle, paragraphs: readParagraphs(shape).filter(Boolean) }];
  }
  const table = shape.name === 'graphicFrame' && findInside(shape, 'tbl');
  if (table) {
    const readCell = (cell: XmlElement) => readParagraphs(cell).join('\n');
    const rows = childrenOf(table, 'tr').map((row) => childrenOf(row, 'tc').map(readCell));
    return [{ kind: 'table', rows }];
  }
  const picture = shape.name === 'pic' && findInside(shape, 'blip');
  if (!picture) return [];
  return [{ kind: 'picture', name: files.get(relationOf(picture, 'embed')) ?? '' }];
}

function readParagraphs(shape: XmlElement): string[] {
  return childrenOf(findInside(shape, 'txBody'), 'p').map((paragraph) =>
    paragraph.children
      .map((run) => (run.name === 'br' ? '\n' : (childrenOf(run, 't')[0]?.text ?? '')))
      .join(''),
  );
}
