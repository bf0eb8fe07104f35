import { hex } from 'dingbat-to-unicode';
import { DRAWINGS } from '#documents/drawings.ts';
import { hide, raise, strike } from '#documents/text-looks.ts';
import { isHidden } from '#documents/word-document.ts';
import { attributeOf, childrenOf, findInside, isOn, type XmlElement } from '#documents/xml.ts';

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

/** Returns the text of a part of a Word document, with one line for each row of a table. */
export function textOf(element: XmlElement | undefined): string {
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
  const state = (element: XmlElement, name: string) =>
    findInside(element, name) ?? findInside(element, 'default');
  const [box] = childrenOf(field, 'checkBox');
  if (box) return isOn(state(box, 'checked')) ? '☒' : '☐';
  const [list] = childrenOf(field, 'ddList');
  if (!list) return '';
  const chosen = Number(attributeOf(state(list, 'result')) ?? 0);
  return attributeOf(childrenOf(list, 'listEntry')[chosen]) ?? '';
}

/** Newer parts of a document have a second version for older programs. */
export function visible(element: XmlElement | undefined): XmlElement[] {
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
      .map((line) => line.map(asOneLine).join('\t'))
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

const asOneLine = (cell: string) => cell.replace(/\s+/g, ' ').trim();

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
