import { groupBy } from './group-by.ts';
import type { PageNode } from './page-node.ts';
import type { PageElement } from './unheard-by-screen-readers.ts';

type Box = [id: string, element: PageElement];

const TABLE_CELL = /^(td|cell|gridcell)$/;
/** In pixels. Smaller boxes only keep others apart. */
const LEAST = 6;

export const isTableCell = ({ tag, attributes }: PageElement) =>
  TABLE_CELL.test(attributes.role ?? tag);

/**
 * Many pages build tables of plain boxes. Returns the cells that hold nothing but one of `pictures`, or nothing at
 * all, each with the id of its table. `says` tells which parts of the page have a text, and `isOther` what is neither
 * a text nor a picture.
 */
export function findCellsOfBoxes(
  elements: Map<string, PageElement>,
  pictures: Map<string, PageElement[]>,
  says: (id: string) => boolean,
  isOther: (id: string, element: PageElement) => boolean,
): Map<string, string> {
  /** Up to two of the pictures in each part of the page. More make no difference. */
  const held = new Map<string, PageElement[]>();
  const withOthers = new Set<string>();
  for (const [id, element] of [...elements].reverse()) {
    const { parent } = element;
    const isWhole = isOther(id, element);
    if (isWhole || withOthers.has(id)) withOthers.add(parent);
    const inside = [...(pictures.get(id)?.slice(0, 1) ?? []), ...(held.get(id) ?? [])];
    if (isWhole || inside.length === 0) continue;
    held.set(id, inside);
    held.set(parent, [...inside, ...(held.get(parent) ?? [])].slice(0, 2));
  }
  const countIn = (id: string) => held.get(id)?.length ?? 0;

  const gaps = findGaps(elements);
  // A picture beside its text has hardly more room than it needs.
  const wide = [...elements].filter(([id, box]) => {
    const { parent, display, isTransparent, width } = box;
    const [picture] = held.get(id) ?? held.get(parent) ?? [];
    const isShown = display !== '' && !isTransparent && width >= LEAST;
    const isRoomy = Math.max(width, gaps.get(id) ?? 0) >= 2 * (picture?.width ?? 0);
    return isShown && !isTableCell(box) && !says(id) && isRoomy;
  });
  const wideIn = groupBy(wide, ([, { parent }]) => parent);
  const isRow = (id: string) => countIn(id) > 0 && (wideIn.get(id)?.length ?? 0) > 1;

  const rows: Box[][] = [];
  for (const [around, boxes] of wideIn) {
    // What says nothing and has a single picture is a cell itself.
    if (!says(around) && countIn(around) < 2 && !isRow(around)) continue;
    const cells = boxes.filter(([id]) => {
      const isEmpty = countIn(id) === 0 && !withOthers.has(id);
      return (isEmpty || countIn(id) === 1) && !isRow(id);
    });
    const lines = new Set(cells.flatMap(([id, box]) => (countIn(id) > 0 ? linesOf(box) : [])));
    // The plans above such a table, and what none of them has, are rows without pictures.
    const isInLine = ([id, box]: Box) =>
      lines.size > 0 ? linesOf(box).some((line) => lines.has(line)) : gaps.has(id);
    rows.push(cells.filter(isInLine));
  }
  // One picture alone says nothing, unless it is in line with others.
  const full = rows.filter((cells) => cells.filter(([id]) => countIn(id) > 0).length > 1);
  if (full.length === 0) return new Map();
  const tableOf = ([, { parent }]: Box) => elements.get(parent)?.parent ?? '';
  const shown = [...elements.values()].filter(({ tag, display }) => display && tag !== '#text');
  const partsOf = groupBy(shown, ({ parent }) => parent);
  const placesOf = (cell: Box) => [
    // Columns can be as wide as the texts in each row, but all rows of a table have as many parts.
    `${tableOf(cell)} ${partsOf.get(cell[1].parent)?.length}`,
    ...(countIn(cell[0]) > 0 ? linesAround(cell) : []),
  ];
  const taken = new Set(full.flat().flatMap(placesOf));
  const found = new Map<string, string>();
  for (const cells of rows) {
    if (!cells.some((cell) => placesOf(cell).some((place) => taken.has(place)))) continue;
    for (const cell of cells) found.set(cell[0], tableOf(cell));
  }
  return found;
}

/** Returns how far it is to what stands closest beside each part of the page, if anything does. */
function findGaps(elements: Map<string, PageElement>): Map<string, number> {
  const gaps = new Map<string, number>();
  const last = new Map<string, Box>();
  for (const [id, box] of elements) {
    if (box.width === 0 || box.display === '') continue;
    const [before, other] = last.get(box.parent) ?? [];
    last.set(box.parent, [id, box]);
    const isInLine =
      other && other.top <= box.top + box.height && box.top <= other.top + other.height;
    if (!before || !isInLine) continue;
    const gap = Math.max(box.left - other.left - other.width, other.left - box.left - box.width);
    // Otherwise, one stands below the other.
    if (gap > -1)
      for (const one of [before, id]) gaps.set(one, Math.min(gap, gaps.get(one) ?? gap));
  }
  return gaps;
}

/** An empty box may be a cell if it shares one of these with another. */
function linesOf({ top, width, height }: PageElement): string[] {
  const row = [`top ${Math.round(top)}`, `middle ${Math.round(top + height / 2)}`];
  return height < LEAST ? row : [...row, `width ${Math.round(width)}`];
}

/** The cells of a column, and those of a row, share one of these. */
function linesAround([, { left, top, width, height }]: Box): string[] {
  return [
    `x ${Math.round(left)} ${Math.round(width)}`,
    `y ${Math.round(top)} ${Math.round(height)}`,
  ];
}

function hasBeside({ top, height }: PageNode, other: PageNode): boolean {
  const middle = other.top + other.height / 2;
  return middle >= top && middle <= top + height;
}

/** Puts what stands side by side into rows, as in a table. */
export function putInRows(
  nodes: PageNode[],
  newNode: (role: string, name: string) => PageNode,
): PageNode[] {
  const rows: [PageNode, ...PageNode[]][] = [];
  for (const node of nodes) {
    const row = rows.at(-1);
    // Either can be much higher than the other.
    if (row && (hasBeside(row[0], node) || hasBeside(node, row[0]))) row.push(node);
    else rows.push([node]);
  }
  const hold = (role: string, inside: [PageNode, ...PageNode[]]): PageNode => {
    const [{ id, top, height }] = inside;
    return { ...newNode(role, ''), id, top, height, children: inside };
  };
  return rows.map((row) => {
    const [first, ...others] = row;
    const cells = others.map((node) => hold('cell', [node]));
    return others.length > 0 ? hold('row', [hold('cell', [first]), ...cells]) : first;
  });
}
