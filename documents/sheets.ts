import type { Archive } from './archive.ts';
import { childrenOf, findInside, relationOf, type XmlElement } from './xml.ts';

/** Stands for cells, rows and texts that were left out. */
const MORE = '…';

export interface Sheet {
  name: string;
  /** The cells as the user sees them. */
  rows: string[][];
}

interface Workbook {
  /** Shared texts that cells refer to by number. */
  strings: string[];
  /** Whether each cell style shows dates, by style number. */
  dateStyles: boolean[];
  /** Day 0 of the workbook's calendar, in milliseconds. */
  dayZero: number;
}

/** Reads the sheets of a workbook in their order, up to `mostCells` in all. */
export async function readSheets(
  archive: Archive,
  mostCells = Number.POSITIVE_INFINITY,
): Promise<Sheet[]> {
  const { root } = await archive.readXml('xl/workbook.xml');
  const relations = await archive.relations('xl/workbook.xml');
  const readPart = async (name: string) =>
    archive.has(name) ? (await archive.readXml(name)).root : undefined;
  const strings = await readPart('xl/sharedStrings.xml');
  const usesLateCalendar = ['1', 'true'].includes(
    findInside(root, 'workbookPr')?.attributes.date1904 ?? '',
  );
  const workbook: Workbook = {
    strings: childrenOf(strings, 'si').map(readText),
    dateStyles: readDateStyles(await readPart('xl/styles.xml')),
    dayZero: usesLateCalendar ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30),
  };

  const sheets: Sheet[] = [];
  let cellsLeft = mostCells;
  for (const sheet of childrenOf(findInside(root, 'sheets'), 'sheet')) {
    const name = relations.get(relationOf(sheet)) ?? '';
    // A sheet may contain only a chart.
    if (!name.includes('worksheets/') || !archive.has(name)) continue;
    const { root: content, isWhole } = await archive.readXml(name);
    const rows: string[][] = [];
    let hasMore = !isWhole;
    for (const row of childrenOf(findInside(content, 'sheetData'), 'row')) {
      const cells = readRow(row, workbook);
      cellsLeft -= cells.length;
      if (cellsLeft < 0) {
        hasMore = true;
        break;
      }
      rows.push(cells);
    }
    if (hasMore) rows.push([MORE]);
    sheets.push({ name: sheet.attributes.name ?? '', rows });
  }
  return sheets;
}

function readRow(row: XmlElement, workbook: Workbook): string[] {
  const cells: string[] = [];
  for (const cell of childrenOf(row, 'c')) {
    const column = columnOf(cell.attributes.r) ?? cells.length;
    // Empty cells are left out of the file.
    while (cells.length < column) cells.push('');
    cells[column] = readCell(cell, workbook);
  }
  return cells;
}

/** Reads a reference such as "AB12". No program uses more than three letters. */
function columnOf(place = ''): number | null {
  const letters = /^[A-Z]{1,3}(?=\d)/.exec(place)?.[0];
  if (!letters) return null;
  const number = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
  return number - 1;
}

function readCell(cell: XmlElement, { strings, dateStyles, dayZero }: Workbook): string {
  const { t: type = 'n', s: style } = cell.attributes;
  if (type === 'inlineStr') return readText(findInside(cell, 'is'));
  const value = childrenOf(cell, 'v')[0]?.text ?? '';
  if (type === 's') return strings[Number(value)] ?? MORE;
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  if (type !== 'n' || value === '') return value;
  const date = dateStyles[Number(style)] ? readDate(Number(value), dayZero) : null;
  // Spreadsheets show 15 digits; the rest is rounding noise.
  return date ?? String(Number(Number(value).toPrecision(15)));
}

/** `days` counts from the start of the calendar. Its fraction is the time of day. */
function readDate(days: number, dayZero: number): string | null {
  const date = new Date(dayZero + Math.round(days * 86_400) * 1000);
  if (days < 0 || Number.isNaN(date.getTime())) return null;
  const [day = '', time = ''] = date.toISOString().split(/T|\.000Z/);
  if (days < 1) return time;
  return time === '00:00:00' ? day : `${day} ${time}`;
}

/** Joins a text's formatted runs. Leaves out phonetic guides, which aren't part of it. */
function readText(element: XmlElement | undefined): string {
  const runs = element?.children.filter(({ name }) => name === 't' || name === 'r') ?? [];
  return runs.map((run) => (run.name === 't' ? run.text : readText(run))).join('');
}

function readDateStyles(styles: XmlElement | undefined): boolean[] {
  const formats = new Map(
    childrenOf(findInside(styles, 'numFmts'), 'numFmt').map(({ attributes }) => [
      Number(attributes.numFmtId),
      attributes.formatCode ?? '',
    ]),
  );
  return childrenOf(findInside(styles, 'cellXfs'), 'xf').map(({ attributes }) => {
    const id = Number(attributes.numFmtId);
    const format = formats.get(id);
    if (format === undefined) return (id >= 14 && id <= 22) || (id >= 45 && id <= 47);
    // Quoted or bracketed text, such as a colour, isn't part of the pattern.
    return /[dmyhs]/i.test(format.replace(/"[^"]*"|\[[^\]]*\]|\\./g, ''));
  });
}
