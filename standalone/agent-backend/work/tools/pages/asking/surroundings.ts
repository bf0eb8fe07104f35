import { onOneLine, shortLine } from '../../shorten.ts';
import { findAll, isText, type PageNode } from '../reading/page-node.ts';
import { describePage } from '../reading/page-text.ts';
import { nameToShow } from '../reading/struck-and-raised.ts';

/** What tells something on a page from others of the same name. */
export interface Surroundings {
  /** What the page says around it. */
  text: string;
  /** Its place among those of the same name there. */
  number: number;
  count: number;
}

/** What stands before something on a page, shortened. */
export interface Introduction {
  /** The title of the page if it has none. */
  heading: string;
  /** The heading, the first and the last lines after it, and the last one with a sum of money. */
  text: string;
}

type Place = Pick<PageNode, 'top' | 'height'>;

/** A heading, and what follows it. */
interface Section {
  heading: string;
  lines: (Place & { parts: string[] })[];
}

/** What is ordered mostly stands first. */
const MOST_LINES = { first: 2, last: 2 };
const LONGEST_HEADING = 60;
const LONGEST_LINE = 100;
const SUM =
  /\d\s?(?:\p{Sc}|[A-Z]{3}(?!\p{L})|(?:kr|zł|руб|元|円|원)(?!\p{L}))|(?:\p{Sc}|(?<!\p{L})[A-Z]{3})\s?\d|\d[.,]\d\d(?![\d.,])/u;
/** A sum whose label is the line before. */
const ONLY_SUM = /^(?:[^\p{L}]|(?<!\p{L})\p{L}{1,3}(?!\p{L}))+$/u;
const LABEL = /^(LabelText|Legend)$/;
/** How much is shown before and after something that can be used, in characters. */
const BESIDE = 500;

/** Returns null if its name already tells it from all others. */
export function surroundingsOf(tree: PageNode, node: PageNode): Surroundings | null {
  const name = nameToShow(node);
  const isAlike = (one: PageNode) =>
    Boolean(one.use) && nameToShow(one) === name && (name !== '' || one.use === node.use);
  if (name && findAll(tree, isAlike).length === 1) return null;
  const textOf = readerOf(tree);
  const around = ancestorsOf(node, tree);
  const shared = around.findIndex((part) => findAll(part, isAlike).length > 1);
  const own = name ? around.slice(0, shared) : [];
  const saysWord = (one: PageNode) => /\p{L}/u.test(textOf(one));
  const part = own.findLast(saysWord) ?? around.find(saysWord) ?? tree;
  const others = findAll(part, isAlike);
  const whole = textOf(part).replaceAll(' ,', ',');
  const short = shortLine(whole);
  // What counts mostly stands just before it.
  const isCut = short !== whole;
  return {
    text: (isCut && introductionOf(part, node).text) || short || tree.name,
    number: others.indexOf(node) + 1,
    count: others.length,
  };
}

/** Reads no further back than to the beginning of the dialog that contains it. */
export function introductionOf(tree: PageNode, node: PageNode): Introduction {
  const around = new Set(ancestorsOf(node, tree));
  const dialog = [...around].find(({ role }) => /^(alertdialog|dialog|tooltip)$/.test(role));
  const others = itemsIn(tree);
  let section: Section = {
    heading: dialog?.role === 'tooltip' ? '' : (dialog?.name ?? ''),
    lines: [],
  };
  let before: Section | undefined;
  let line = '';
  let sign = '';
  let place = { top: 0, height: 0 };
  function endLine(): void {
    const text = onOneLine(line);
    line = '';
    // Without a text, as in a table, nobody knows what it is about.
    sign = '';
    if (!text) return;
    // The steps of an order have a number above each name.
    const beside = section.lines.slice(-2).find((one) => isBeside(one, place));
    if (beside) beside.parts.push(text);
    else section.lines.push({ ...place, parts: [text] });
  }
  /** Returns whether it has met the node. */
  function read(one: PageNode): boolean {
    if (one === node) return true;
    if (!around.has(one)) {
      // What fields are called and hold, users see elsewhere. Within a text, links belong to it.
      const isApart = one.use === 'link' ? !line.trim() : isUsable(one) || LABEL.test(one.role);
      if (isApart || others.has(one)) return false;
      const title = one.role === 'heading' ? nameToShow(one).trim() : '';
      // A price is about what stands above it, however large it is.
      if (title && !(SUM.test(title) && section.heading)) {
        before = section;
        section = { heading: title, lines: [] };
        return false;
      }
    }
    if (one.isLoneSign) {
      sign = one.name;
    } else if (isText(one) && !one.isStruck) {
      if (!line.trim()) place = one;
      line += sign + nameToShow(one);
      sign = '';
    }
    for (const child of one.children) {
      if (!isInLine(child)) endLine();
      if (read(child)) return true;
      if (!isInLine(child)) endLine();
    }
    return false;
  }
  read(dialog ?? tree);
  endLine();
  let { heading } = section;
  let lines = textsOf(section);
  if (before && lines.length === 1 && ONLY_SUM.test(lines[0] ?? '')) {
    lines = [...textsOf(before), `${heading} ${lines[0]}`];
    heading = before.heading;
  }
  const sum = lines.findLastIndex((one) => SUM.test(one));
  const isShown = (index: number) =>
    index < MOST_LINES.first || index === sum || index >= lines.length - MOST_LINES.last;
  let text = shortLine(heading, LONGEST_HEADING);
  for (const [index, one] of lines.entries()) {
    if (!isShown(index)) continue;
    const gap = index > 0 && !isShown(index - 1) ? ' … ' : ', ';
    text += (text && gap) + shortenLine(one);
  }
  return { heading: shortLine(heading || tree.name, LONGEST_HEADING), text };
}

/** What stands side by side is one line, such as a row of a table. */
function isBeside(one: Place, other: Place): boolean {
  const distance = Math.abs(one.top + one.height / 2 - other.top - other.height / 2);
  return distance < Math.min(one.height, other.height) / 2;
}

function textsOf({ lines }: Section): string[] {
  const texts: string[] = [];
  for (const { parts } of lines) {
    const text = parts.join(parts.length > 2 ? ' · ' : ' ');
    const isSum = SUM.test(text);
    const label = isSum && ONLY_SUM.test(text) ? texts.pop() : undefined;
    if (isSum || /\p{L}/u.test(text)) texts.push(label ? `${label} ${text}` : text);
  }
  return texts;
}

/** Returns the parts of lists that have a button or field of the same name each. Their texts are about that. */
function itemsIn(tree: PageNode): Set<PageNode> {
  const items = new Set<PageNode>();
  /** Returns how often each name occurs. */
  function count(node: PageNode): Map<string, number> {
    const counts = new Map<string, number>();
    if (node.use) counts.set(node.name, 1);
    const inside = node.children.map((child) => ({ child, names: count(child) }));
    for (const [name, times] of inside.flatMap(({ names }) => [...names])) {
      counts.set(name, (counts.get(name) ?? 0) + times);
    }
    for (const { child, names } of inside) {
      const isItem = ([name, times]: [string, number]) => times === 1 && counts.get(name) !== 1;
      if ([...names].some(isItem)) items.add(child);
    }
    return counts;
  }
  count(tree);
  return items;
}

/**
 * Whether a button stands in another item of a list than the element with this id, as in the cards of two products.
 * Then neither is about the other. Items have buttons of the same names.
 */
export function isInOtherItem(tree: PageNode, button: PageNode, id: string): boolean {
  const [opened] = findAll(tree, (one) => one.id === id);
  if (!opened) return false;
  const around = ancestorsOf(opened, tree);
  const path = [button, ...ancestorsOf(button, tree)];
  const at = path.findIndex((part) => around.includes(part));
  const [item, list] = [path[at - 1], path[at]];
  const otherItem = [opened, ...around][around.indexOf(list ?? tree)];
  if (!item || !list || !otherItem) return false;
  const namesIn = (part: PageNode) =>
    findAll(part, ({ use, name }) => Boolean(use && name)).map(({ name }) => name);
  const inItem = namesIn(item);
  const countIn = (names: string[]) => names.filter((name) => name === button.name).length;
  return (
    countIn(namesIn(list)) > countIn(inItem) &&
    namesIn(otherItem).some((name) => inItem.includes(name))
  );
}

/** Keeps a sum of money that stands late in a long line. */
function shortenLine(line: string): string {
  const start = line.search(SUM) - LONGEST_LINE / 2;
  return shortLine(start > LONGEST_LINE / 2 ? `…${line.slice(start)}` : line, LONGEST_LINE);
}

/** Returns the parts of the page around the node, from the smallest on. */
function ancestorsOf(node: PageNode, tree: PageNode): PageNode[] {
  if (tree === node) return [];
  for (const child of tree.children) {
    if (child === node) return [tree];
    const inside = ancestorsOf(node, child);
    if (inside.length > 0) return [...inside, tree];
  }
  return [];
}

const isUsable = ({ use }: PageNode) => Boolean(use) && use !== 'text';
const isInLine = (node: PageNode) => node.isInline || isText(node);

/**
 * Returns a function that reads the text of a part of the page on one line. Of its buttons it only reads those
 * that no other part has, too, such as the card of a product.
 */
function readerOf(tree: PageNode): (part: PageNode) => string {
  const names = new Map<string, number>();
  for (const { name } of findAll(tree, ({ use }) => Boolean(use))) {
    names.set(name, (names.get(name) ?? 0) + 1);
  }
  return function textOf(node: PageNode): string {
    const { use, name, children } = node;
    if (use === 'button' && names.get(name) !== 1) return '';
    if (isUsable(node) || isText(node)) return nameToShow(node).trim();
    let text = '';
    let sign = '';
    for (const child of children) {
      const next = textOf(child);
      if (child.isLoneSign) {
        sign = `${next} `;
      } else if (next) {
        text += (text && (isInLine(child) ? ' ' : ', ')) + sign + next;
        sign = '';
      }
    }
    return text;
  };
}

/** Returns what the page says before and after something that can be used, which is marked. */
export function textAround(tree: PageNode, node: PageNode): string {
  const usable = findAll(tree, ({ use }) => Boolean(use));
  const refs = new Map(usable.map((one) => [one, one === node ? 'here' : '·']));
  const text = describePage(tree, refs, '').replaceAll('[·] ', '').trim();
  const at = Math.max(0, text.indexOf('[here]'));
  const [start, end] = [Math.max(0, at - BESIDE), at + BESIDE];
  return `${start > 0 ? '…' : ''}${text.slice(start, end)}${end < text.length ? '…' : ''}`;
}
