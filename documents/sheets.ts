import type { Archive } from './archive.ts';
import { collectFormulas, columnNumber } from './formulas.ts';
import { createNumberWriter, type NumberLook } from './number-formats.ts';
import { type Addition, readAdditions } from './sheet-additions.ts';
import { raise, strike } from './text-looks.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

/** Stands for cells, rows and texts that were left out. */
const MORE = '…';
/** Longer gaps between rows are shortened. */
const LONGEST_GAP = 100;
/** Spreadsheet programs have no more. */
const MOST_COLUMNS = 16_384;

export interface Sheet {
  name: string;
  isHidden: boolean;
  rows: Row[];
}

interface Row {
  /** Rows that only stand for others have none. */
  number?: number;
  isHidden?: boolean;
  cells: string[];
}

interface Reading extends NumberLook {
  /** Leaves out the sheets, rows and columns that spreadsheet programs hide. */
  visibleOnly?: boolean;
  /** Adds formulas to their results, and what else belongs to a cell. */
  withAdditions?: boolean;
  /** In all sheets together. */
  mostCells?: number;
}

interface Workbook {
  /** Shared texts that cells refer to by number. */
  strings: { element: XmlElement; text: string }[];
  writeNumber(value: number, style: number): string;
  /** Whether cells with the style of this number are struck out. */
  struckStyles: boolean[];
}

/** Reads the sheets of a workbook in their order. */
export async function readSheets(
  archive: Archive,
  {
    visibleOnly = false,
    withAdditions = false,
    mostCells = Number.POSITIVE_INFINITY,
    ...look
  }: Reading = {},
): Promise<Sheet[]> {
  const { root } = await archive.readXml('xl/workbook.xml');
  const relations = await archive.relations('xl/workbook.xml');
  const readPart = async (name: string) =>
    archive.has(name) ? (await archive.readXml(name)).root : undefined;
  const strings = await readPart('xl/sharedStrings.xml');
  const styles = await readPart('xl/styles.xml');
  const { date1904 } = findInside(root, 'workbookPr')?.attributes ?? {};
  const workbook: Workbook = {
    strings: childrenOf(strings, 'si').map((element) => ({ element, text: readText(element) })),
    writeNumber: await createNumberWriter(styles, isSet(date1904), look),
    struckStyles: findStruckStyles(styles),
  };

  const sheets: Sheet[] = [];
  let cellsLeft = mostCells;
  for (const sheet of childrenOf(findInside(root, 'sheets'), 'sheet')) {
    const isHidden = /hidden/i.test(sheet.attributes.state ?? '');
    if (visibleOnly && isHidden) continue;
    const name = relations.get(relationOf(sheet)) ?? '';
    // A sheet may contain only a chart.
    if (!name.includes('worksheets/') || !archive.has(name)) continue;
    const { root: content, isWhole } = await archive.readXml(name);
    const hiddenColumns = findHiddenColumns(content);
    const formulas = withAdditions ? collectFormulas() : undefined;
    const { rows, hasMore } = readRows(content, cellsLeft, (row, number) => {
      if (visibleOnly && isSet(row.attributes.hidden)) return null;
      const cells = readRow(row, workbook, (...cell) => formulas?.add(number, ...cell));
      return visibleOnly ? cells.filter((_, column) => !hiddenColumns.has(column)) : cells;
    });
    cellsLeft -= rows.reduce((sum, { cells }) => sum + cells.length, 0);
    formulas?.write();
    if (withAdditions) {
      for (const addition of await readAdditions(archive, name, readText)) add(addition, rows);
      markColumns(hiddenColumns, rows);
    }
    if (hasMore || !isWhole) rows.push({ cells: [MORE] });
    sheets.push({ name: sheet.attributes.name ?? '', isHidden, rows });
  }
  return sheets;
}

/** `read` returns the cells of a row, or null if it is left out. */
function readRows(
  sheet: XmlElement,
  mostCells: number,
  read: (row: XmlElement, number: number) => string[] | null,
): { rows: Row[]; hasMore: boolean } {
  const rows: Row[] = [];
  let cellsLeft = mostCells;
  let last = 0;
  for (const row of childrenOf(findInside(sheet, 'sheetData'), 'row')) {
    const number = Number(row.attributes.r) || last + 1;
    const cells = read(row, number);
    const gap = fillGap(number - last - 1);
    last = number;
    cellsLeft -= gap.length + (cells?.length ?? 0);
    if (cellsLeft < 0) return { rows, hasMore: true };
    rows.push(...gap);
    if (!cells) continue;
    const isHidden = isSet(row.attributes.hidden);
    rows.push({ number, isHidden, cells: cells.length > 0 ? cells : [''] });
  }
  return { rows, hasMore: false };
}

const isSet = (attribute: string | undefined) => attribute === '1' || attribute === 'true';

/** The number of the first column is 0. */
function findHiddenColumns(sheet: XmlElement): Set<number> {
  const hidden = childrenOf(findInside(sheet, 'cols'), 'col').filter(({ attributes }) =>
    isSet(attributes.hidden),
  );
  return new Set(
    hidden.flatMap(({ attributes }) => {
      const [first, last] = [Number(attributes.min), Number(attributes.max)];
      const length = Math.min(last, MOST_COLUMNS) - first + 1;
      return Array.from({ length: Math.max(length, 0) }, (_, index) => first - 1 + index);
    }),
  );
}

/** Says at the top of each hidden column that it is one. */
function markColumns(columns: Set<number>, rows: Row[]): void {
  for (const column of columns) {
    const top = rows.find(({ cells }) => cells[column]);
    if (top) top.cells[column] += ' (hidden column)';
  }
}

/** Puts something beside the value of its cell. The file may lack that cell, or its row. */
function add({ cell, text }: Addition, rows: Row[]): void {
  const column = columnOf(cell);
  if (column === null) return;
  const number = Number(/\d+$/.exec(cell));
  let row = rows.find((one) => one.number === number);
  if (!row) {
    row = { number, cells: [] };
    const next = rows.findIndex((one) => (one.number ?? 0) > number);
    rows.splice(next < 0 ? rows.length : next, 0, row);
  }
  while (row.cells.length <= column) row.cells.push('');
  row.cells[column] = [row.cells[column], text].filter(Boolean).join(' ');
}

/** Returns rows in place of the empty ones that were left out of the file. */
function fillGap(length: number): Row[] {
  if (length > LONGEST_GAP) return [{ cells: [MORE] }];
  return Array.from({ length: Math.max(length, 0) }, () => ({ cells: [''] }));
}

function readRow(
  row: XmlElement,
  workbook: Workbook,
  notice: (cell: XmlElement, column: number, cells: string[]) => void,
): string[] {
  const cells: string[] = [];
  for (const cell of childrenOf(row, 'c')) {
    const column = columnOf(cell.attributes.r) ?? cells.length;
    // Empty cells are left out of the file.
    while (cells.length < column) cells.push('');
    cells[column] = readCell(cell, workbook);
    notice(cell, column, cells);
  }
  return cells;
}

/** Reads a reference such as "AB12". No program uses more than three letters. */
function columnOf(place = ''): number | null {
  const letters = /^[A-Z]{1,3}(?=\d)/.exec(place)?.[0];
  return letters ? columnNumber(letters) - 1 : null;
}

function readCell(cell: XmlElement, workbook: Workbook): string {
  const isCellStruck = workbook.struckStyles[Number(cell.attributes.s ?? 0)] ?? false;
  const value = childrenOf(cell, 'v')[0]?.text ?? '';
  const { t: type = 'n' } = cell.attributes;
  if (type === 'inlineStr') return readText(findInside(cell, 'is'), isCellStruck);
  if (type === 's') {
    const shared = workbook.strings[Number(value)];
    if (!shared) return MORE;
    return isCellStruck ? readText(shared.element, true) : shared.text;
  }
  const text = readValue(cell, value, workbook);
  return isCellStruck ? strike(text) : text;
}

function readValue(cell: XmlElement, value: string, workbook: Workbook): string {
  const { t: type = 'n', s: style } = cell.attributes;
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  if (type !== 'n') return value;
  if (value !== '') return workbook.writeNumber(Number(value), Number(style));
  // Only a spreadsheet program can calculate what no other has yet.
  const formula = childrenOf(cell, 'f')[0]?.text;
  return formula ? `=${formula}` : '';
}

/**
 * Joins a text's formatted runs, of which only those without looks of their own look like their cell. Leaves out
 * phonetic guides, which aren't part of it.
 */
function readText(element: XmlElement | undefined, isCellStruck = false): string {
  const runs = element?.children.filter(({ name }) => name === 't' || name === 'r') ?? [];
  return runs
    .map((run) => {
      const [looks] = childrenOf(run, 'rPr');
      const isRaised = childrenOf(looks, 'vertAlign')[0]?.attributes.val === 'superscript';
      const written = run.name === 't' ? run.text : readText(run);
      const text = isRaised ? raise(written) : written;
      return (looks ? isStruck(looks) : isCellStruck) ? strike(text) : text;
    })
    .join('');
}

function findStruckStyles(styles: XmlElement | undefined): boolean[] {
  const fonts = childrenOf(findInside(styles, 'fonts'), 'font').map(isStruck);
  return childrenOf(findInside(styles, 'cellXfs'), 'xf').map(
    ({ attributes }) => fonts[Number(attributes.fontId)] ?? false,
  );
}

function isStruck(look: XmlElement | undefined): boolean {
  const [setting] = childrenOf(look, 'strike');
  return setting !== undefined && isSet(setting.attributes.val ?? '1');
}
