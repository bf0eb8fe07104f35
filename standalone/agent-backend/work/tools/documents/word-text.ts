import { hex } from 'dingbat-to-unicode';
import type { Archive } from '#documents/archive.ts';
import { DRAWINGS } from '#documents/drawings.ts';
import { writeListNumber } from '#documents/list-numbers.ts';
import { hide, raise, strike } from '#documents/text-looks.ts';
import {
  chosenIn,
  isHidden,
  openWordDocument,
  type WordDocument,
} from '#documents/word-document.ts';
import {
  attributeOf,
  childrenOf,
  findAllInside,
  findInside,
  isOn,
  relationOf,
  type XmlElement,
} from '#documents/xml.ts';
import { onOneLine, quoteBriefly } from '../shorten.ts';

/** Deleted text, the instructions of fields, looks, and phonetic guides. */
const NO_TEXT = new Set([
  'del',
  'moveFrom',
  'instrText',
  'pPr',
  'rPr',
  'tblPr',
  'trPr',
  'tcPr',
  'rt',
]);
/** More columns than this are a mistake in the document. */
const MOST_COLUMNS = 63;
/** Fewer lines in a cell are a longer text, such as an address. */
const LINES_OF_TABLE = 3;
const AMOUNT = /^[^\p{L}]*\d[^\p{L}]*$/u;
/** The first and last cells of a table may be empty, so its tabs stay. */
const AROUND = /^\n+|\n+$/g;
const SIGNS = new Map([
  ['tab', '\t'],
  ['ptab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['noBreakHyphen', '-'],
  ['blip', DRAWINGS.picture],
  ['imagedata', DRAWINGS.picture],
  ['chart', DRAWINGS.chart],
  ['relIds', DRAWINGS.diagram],
]);

/** Returns all that a Word document says, each of its parts under a heading. */
export async function readWordText(archive: Archive): Promise<string> {
  const document = await openWordDocument(archive);
  const root = await document.read();
  const comments = await readComments(archive, document, root);
  const notes = [
    ...(await readNotes(archive, document, root, 'footnote')),
    ...(await readNotes(archive, document, root, 'endnote')),
  ];
  const body = textOf(findInside(root, 'body'));
  const [headers, footers] = await Promise.all(
    ['header', 'footer'].map((kind) => readEdges(archive, document, root, kind)),
  );
  return [
    ...describeChanges(root),
    ...(headers ?? []).map((text) => `--- Header\n${text}`),
    headers?.length || footers?.length ? `--- Text\n${body}` : body,
    ...notes,
    ...comments,
    ...(footers ?? []).map((text) => `--- Footer\n${text}`),
  ].join('\n');
}

/** A draft looks like a final text otherwise. */
function describeChanges(root: XmlElement): string[] {
  const kinds = Object.entries({ insertion: 'ins', deletion: 'del', move: 'moveTo' });
  const counts = kinds.flatMap(([kind, name]) => {
    // The others are about the ends of paragraphs, and rows of tables.
    const count = findAllInside(root, name).filter((change) => findInside(change, 'r')).length;
    return count > 0 ? `${count} ${kind}${count === 1 ? '' : 's'}` : [];
  });
  return counts.length > 0
    ? [`(Tracked changes: ${counts.join(', ')}. This is the text with all of them accepted.)`]
    : [];
}

/** Returns the different headers or footers that the pages show. */
async function readEdges(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
  kind: string,
): Promise<string[]> {
  const relations = await archive.relations(name);
  const sections = findAllInside(document, 'sectPr');
  const settings = archive.has('word/settings.xml')
    ? (await archive.readXml('word/settings.xml')).root
    : undefined;
  const isShown = ({ attributes }: XmlElement) => {
    const type = Object.entries(attributes).find(([key]) => /(^|:)type$/.test(key))?.[1];
    if (type === 'first') return sections.some((section) => isOn(findInside(section, 'titlePg')));
    return type !== 'even' || isOn(findInside(settings, 'evenAndOddHeaders'));
  };
  const parts = sections
    .flatMap((section) => childrenOf(section, `${kind}Reference`))
    .filter(isShown)
    .map((reference) => relations.get(relationOf(reference)) ?? '')
    .filter(archive.has);
  const texts = await Promise.all(
    [...new Set(parts)].map(async (part) => textOf(await read(part))),
  );
  return [...new Set(texts)].filter(Boolean);
}

/** Returns the notes under their heading, and puts their marks into the text. */
async function readNotes(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
  kind: 'footnote' | 'endnote',
): Promise<string[]> {
  const [part] = await archive.related(name, `${kind}s`);
  if (part === undefined) return [];
  const notes = new Map(
    childrenOf(await read(part), kind).map((note) => [attributeOf(note, 'id'), note]),
  );
  let count = 0;
  const lines = findVisible(document, `${kind}Reference`).map((reference) => {
    const note = textOf(notes.get(attributeOf(reference, 'id')));
    // Its author has chosen another mark, which is part of both texts.
    if (attributeOf(reference, 'customMarkFollows')) return note;
    count += 1;
    const mark = `[${writeListNumber(count, kind === 'endnote' ? 'lowerRoman' : 'decimal')}]`;
    Object.assign(reference, { name: 't', text: mark });
    return `${mark} ${note.trim()}`;
  });
  const title = kind === 'footnote' ? 'Footnotes' : 'Endnotes';
  return lines.length > 0 ? [`--- ${title}`, ...lines] : [];
}

async function readComments(
  archive: Archive,
  { name, read }: WordDocument,
  document: XmlElement,
): Promise<string[]> {
  const [part] = await archive.related(name, 'comments');
  if (part === undefined) return [];
  const passages = readCommented(document);
  const lines = childrenOf(await read(part), 'comment').map((comment) => {
    const passage = passages.get(attributeOf(comment, 'id'))?.trim();
    const author = attributeOf(comment, 'author') || 'Somebody';
    return `${author}${passage ? ` on ${quoteBriefly(passage)}` : ''}: ${textOf(comment).trim()}`;
  });
  return lines.length > 0 ? ['--- Comments', ...lines] : [];
}

/** Returns the passages to which comments belong, by the ids of these. */
function readCommented(document: XmlElement): Map<string | undefined, string> {
  const passages = new Map<string | undefined, string>();
  const open = new Set<string | undefined>();
  const read = (element: XmlElement) => {
    for (const child of visible(element)) {
      if (child.name === 'commentRangeStart') open.add(attributeOf(child, 'id'));
      if (child.name === 'commentRangeEnd') open.delete(attributeOf(child, 'id'));
      const text = child.name === 't' ? child.text : '';
      for (const id of open) passages.set(id, (passages.get(id) ?? '') + text);
      read(child);
    }
  };
  read(document);
  return passages;
}

function findVisible(element: XmlElement, name: string): XmlElement[] {
  return visible(element).flatMap((child) =>
    child.name === name ? child : findVisible(child, name),
  );
}

/** Returns the text of a part of a Word document, with one line for each row of a table. */
function textOf(element: XmlElement | undefined): string {
  return readBlocks(element)
    .join('')
    .replace(/\n{3,}/g, '\n\n')
    .replace(AROUND, '');
}

/** Returns paragraphs and tables, each with the line breaks at its end. */
function readBlocks(element: XmlElement | undefined): string[] {
  return visible(element).flatMap((child) => {
    if (child.name === 'p') return `${readParagraph(child)}\n\n`;
    if (child.name === 'tbl') return `${readTable(child)}\n\n`;
    return readBlocks(child);
  });
}

/** Text boxes are in a paragraph, and have some of their own. */
function readParagraph(element: XmlElement): string {
  return visible(element)
    .map((child) => {
      if (child.name === 't') return child.text;
      if (child.name === 'sym') return readSymbol(child);
      if (child.name === 'ffData') return readChoice(child);
      if (child.name === 'txbxContent') return `\n${readBlocks(child).join('')}`;
      if (child.name === 'r') return readRun(child);
      return SIGNS.get(child.name) ?? readParagraph(child);
    })
    .join('');
}

function readRun(run: XmlElement): string {
  const [looks] = childrenOf(run, 'rPr');
  const isRaised = attributeOf(childrenOf(looks, 'vertAlign')[0]) === 'superscript';
  const text = isRaised ? raise(readParagraph(run)) : readParagraph(run);
  const shown = isOn(childrenOf(looks, 'strike')[0]) ? strike(text) : text;
  return isHidden(run) ? hide(shown) : shown;
}

/** Forms have boxes to tick that are letters of a font with symbols. */
function readSymbol(element: XmlElement): string {
  const letter = attributeOf(element, 'char') ?? '';
  // Word adds F000 to the letters of such fonts.
  const known = hex(attributeOf(element, 'font') ?? '', letter.replace(/^F0/i, ''));
  return known?.string ?? String.fromCharCode(Number.parseInt(letter, 16) || 0x20);
}

/** Older forms have boxes to tick, and lists to choose from, whose state is no text. */
function readChoice(field: XmlElement): string {
  const [box] = childrenOf(field, 'checkBox');
  if (box) return isOn(findInside(box, 'checked') ?? findInside(box, 'default')) ? '☒' : '☐';
  const [list] = childrenOf(field, 'ddList');
  return list ? chosenIn(list) : '';
}

/** Newer parts of a document have a second version for older programs. */
function visible(element: XmlElement | undefined): XmlElement[] {
  const children = element?.children.filter(({ name }) => !NO_TEXT.has(name)) ?? [];
  return element?.name === 'AlternateContent' ? children.slice(0, 1) : children;
}

function readTable(table: XmlElement): string {
  const rows = rowsOf(table);
  const lines = rows.map((row) => {
    const whole = readRow(row);
    const cells = whole.map((cell) => cell.replace(AROUND, ''));
    // Whoever sets paragraphs side by side, as in a letter's head, has only one row.
    const isHead = rows.length === 1 && cells.some((cell) => cell.includes('\n'));
    // The rows of a table in a cell need lines of their own.
    if (isHead || findInside(row, 'tbl')) return cells.filter(Boolean).join('\n');
    return (readRowsOfLines(whole) ?? [cells])
      .map((line) => line.map(onOneLine).join('\t'))
      .join('\n');
  });
  return lines.join('\n');
}

/** In some rows, each label has its amount on the same line of another cell. Returns null for other rows. */
function readRowsOfLines(cells: string[]): string[][] | null {
  const lists = cells.map((cell) => cell.trimEnd().replaceAll('\n\n', '\n').split('\n'));
  const [first, ...others] = lists.filter((list) => list.length > 1);
  const isAligned = others.every((list) => list.length === first?.length);
  const lines = others.flat().filter((line) => line.trim());
  const hasAmounts = lines.filter((line) => AMOUNT.test(line)).length > lines.length / 2;
  if (!first || first.length < LINES_OF_TABLE || !isAligned || !hasAmounts) return null;
  return first.map((_, line) => lists.map((list) => list[line] ?? ''));
}

/** Rows and cells may be in elements that only mark them. */
function rowsOf(element: XmlElement, name = 'tr'): XmlElement[] {
  return visible(element).flatMap((child) => {
    if (child.name === name) return findInside(propertiesOf(child), 'del') ? [] : child;
    return ['tbl', 'p'].includes(child.name) ? [] : rowsOf(child, name);
  });
}

const propertiesOf = (element: XmlElement) =>
  element.children.find(({ name }) => name === 'trPr' || name === 'tcPr');

/** Returns a text for each column, also for those that a wide cell covers. */
function readRow(row: XmlElement): string[] {
  const count = (element: XmlElement, name: string) =>
    Number(Object.values(findInside(propertiesOf(element), name)?.attributes ?? {})[0] ?? 0);
  const empty = (length: number) =>
    Array.from({ length: Math.min(Math.max(length, 0), MOST_COLUMNS) }, () => '');
  return [
    ...empty(count(row, 'gridBefore')),
    ...rowsOf(row, 'tc').flatMap((cell) => [
      readBlocks(cell).join(''),
      ...empty(count(cell, 'gridSpan') - 1),
    ]),
  ];
}
