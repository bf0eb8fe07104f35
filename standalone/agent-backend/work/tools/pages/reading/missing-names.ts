import { iconOf } from './icons.ts';
import { findAll, type PageNode } from './page-node.ts';
import type { PageElement } from './unheard-by-screen-readers.ts';

const HAS_ICON = /^(button|link|tab|menuitem|section)$/;
const HAS_LABEL = /^(checkbox|radio|switch)$/;

/** Pages hide the labels of cards and seats from screen readers, which leaves the fields in them without a name. */
export function nameByLabels(tree: PageNode, elements: Map<string, PageElement>): void {
  const nameless = findAll(tree, ({ use, name }) => !name && HAS_LABEL.test(use ?? ''));
  if (nameless.length === 0) return;
  const names = new Map<string, string>();
  let last = '';
  for (const { tag, text, parent } of elements.values()) {
    const isShown = tag === '#text' && elements.get(parent)?.display;
    const label = isShown && labelAround(parent, elements);
    if (!label) continue;
    // A text can be made of several, as in "12" and "A".
    names.set(label, `${names.get(label) ?? ''}${parent === last ? '' : ' '}${text}`);
    last = parent;
  }
  for (const node of nameless) {
    const name = names.get(labelAround(node.id, elements) ?? '') ?? '';
    node.name = name.replace(/\s+/g, ' ').trim();
  }
}

/** Without names for icons, nothing would tell a star from the bin beside it. */
export function nameIcons(tree: PageNode, elements: Map<string, PageElement>): void {
  const nameless = findAll(tree, ({ use, name }) => !name && HAS_ICON.test(use ?? ''));
  const parts = new Map(nameless.map(({ id }) => [id, [] as PageElement[]]));
  for (const [id, element] of elements) {
    const around = parts.get(id) ?? parts.get(element.parent);
    if (!around) continue;
    around.push(element);
    parts.set(id, around);
  }
  for (const node of nameless) {
    const [own, ...inside] = parts.get(node.id) ?? [];
    if (own) node.icon = iconOf([...inside, own]);
  }
}

function labelAround(id: string, elements: Map<string, PageElement>): string | undefined {
  for (let at = id, one = elements.get(at); one; at = one.parent, one = elements.get(at)) {
    if (one.tag === 'label') return at;
  }
}
