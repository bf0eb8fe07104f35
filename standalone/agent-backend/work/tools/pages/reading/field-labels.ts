import { findAll, hasAny, isField, isRow, isText, type PageNode, WORD } from './page-node.ts';
import { cellsOf } from './tables.ts';

const LONGEST_LABEL = 60;
/** How many parts of the page around a field are looked at for its label. */
const MOST_AROUND = 6;

/** Many fields have nothing but a text, or the heading of their column, that says what they are. */
export function labelFields(tree: PageNode): void {
  /** The text before, after all that is around it. */
  let before: PageNode[] = [];
  /** Of the table that is being read, by column. */
  let headings: string[] = [];
  function read(node: PageNode, around: PageNode[]): void {
    const { use = '', name, placeholder, children } = node;
    const path = [...around, node];
    if (isField(node)) {
      if (!name && !placeholder) {
        node.label = headingOf(path, before, headings) || labelOf(path, before);
      }
      before = [];
    } else if (isText(node)) {
      if (WORD.test(name)) before = path;
      // The headings of some tables are a table of their own.
      if (!around.some(isRow)) headings = [];
    } else if (!use || use === 'text' || isRow(node)) {
      if (isRow(node)) headings = headingsIn(node) ?? headings;
      for (const child of children) read(child, path);
    }
  }
  read(tree, []);
}

function headingsIn(row: PageNode): string[] | undefined {
  const cells = cellsOf(row);
  if (cells.length < 2 || cells.some(({ role }) => role !== 'columnheader')) return;
  return cells.flatMap((cell) => Array.from({ length: cell.columns }, () => textIn(cell)));
}

/** Returns the heading of its column if no text stands before it in its cell. */
function headingOf(field: PageNode[], before: PageNode[], headings: string[]): string | undefined {
  const row = field.findLast(isRow);
  const cells = row ? cellsOf(row) : [];
  const columns = cells.flatMap((cell) => Array.from({ length: cell.columns }, () => cell));
  const column = columns.findIndex((cell) => field.includes(cell));
  const cell = columns[column];
  if (columns.length !== headings.length || !cell || before.includes(cell)) return;
  return headings[column];
}

/**
 * Returns the text before a field if it stands there only for that. Others say something about what is ordered,
 * such as its size.
 */
function labelOf(field: PageNode[], before: PageNode[]): string | undefined {
  const at = before.findIndex((part, index) => part !== field[index]);
  const [part, own] = [before[at], field[at]];
  if (!part || !own || field.length - at > MOST_AROUND) return;
  const beside = before[at - 1]?.children ?? [];
  const end = beside.indexOf(part) + 1;
  // One line can be several texts.
  const start = isText(part)
    ? beside.slice(0, end).findLastIndex((one) => !isText(one)) + 1
    : end - 1;
  const text = beside.slice(start, end).map(textIn).join('').trim();
  // The part may also say other things, in lines of their own.
  const block = before.findLastIndex((one) => !isText(one) && !one.isInline);
  const isAlone = block <= at || textIn(before[block] ?? part) === textIn(part);
  const isBetween = beside.slice(end, beside.indexOf(own)).some(textIn);
  if (!isAlone || isBetween || text.length > LONGEST_LABEL || !/\p{L}/u.test(text)) return;
  if (/[:：]$/.test(text) || hasAny(part, ({ role }) => role === 'heading')) return text;
  // After another text, it may be the size or colour of what that names.
  const last = beside.slice(0, start).findLast((one) => textIn(one) || hasAny(one, isControl));
  return !last || hasAny(last, isControl) ? text : undefined;
}

const isControl = ({ use }: PageNode) => Boolean(use) && !/^(link|text)$/.test(use ?? '');

/** Returns nothing for mere symbols. */
function textIn(part: PageNode): string {
  const text = findAll(part, isText)
    .map(({ name }) => name)
    .join('');
  return WORD.test(text) ? text : '';
}
