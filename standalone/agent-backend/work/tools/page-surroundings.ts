import { nameToShow } from './page-text.ts';
import { findAll, type PageNode } from './page-tree.ts';

/** What tells something on a page from others of the same name. */
export interface Surroundings {
  /** What the page says around it. */
  text: string;
  /** Its place among those of the same name there. */
  number: number;
  count: number;
}

/** Returns null if its name already tells it from all others. */
export function surroundingsOf(tree: PageNode, node: PageNode): Surroundings | null {
  const isAlike = ({ use, name }: PageNode) =>
    Boolean(use) && name === node.name && (name !== '' || use === node.use);
  if (node.name && findAll(tree, isAlike).length === 1) return null;
  const around = ancestorsOf(node, tree);
  const shared = around.findIndex((part) => findAll(part, isAlike).length > 1);
  const own = node.name ? around.slice(0, shared) : [];
  const part = own.findLast((one) => textOf(one)) ?? around.find((one) => textOf(one)) ?? tree;
  const others = findAll(part, isAlike);
  return {
    text: textOf(part) || tree.name,
    number: others.indexOf(node) + 1,
    count: others.length,
  };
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

/** Returns the text of a part of the page on one line, without its buttons. */
function textOf(node: PageNode): string {
  const { role, use, children } = node;
  if (use === 'button') return '';
  if (use || role === 'StaticText') return nameToShow(node).trim();
  let text = '';
  for (const child of children) {
    const next = textOf(child);
    const isSameLine = child.isInline || child.role === 'StaticText';
    text += text && next ? (isSameLine ? ' ' : ', ') + next : next;
  }
  return text;
}
