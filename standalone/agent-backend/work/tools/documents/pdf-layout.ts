import {
  gapBetween,
  isReadFromRight,
  type Piece,
  readInOrder,
  WORD_GAP,
} from './pdf-reading-order.ts';

/** Pieces that follow each other without a gap as between columns. */
interface Cell {
  text: string;
  left: number;
  right: number;
  y: number;
  height: number;
  /** The first of its pieces, and the one after the last. */
  from: number;
  to: number;
}

type Row = Cell[];
export interface Column {
  left: number;
  right: number;
}

interface Table {
  rows: Row[];
  columns: Column[];
  /** A row with a cell for each column. Headings may stand beside what is below them. */
  full?: Row;
}

/** Wider gaps, in heights of letters, part columns. Those between words are narrower. */
const COLUMN_GAP = 0.9;
const BULLET_GAP = 4;
/** How much headings differ from the rows of a table, in the size of their letters and in distance. */
const LARGER = 1.05;
const FARTHER = 1.3;
/** Before the lines of a list. Some fonts have them among their own signs. */
const BULLET = /^[•◦▪‣●○■·\p{Co}]$/u;
/** An amount may end with a currency or a sign for debit. */
const AMOUNT = /^[^\p{L}]*\d[^\p{L}]*\p{L}{0,3}$/u;
/** Side by side with another text, this many lines are a text of their own, and no cell of a table. */
const LINES_OF_TEXT = 3;
/** In points. Closer edges are one. */
const SAME_EDGE = 2;

/**
 * Returns the text of a page in the order in which its program wrote it. Where rows line up, there is a
 * line for each, with tabs between its cells. `columns` are those of the last table so far: it may go on
 * with rows that leave some of them empty.
 */
export function layOut(
  pieces: Piece[],
  columns: Column[] = [],
): { text: string; columns: Column[] } {
  const isRtlPage = isReadFromRight(pieces);
  // Where most pieces are numbers, the cells of a row stay as on the page, the left one first.
  const isRtlTable = pieces.filter((piece) => piece.isRtl).length > pieces.length / 2;
  const texts: string[] = [];
  let latest = columns;
  for (const cells of splitTexts(findCells(pieces, isRtlPage))) {
    const [first, last] = [cells[0], cells.at(-1)];
    if (!first || !last) continue;
    const rows = findRows(cells);
    const tables = findTables(rows, latest);
    latest = tables.at(-1)?.columns ?? latest;
    texts.push(
      tables.length === 0
        ? asWritten(pieces.slice(first.from, last.to), isRtlPage)
        : `${rows.map((row) => writeRow(row, tables, isRtlTable)).join('\n')}\n`,
    );
  }
  return { text: texts.join(''), columns: latest };
}

function asWritten(pieces: Piece[], isRtlPage: boolean): string {
  const lines = linesOf(pieces);
  return lines
    .map((line, index) => {
      const text = readInOrder(line, isRtlPage) ?? joinWritten(line);
      const [last, next] = [line.findLast(hasText), lines[index + 1]?.find(hasText)];
      // Raised and lowered letters don't begin a line.
      const isFar = last && next && Math.abs(next.y - last.y) > last.height;
      return text + (isFar || line.at(-1)?.endsLine ? '\n' : '');
    })
    .join('');
}

/** Programs that go on somewhere else in a line write no space before. */
function joinWritten(line: Piece[]): string {
  return line.reduce((before, piece, index) => {
    const last = line[index - 1];
    // A number in a Hebrew or Arabic text is on the left of the word before it.
    const least = last && piece.x < last.x ? last.height * WORD_GAP : last?.height;
    const isFar =
      last && least && hasText(last) && hasText(piece) && gapBetween([last], [piece]) > least;
    return before + (isFar ? ' ' : '') + piece.text;
  }, '');
}

const hasText = ({ text }: Piece) => Boolean(text.trim());

function linesOf(pieces: Piece[]): Piece[][] {
  const lines: Piece[][] = [[]];
  for (const piece of pieces) {
    const line = lines.at(-1) ?? [];
    const last = line.findLast(hasText);
    const isNext = last && hasText(piece) && !isSameLine(last, piece);
    if (line.at(-1)?.endsLine || isNext) lines.push([piece]);
    else line.push(piece);
  }
  return lines;
}

function findCells(pieces: Piece[], isRtlPage: boolean): Cell[] {
  return joinPieces(pieces).map((cell) => ({
    ...cell,
    text: readInOrder(pieces.slice(cell.from, cell.to), isRtlPage) ?? cell.text,
  }));
}

function joinPieces(pieces: Piece[]): Cell[] {
  const cells: Cell[] = [];
  for (const [index, { text, x, y, width, height }] of pieces.entries()) {
    const cell = cells.at(-1);
    if (!text.trim()) {
      if (cell) cell.to = index + 1;
      continue;
    }
    const gap = cell ? Math.max(x - cell.right, cell.left - (x + width)) : 0;
    if (
      cell &&
      isSameLine(cell, { y, height }) &&
      gap < height * (BULLET.test(cell.text) ? BULLET_GAP : COLUMN_GAP) &&
      gap > -height
    ) {
      const isApart = gap > height * 0.15 || pieces[index - 1]?.text.endsWith(' ');
      cell.text += (isApart && !cell.text.endsWith(' ') ? ' ' : '') + text;
      cell.left = Math.min(cell.left, x);
      cell.right = Math.max(cell.right, x + width);
      cell.to = index + 1;
      continue;
    }
    cells.push({ text, left: x, right: x + width, y, height, from: index, to: index + 1 });
  }
  return cells;
}

function isSameLine(one: Pick<Cell, 'y' | 'height'>, other: Pick<Cell, 'y' | 'height'>): boolean {
  return Math.abs(one.y - other.y) < Math.min(one.height, other.height) / 2;
}

/** Parts the columns of a text, which the program writes one after the other. */
function splitTexts(cells: Cell[]): Cell[][] {
  const texts: Cell[][] = [];
  let text: Cell[] = [];
  for (const [index, cell] of cells.entries()) {
    const before = cells[index - 1];
    const goesUp = before && cell.y < before.y - before.height / 2;
    if (goesUp && countLinesBeside(cells.slice(index), before) >= LINES_OF_TEXT) {
      texts.push(text);
      text = [];
    }
    text.push(cell);
  }
  return joinAmounts([...texts, text]);
}

/** Some programs write a table column by column. The columns of a text aren't full of numbers. */
function joinAmounts(texts: Cell[][]): Cell[][] {
  const joined: Cell[][] = [];
  for (const [index, text] of texts.entries()) {
    const before = joined.at(-1);
    const isTable =
      before && (hasAmounts(text, before) || hasAmounts(texts[index - 1] ?? [], text));
    if (isTable) before.push(...text);
    else joined.push([...text]);
  }
  return joined;
}

/** Whether there are mostly numbers in the lines that another text has, too. */
function hasAmounts(text: Cell[], other: Cell[]): boolean {
  const beside = text.filter((cell) => other.some((one) => isSameLine(one, cell)));
  const amounts = beside.filter((cell) => AMOUNT.test(cell.text.trim()));
  return amounts.length > 1 && amounts.length > beside.length / 2;
}

/** Counts the lines from here on that aren't below the last one before. */
function countLinesBeside(next: Cell[], before: Cell): number {
  let lines = 0;
  let y = Number.NEGATIVE_INFINITY;
  for (const cell of next) {
    if (lines === LINES_OF_TEXT || cell.y < y - cell.height / 2) break;
    if (cell.y > before.y + before.height / 2) break;
    if (cell.y > y + cell.height / 2) lines += 1;
    y = cell.y;
  }
  return lines;
}

function findRows(cells: Cell[]): Row[] {
  const rows: Row[] = [];
  for (const cell of cells.toSorted((one, other) => one.y - other.y)) {
    const row = rows.at(-1);
    if (row?.[0] && isSameLine(row[0], cell)) row.push(cell);
    else rows.push([cell]);
  }
  return rows.map((row) => row.sort((one, other) => one.left - other.left));
}

function findTables(rows: Row[], earlier: Column[]): Table[] {
  const groups: Row[][] = [[]];
  for (const [index, row] of rows.entries()) {
    const group = groups.at(-1) ?? [];
    if (partsTables(row, group, rows[index + 1])) groups.push([]);
    else group.push(row);
  }
  const tables: Table[] = [];
  for (const group of groups) {
    const withCells = group.filter((row) => row.length > 1);
    const [first] = withCells;
    if (!first) continue;
    const from = group.slice(group.indexOf(first));
    const table =
      continueTable(from, tables.at(-1)?.columns ?? earlier) ??
      (withCells.length > 1 ? describeTable(from) : null);
    if (table) tables.push(table);
  }
  return tables;
}

/** Returns null unless the rows have fewer columns than the table before, and line up with it. */
function continueTable(rows: Row[], earlier: Column[]): Table | null {
  const found = findColumns(rows.filter((row) => row.length > 1));
  if (found.length < 2 || found.length >= earlier.length) return null;
  const places = found.map((column) => earlier.findIndex((one) => isAligned(one, column)));
  if (places.includes(-1) || new Set(places).size < places.length) return null;
  const columns = earlier.map((column, place) => {
    const added = found[places.indexOf(place)];
    return added ? join([column, added]) : column;
  });
  return { rows, columns };
}

function isAligned(one: Column, other: Column): boolean {
  const distance = Math.min(Math.abs(one.left - other.left), Math.abs(one.right - other.right));
  return overlap(one, other) && distance < SAME_EDGE;
}

function join(columns: Column[]): Column {
  return {
    left: Math.min(...columns.map((one) => one.left)),
    right: Math.max(...columns.map((one) => one.right)),
  };
}

/** Whether a row is a heading or a paragraph between tables, and no row with a single cell. */
function partsTables(row: Row, above: Row[], next: Row | undefined): boolean {
  const [only, ...others] = row;
  const lines = above.flatMap(([first]) => first ?? []);
  const last = lines.at(-1);
  if (!only || !last || others.length > 0) return false;
  const columns = above.findLast(({ length }) => length > 1) ?? [];
  if (columns.filter((cell) => overlap(cell, only)).length > 1) return true;
  if (only.height > last.height * LARGER) return true;
  const gaps = lines.slice(1).map(({ y }, index) => y - (lines[index]?.y ?? y));
  const usual = gaps.length > 0 ? Math.max(...gaps) : (next?.[0]?.y ?? only.y) - only.y;
  return only.y - last.y > usual * FARTHER;
}

function describeTable(rows: Row[]): Table {
  const most = Math.max(...rows.map((row) => row.length));
  const full = rows.find((row) => row.length === most);
  const columns = findColumns(rows.filter((row) => row !== full));
  return columns.length === most ? { rows, columns, full } : { rows, columns: findColumns(rows) };
}

function overlap(one: Column, other: Column): boolean {
  return one.left < other.right && other.left < one.right;
}

/** Begins with the narrowest cells, because wide ones may reach into the next column. */
function findColumns(rows: Row[]): Column[] {
  let columns: Column[] = [];
  const cells = rows.flat().sort((a, b) => a.right - a.left - (b.right - b.left));
  for (const { left, right } of cells) {
    const touched = columns.filter((column) => overlap(column, { left, right }));
    const whole = join([...touched, { left, right }]);
    const isWide =
      touched.length > 1 &&
      rows.some((row) => {
        const places = touched.map((column) => row.find((cell) => overlap(cell, column)));
        return new Set(places.filter(Boolean)).size > 1;
      });
    if (!isWide) columns = [...columns.filter((one) => !touched.includes(one)), whole];
  }
  return columns.sort((one, other) => one.left - other.left);
}

function writeRow(row: Row, tables: Table[], isRtl: boolean): string {
  const table = tables.find(({ rows }) => rows.includes(row));
  const ordered = isRtl ? row.toReversed() : row;
  if (!table || row === table.full) {
    return ordered.map(({ text }) => text.trim()).join(table ? '\t' : ' ');
  }
  const columns = isRtl ? table.columns.toReversed() : table.columns;
  const texts: string[] = [];
  for (const cell of ordered) {
    const place = columns.findIndex((column) => overlap(column, cell));
    while (texts.length < place) texts.push('');
    // Two words far from each other can be in one column.
    const same = texts.length > place ? texts.pop() : undefined;
    texts.push([same, cell.text.trim()].filter(Boolean).join(' '));
  }
  return texts.join('\t');
}
