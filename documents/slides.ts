import type { Archive } from './archive.ts';
import { readEquation } from './equations.ts';
import { raise, strike } from './text-looks.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

const PRESENTATION = 'ppt/presentation.xml';

/** Something on a slide. Its texts have line breaks where the slide has them. */
export type SlidePart =
  | { kind: 'text'; isTitle: boolean; paragraphs: string[] }
  | { kind: 'table'; rows: string[][] }
  /** `name` is that of its file in the archive. */
  | { kind: 'picture'; name: string }
  | { kind: 'drawing'; name: 'chart' | 'diagram' }
  /** What only the speaker sees. */
  | { kind: 'notes'; paragraphs: string[] };

export interface Slide {
  /** Whether it is left out when the slides are shown. */
  isHidden: boolean;
  parts: SlidePart[];
}

/** Reads what is on the slides, in presentation order. */
export async function readSlides(archive: Archive): Promise<Slide[]> {
  const { root } = await archive.readXml(PRESENTATION);
  const relations = await archive.relations(PRESENTATION);
  const slides: Slide[] = [];
  for (const reference of childrenOf(findInside(root, 'sldIdLst'), 'sldId')) {
    const name = relations.get(relationOf(reference)) ?? '';
    const { root: slide } = await archive.readXml(name);
    const files = await archive.relations(name);
    const shapes = readShapes(findInside(slide, 'spTree'), files);
    slides.push({
      isHidden: ['0', 'false'].includes(slide.attributes.show ?? ''),
      parts: [...shapes, ...(await readNotes(archive, name))],
    });
  }
  return slides;
}

/** Reads what is drawn on a slide, or on a sheet. `files` has the names of pictures, by reference id. */
export function readShapes(tree: XmlElement | undefined, files = new Map<string, string>()) {
  return shapesOf(tree).flatMap((shape) => readShape(shape, files));
}

async function readNotes(archive: Archive, slide: string): Promise<SlidePart[]> {
  const [name] = await archive.related(slide, 'notesSlide');
  if (name === undefined) return [];
  const { root } = await archive.readXml(name);
  // The page with the notes also shows the slide, and its number.
  const paragraphs = shapesOf(findInside(root, 'spTree'))
    .filter((shape) => findInside(shape, 'ph')?.attributes.type === 'body')
    .flatMap(readParagraphs)
    .filter(Boolean);
  return paragraphs.length > 0 ? [{ kind: 'notes', paragraphs }] : [];
}

/** Shapes may be in nested groups. Newer ones have a second version for older programs. */
function shapesOf(tree: XmlElement | undefined): XmlElement[] {
  return (
    tree?.children.flatMap((shape) => {
      if (shape.name === 'grpSp') return shapesOf(shape);
      return shape.name === 'AlternateContent' ? shapesOf(childrenOf(shape, 'Choice')[0]) : shape;
    }) ?? []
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
  const kind = findInside(shape, 'graphicData')?.attributes.uri ?? '';
  const [drawing] = /chart|diagram/.exec(kind) ?? [];
  if (drawing) return [{ kind: 'drawing', name: drawing as 'chart' | 'diagram' }];
  const picture = shape.name === 'pic' && findInside(shape, 'blip');
  if (!picture) return [];
  return [{ kind: 'picture', name: files.get(relationOf(picture, 'embed')) ?? '' }];
}

function readParagraphs(shape: XmlElement): string[] {
  return childrenOf(findInside(shape, 'txBody'), 'p').map((paragraph) => {
    const texts: string[] = [];
    for (const run of paragraph.children) {
      const text = readRun(run, texts.at(-1));
      if (text) texts.push(text);
    }
    return texts.join('');
  });
}

function readRun(run: XmlElement, before = ''): string {
  if (run.name === 'br') return '\n';
  if (run.name === 'm') return readEquation(run, before);
  const text = childrenOf(run, 't')[0]?.text ?? '';
  const looks = childrenOf(run, 'rPr')[0]?.attributes ?? {};
  const shown = Number(looks.baseline) > 0 ? raise(text) : text;
  return (looks.strike ?? 'noStrike') === 'noStrike' ? shown : strike(shown);
}
