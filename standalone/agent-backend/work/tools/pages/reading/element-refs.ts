import { groupBy } from './group-by.ts';
import { findAll, isField, isItem, type PageNode } from './page-node.ts';

interface Usable {
  node: PageNode;
  /** What it is and is called, in which document, and for a number under which heading. */
  title: string;
  /** What the part of the page around it says. Tells it from others with the same title. */
  about: string;
  /** The id of that part. */
  part: string;
  /** Whether it is one of several that are used for something else when their page shows other things. */
  isInRow: boolean;
}

/** How many texts above a number are looked at, such as the days of a week and the month. */
const MOST_ABOVE = 12;
const YEAR = /(?<!\d)(19|20)\d\d(?!\d)/;

/** Models in a hurry guess the refs of what they haven't seen yet. So these don't simply go on. */
const GAP = 20;

/** Stands before the name of a button in what a part of the page says. */
const BUTTON = '\0';

type Known = Usable & { ref: string };

/**
 * Gives each thing on a page that can be used a ref for the model. A ref never stands for anything
 * else: agents decide about several steps at once, and the first of them may change the page.
 */
export class PageRefs {
  private present: Known[] = [];
  /** By element and title. */
  private readonly earlier = new Map<string, Pick<Known, 'about' | 'part' | 'ref'>>();

  /** `numbers` is shared by all pages of an agent. */
  constructor(
    readonly place: string,
    private readonly numbers: { last: number },
  ) {}

  find(ref: string): PageNode | undefined {
    return this.present.find((one) => one.ref === ref)?.node;
  }

  /** Returns the refs of all that can be used now. */
  update(tree: PageNode): Map<PageNode, string> {
    const found = findUsable(tree, (node, title) => this.earlier.get(keyOf(node, title))?.part);
    const now = groupBy(found, ({ title }) => title);
    const before = groupBy(this.present, ({ title }) => title);
    const isAlone = ({ title }: Usable) =>
      now.get(title)?.length === 1 && (before.get(title)?.length ?? 0) < 2;

    const refs = new Map<PageNode, string>();
    for (const one of found) {
      const last = this.earlier.get(keyOf(one.node, one.title));
      const others = before.get(one.title) ?? [];
      const isSameField = !one.isInRow && !one.node.name && isField(one.node);
      if (last && (isSameField || isAlone(one) || isStill(last.about, one.about, others))) {
        refs.set(one.node, last.ref);
      }
    }
    // Pages also replace elements by equal ones, or reuse those of one row for the next.
    const lookOf = (one: Usable) =>
      `${one.title} ${isAlone(one) ? withoutNumbers(one.about) : one.about}`;
    const taken = new Set(refs.values());
    const free = groupBy(
      this.present.filter(({ ref }) => !taken.has(ref)),
      lookOf,
    );
    const rest = groupBy(
      found.filter(({ node }) => !refs.has(node)),
      lookOf,
    );
    this.numbers.last += rest.size > 0 ? GAP : 0;
    for (const [look, alike] of rest) {
      const equals = free.get(look) ?? [];
      const isCertain = equals.length === 1 && alike.length === 1;
      for (const { node } of alike) {
        refs.set(node, (isCertain && equals[0]?.ref) || `e${++this.numbers.last}`);
      }
    }

    this.present = found.map((one) => ({ ...one, ref: refs.get(one.node) ?? '' }));
    for (const { node, title, about, part, ref } of this.present) {
      this.earlier.set(keyOf(node, title), { about, part, ref });
    }
    return refs;
  }
}

const keyOf = ({ id }: PageNode, title: string) => `${id} ${title}`;
const saysMoreThanButtons = (text: string, name: string) =>
  text.split('\n').some((part) => !part.startsWith(BUTTON) && part !== name);
const withoutNumbers = (text: string) => text.replace(/\d+/g, '');

/** Numbers may change, such as an amount or the time that is left, and buttons come and go. */
function isStill(before: string, now: string, others: Usable[]): boolean {
  if (before === now) return true;
  const isMoved = others.some(({ about }) => about === now);
  if (isMoved) return false;
  return (
    withoutNumbers(before) === withoutNumbers(now) ||
    hasOnlyMoreButtons(before, now) ||
    hasOnlyMoreButtons(now, before)
  );
}

/** For example the one that clears a field, which is only there while that is filled in. */
function hasOnlyMoreButtons(less: string, more: string): boolean {
  const rest = less.split('\n');
  const added = more.split('\n').filter((text) => text !== rest[0] || !rest.shift());
  return rest.length === 0 && added.every((text) => text.startsWith(BUTTON));
}

function findUsable(
  tree: PageNode,
  partBefore: (node: PageNode, title: string) => string | undefined,
): Usable[] {
  const parents = new Map<PageNode, PageNode>();
  const texts = new Map<PageNode, string>();
  function learn(node: PageNode): string {
    const inside = node.children.map((child) => {
      parents.set(child, node);
      return learn(child);
    });
    const text = node.isLoneSign
      ? ''
      : node.use || node.children.length === 0
        ? `${node.use === 'button' ? BUTTON : ''}${node.name.replaceAll('\n', ' ')}`
        : inside.filter((one) => one.trim()).join('\n');
    texts.set(node, text);
    // What a tab shows says nothing about what is beside it.
    return node.role === 'tabpanel' ? '' : text;
  }
  learn(tree);

  const found = findAll(tree, ({ use }) => Boolean(use));
  const headings = headingsOfNumbers(tree);
  const alike = groupBy(found, (node) => {
    const [loader] = node.id.split(' ');
    return `${loader} ${node.use} ${node.name}${headings.get(node) ?? ''}`;
  });
  const usable = new Map<PageNode, Usable>();
  for (const [title, nodes] of alike) {
    const around = nodes.map((node) => ancestorsOf(node, parents));
    const counts = new Map<PageNode, number>();
    for (const one of around.flat()) counts.set(one, (counts.get(one) ?? 0) + 1);
    // The cells of some lists stand side by side, without a row around them.
    const textBefore = (part: PageNode) => {
      const siblings = parents.get(part)?.children ?? [];
      const before = siblings.slice(0, siblings.indexOf(part));
      const other = before.findLastIndex((one) => counts.has(one) || nodes.includes(one));
      return before
        .slice(other + 1)
        .map((one) => texts.get(one))
        .join(' ');
    };
    const group: (Usable & { list?: string })[] = [];
    for (const [index, node] of nodes.entries()) {
      const own = around[index]?.filter((one) => counts.get(one) === 1) ?? [];
      const before = partBefore(node, title);
      const part =
        own.find(({ id }) => id === before) ??
        (nodes.length > 1
          ? own.at(-1)
          : own.find((one) => saysMoreThanButtons(texts.get(one) ?? '', node.name))) ??
        node;
      const panels = own.slice(0, own.indexOf(part)).filter(({ role }) => role === 'tabpanel');
      const text = [part, ...panels].map((one) => texts.get(one)).join('\n');
      const saysMore = /\p{L}/u.test(text.replace(node.name, ''));
      const about = saysMore || nodes.length === 1 ? text : `${textBefore(part)} ${text}`;
      const list = parents.get(part)?.id;
      group.push({ node, title, about, part: part.id, isInRow: own.some(isItem), list });
    }
    for (const side of groupBy(group, ({ list }) => list).values()) {
      // Rows each have words of their own. A form may have a message above its first field.
      const areRows = side.length > 1 && side.every(({ about }) => /[\p{L}\d]/u.test(about));
      for (const one of side) usable.set(one.node, { ...one, isInRow: one.isInRow || areRows });
    }
  }
  return found.flatMap((node) => usable.get(node) ?? []);
}

/**
 * Returns what stands above whatever is named only by a number that is no price, such as the month above a day:
 * pages reuse the days of one month for the next.
 */
function headingsOfNumbers(tree: PageNode): Map<PageNode, string> {
  const headings = new Map<PageNode, string>();
  let above: string[] = [];
  function hear(text: string): void {
    // Amounts and times may change.
    const lasting = YEAR.test(text) ? text : withoutNumbers(text);
    if (/[\p{L}\d]/u.test(lasting)) above = [...above, lasting].slice(-MOST_ABOVE);
  }
  /** `known` is what the names around the node say already. */
  function read(node: PageNode, known: string): void {
    const { name, use, options, role, isLoneSign } = node;
    const isNumber = /\d/.test(name) && !/[\p{L}\p{Sc}]/u.test(name);
    if (use && isNumber) headings.set(node, ` under ${above.join(' ')}`);
    if (role === 'heading') above = [];
    if (options) hear(options.find(({ selected }) => selected)?.name ?? '');
    else if (!use && !isLoneSign && !known.includes(name)) hear(name);
    // Such messages say what has just happened.
    if (role === 'status' || role === 'alert') return;
    for (const child of node.children) read(child, `${known} ${name}`);
  }
  for (const child of tree.children) read(child, '');
  return headings;
}

function ancestorsOf(node: PageNode, parents: Map<PageNode, PageNode>): PageNode[] {
  const ancestors: PageNode[] = [];
  for (let one = parents.get(node); one; one = parents.get(one)) ancestors.push(one);
  return ancestors;
}
