import type { PageNode } from './page-node.ts';

const CELL = /^(cell|gridcell|columnheader|rowheader|LayoutTableCell)$/;
/** Longer rows only place things side by side. */
const LONGEST_ROW = 3000;
/** If it is this short, what reaches into other rows or columns is repeated there. */
const LONGEST_REPEATED = 60;

/** Writes the rows of a table, each in a line with all of its columns. */
export class TableRows {
  /** What cells put into the columns of later rows. */
  private reaching: { text: string; rows: number }[] = [];

  /** Returns null if it isn't really a row of a table, and nothing for an empty one. */
  lineOf(
    row: PageNode,
    ref: string | undefined,
    textOf: (cell: PageNode) => string,
  ): string | null {
    const cells = cellsOf(row);
    const isPlain = cells.length < 2 && !ref && !this.reaching.some(({ rows }) => rows > 0);
    if (cells.length === 0 || isPlain) return null;
    const texts = cells.map(textOf);
    const isLayout = row.role !== 'row' && texts.some((text) => text.includes('; '));
    if (isLayout || texts.join('').length > LONGEST_ROW) return null;

    const columns: string[] = [];
    const addFromAbove = () => {
      for (let above = this.reaching[columns.length]; above?.rows; ) {
        above.rows -= 1;
        columns.push(above.text);
        above = this.reaching[columns.length];
      }
    };
    for (const [index, cell] of cells.entries()) {
      addFromAbove();
      const text = texts[index] ?? '';
      const isRepeated = text.length <= LONGEST_REPEATED && !/\[e\d+\]/.test(text);
      const again = isRepeated ? text : '';
      for (let column = 0; column < cell.columns; column++) {
        this.reaching[columns.length] = { text: again, rows: cell.rows - 1 };
        columns.push(column === 0 ? text : again);
      }
    }
    addFromAbove();
    return columns.some(Boolean) ? `${ref ? `[${ref}] ` : ''}| ${columns.join(' | ')} |` : '';
  }
}

export function cellsOf({ children }: PageNode): PageNode[] {
  return children.flatMap((child) => (CELL.test(child.role) ? [child] : cellsOf(child)));
}

/** Keeps the columns of a table within a cell apart from those around it. */
export function withoutColumns(line: string): string {
  return /^\| (.*) \|$/.exec(line)?.[1]?.replaceAll(' | ', ', ') ?? line;
}
