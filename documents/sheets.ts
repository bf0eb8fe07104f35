import type { Archive } from './archive.ts';
import { collectFormulas, columnNumber } from './formulas.ts';
import { createNumberWriter, type NumberLook } from './number-formats.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

/** Stands for cells, rows and texts that were left out. */
const MORE = '…';
/** Longer gaps between rows are shortened. */
const LONGEST_GAP = 100;

export interface Sheet {
  name: string;
  rows: Row[];
}

interface Row {
  /** Rows that only stand for others have none. */
  number?: number;
  cells: string[];
}

interface Reading extends NumberLook {
  /** Leaves out the sheets that spreadsheet programs hide. */
  visibleOnly?: boolean;
  /** Adds formulas to their results. */
  withFormulas?: boolean;
  /** In all sheets together. */
  mostCells?: number;
}

interface Workbook {
  /** Shared texts that cells refer to by number. */
  strings: string[];
  writeNumber(value: number, style: number): string;
}

/** Reads the sheets of a workbook in their order. */
export async function readSheets(
  archive: Archive,
  {
    visibleOnly = false,
    withFormulas = false,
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
    strings: childrenOf(strings, 'si').map(readText),
    writeNumber: await createNumberWriter(styles, ['1', 'true'].includes(date1904 ?? ''), look),
  };

  const sheets: Sheet[] = [];
  let cellsLeft = mostCells;
  for (const sheet of childrenOf(findInside(root, 'sheets'), 'sheet')) {
    if (visibleOnly && /hidden/i.test(sheet.attributes.state ?? '')) continue;
    const name = relations.get(relationOf(sheet)) ?? '';
    // A sheet may contain only a chart.
    if (!name.includes('worksheets/') || !archive.has(name)) continue;
    const { root: content, isWhole } = await archive.readXml(name);
    const rows: Row[] = [];
    const formulas = withFormulas ? collectFormulas() : undefined;
    let hasMore = !isWhole;
    let last = 0;
    for (const row of childrenOf(findInside(content, 'sheetData'), 'row')) {
      const number = Number(row.attributes.r) || last + 1;
      const cells = readRow(row, workbook, (...cell) => formulas?.add(number, ...cell));
      const gap = fillGap(number - last - 1);
      last = number;
      cellsLeft -= gap.length + cells.length;
      if (cellsLeft < 0) {
        hasMore = true;
        break;
      }
      rows.push(...gap, { number, cells: cells.length > 0 ? cells : [''] });
    }
    formulas?.write();
    if (hasMore) rows.push({ cells: [MORE] });
    sheets.push({ name: sheet.attributes.name ?? '', rows });
  }
  return sheets;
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
  const { t: type = 'n', s: style } = cell.attributes;
  if (type === 'inlineStr') return readText(findInside(cell, 'is'));
  const value = childrenOf(cell, 'v')[0]?.text ?? '';
  if (type === 's') return workbook.strings[Number(value)] ?? MORE;
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  if (type !== 'n') return value;
  if (value !== '') return workbook.writeNumber(Number(value), Number(style));
  // Only a spreadsheet program can calculate what no other has yet.
  const formula = childrenOf(cell, 'f')[0]?.text;
  return formula ? `=${formula}` : '';
}

/** Joins a text's formatted runs. Leaves out phonetic guides, which aren't part of it. */
function readText(element: XmlElement | undefined): string {
  const runs = element?.children.filter(({ name }) => name === 't' || name === 'r') ?? [];
  return runs.map((run) => (run.name === 't' ? run.text : readText(run))).join('');
}
