import type { Archive } from './archive.ts';
import { DRAWINGS } from './drawings.ts';
import { lettersOf } from './formulas.ts';
import { readShapes, type SlidePart } from './slides.ts';
import { childrenOf, findInside, type XmlElement } from './xml.ts';

/** Something that stands at a cell without being its value. */
export interface Addition {
  /** Such as "B7". */
  cell: string;
  text: string;
}

/** Newer programs write it into the note that older ones show in place of a conversation. */
const OLDER_VERSION = /^\[Threaded comment\]/;

/** Returns the notes, pictures, charts and text boxes of a sheet. `readText` returns a text with several looks. */
export async function readAdditions(
  archive: Archive,
  sheet: string,
  readText: (element: XmlElement | undefined) => string,
): Promise<Addition[]> {
  const readParts = async (kind: string) => {
    const names = await archive.related(sheet, kind);
    return Promise.all(names.map(async (name) => (await archive.readXml(name)).root));
  };
  const notes = (await readParts('comments'))
    .flatMap((part) => childrenOf(findInside(part, 'commentList'), 'comment'))
    .map((note) => ({ note, text: readText(findInside(note, 'text')) }))
    .filter(({ text }) => !OLDER_VERSION.test(text));
  const conversations = (await readParts('threadedComment'))
    .flatMap((part) => childrenOf(part, 'threadedComment'))
    .map((note) => ({ note, text: findInside(note, 'text')?.text ?? '' }));
  const drawn = (await readParts('drawing')).flatMap(({ children }) => children);
  return [
    ...[...notes, ...conversations].map(({ note, text }) => ({
      cell: note.attributes.ref ?? '',
      text: text.trim() && `(note: ${asOneLine(text)})`,
    })),
    ...drawn.map((anchor) => ({
      cell: placeOf(findInside(anchor, 'from')),
      text: readShapes(anchor).map(describe).filter(Boolean).join(' '),
    })),
  ].filter(({ text }) => text);
}

function placeOf(from: XmlElement | undefined): string {
  const count = (name: string) => Number(findInside(from, name)?.text ?? 0);
  return lettersOf(count('col') + 1) + (count('row') + 1);
}

function describe(part: SlidePart): string {
  if (part.kind === 'text') {
    const text = asOneLine(part.paragraphs.join(' '));
    return text && `(text box: ${text})`;
  }
  if (part.kind === 'drawing') return DRAWINGS[part.name];
  return part.kind === 'picture' ? DRAWINGS.picture : '';
}

const asOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
