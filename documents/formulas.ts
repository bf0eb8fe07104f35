import { childrenOf, type XmlElement } from './xml.ts';

/** A formula, and those below that only continue it. */
interface Run {
  /** The cells of the row in which it begins. */
  cells: string[];
  column: number;
  first: string;
  latest: string;
  from: number;
  to: number;
}

/**
 * Cells such as "$B2", and whole columns or rows such as "B:C". In quotation marks and brackets stand texts and
 * names, of which "Q1" isn't a cell.
 */
const REFERENCE =
  /"[^"]*"|'[^']*'|\[[^\]]*\]|(?<![\w.$])(?<reference>\$?[A-Z]{1,3}(\$?\d{1,7}|:\$?[A-Z]{1,3})|\$?\d{1,7}:\$?\d{1,7})(?![\w.(!])/g;
/** The columns and rows of a reference that have no "$". */
const MOVING = /(?<![$A-Z])[A-Z]+|(?<![$\d])\d+/g;

/**
 * Collects the formulas of a sheet, row by row. `write` adds them to the texts of their cells: those that only
 * continue the one above or before are named there.
 */
export function collectFormulas() {
  const shared = new Map<string, { text: string; row: number; column: number }>();
  const runs: Run[] = [];
  const latest = new Map<number, Run>();

  /** Programs write a formula that many cells have only into the first of them. */
  function textOf({ text, attributes }: XmlElement, row: number, column: number): string {
    const { t: type, si: id = '' } = attributes;
    if (type !== 'shared') return text;
    if (text) shared.set(id, { text, row, column });
    const first = shared.get(id);
    return first ? move(first.text, row - first.row, column - first.column) : '';
  }

  return {
    add(row: number, cell: XmlElement, column: number, cells: string[]): void {
      const [formula] = childrenOf(cell, 'f');
      const text = formula && textOf(formula, row, column);
      if (!text) return;
      const above = latest.get(column);
      if (above?.to === row - 1 && move(above.latest, 1, 0) === text) {
        above.latest = text;
        above.to = row;
        return;
      }
      const run = { cells, column, first: text, latest: text, from: row, to: row };
      runs.push(run);
      latest.set(column, run);
    },

    write(): void {
      for (const [run, last] of joinColumns(runs)) {
        const { cells, column, first, from, to } = run;
        const ends = [
          to > from && `row ${to}`,
          last.column > column && `column ${lettersOf(last.column + 1)}`,
        ].filter(Boolean);
        const formula = `=${first}${ends.length > 0 ? `, and so on to ${ends.join(' and ')}` : ''}`;
        const value = cells[column];
        // One that no program has calculated yet already stands there.
        cells[column] = value && value !== `=${first}` ? `${value} (${formula})` : formula;
      }
    },
  };
}

/** Returns the first and the last of those that stand side by side and continue each other. */
function joinColumns(runs: Run[]): [Run, Run][] {
  const joined: [Run, Run][] = [];
  for (const run of runs) {
    const block = joined.at(-1);
    const before = block?.[1];
    const continues =
      before?.cells === run.cells &&
      before.column === run.column - 1 &&
      before.to === run.to &&
      move(before.first, 0, 1) === run.first;
    if (block && continues) block[1] = run;
    else joined.push([run, run]);
  }
  return joined;
}

/** Returns a formula as it reads after it was copied to another cell. */
function move(formula: string, rows: number, columns: number): string {
  const movePart = (part: string) =>
    /\d/.test(part) ? String(Number(part) + rows) : lettersOf(columnNumber(part) + columns);
  return formula.replace(REFERENCE, (found, reference?: string) =>
    reference ? reference.replace(MOVING, movePart) : found,
  );
}

/** The number of column A is 1. */
export function columnNumber(letters: string): number {
  return [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
}

export function lettersOf(column: number): string {
  if (column < 1) return '';
  return lettersOf(Math.floor((column - 1) / 26)) + String.fromCharCode(65 + ((column - 1) % 26));
}
