import { findAll, type PageNode } from './page-node.ts';
import type { PageElement } from './unheard-by-screen-readers.ts';

/** Shows what a field has opened where the field is. Many pages have all such lists at their end, without names. */
export function bringOpenedLists(tree: PageNode, elements: Map<string, PageElement>): void {
  const fields = findAll(tree, ({ use, expanded }) => use === 'combobox' && expanded === true);
  for (const field of fields) {
    const { 'aria-controls': controls, 'aria-owns': owns } =
      elements.get(field.id)?.attributes ?? {};
    const lists = [...elements].filter(
      ([, { attributes }]) => attributes.id && [controls, owns].includes(attributes.id),
    );
    const toField = pathTo(tree, field.id);
    const toList = lists.map(([id]) => pathToVisible(tree, id, elements)).find(Boolean) ?? [];
    const at = toList.findIndex((part) => !toField.includes(part));
    const box = toList[at];
    const [around, parent] = [toField.at(-2), toList[at - 1]];
    if (!box || !around || !parent) continue;
    parent.children = parent.children.filter((part) => part !== box);
    around.children = around.children.flatMap((part) => (part === field ? [part, box] : part));
    const [list, ...others] = findAll(box, ({ options }) => options !== undefined);
    if (!list || others.length > 0) continue;
    field.offered = list.options;
    Object.assign(list, { name: '', use: undefined, options: undefined });
  }
}

/** Some lists for screen readers have no size, and only the part around them is known. */
function pathToVisible(tree: PageNode, id: string, elements: Map<string, PageElement>) {
  for (let at: string | undefined = id; at; at = elements.get(at)?.parent) {
    const path = pathTo(tree, at);
    if (path.length > 0) return path;
  }
}

/** Returns the parts of the page from the whole to the one with this id, or none. */
function pathTo(node: PageNode, id: string): PageNode[] {
  if (node.id === id) return [node];
  for (const child of node.children) {
    const path = pathTo(child, id);
    if (path.length > 0) return [node, ...path];
  }
  return [];
}
