import { onOneLine } from '../../shorten.ts';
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
    node.name = onOneLine(name);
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

/** How icon sets name their pictures, as in "fa-trash" and "tabler-icon-heart". */
const FROM_SET =
  /^(?:[a-z]+-)?(?:anticon|bi|bx|codicon|dashicons|fa|feather|glyphicon|icon|la|lucide|mdi|octicon|ph|pi|ri|ti)-(?!(?:brands|button|duotone|fw|large|left|light|lg|md|only|regular|right|sharp|size|sm|small|solid|spin|thin|wrapper|xl|xs)\b)(?:[a-z]{2}|x\b)/;
/** What buttons with a picture are mostly for, as those who write pages call it. */
const PURPOSES = new Set(
  [
    'add arrow back bag basket bell bin bookmark burger calendar camera cart chat check chevron clear close',
    'copy cross delete dots down download edit expand favorite favourite filter forward gear hamburger heart help',
    'home like location login logout mail map menu mic minus more mute next pause pencil phone play plus',
    'prev previous print profile refresh remove save search send settings share star stop tick trash undo up',
    'upload user wishlist zoom',
  ].flatMap((words) => words.split(' ')),
);

/** Returns what a page calls the picture on a button. `parts` are the button's elements, itself last. */
export function iconOf(parts: Pick<PageElement, 'tag' | 'attributes'>[]): string {
  return parts.map(nameOf).find(Boolean) || parts.map(wordsInClass).find(Boolean) || '';
}

function nameOf({ tag, attributes }: Pick<PageElement, 'tag' | 'attributes'>): string {
  const file = attributes.src ?? attributes.href ?? attributes['xlink:href'] ?? '';
  const isFile = /^(img|use|image)$/.test(tag) && !file.startsWith('data:');
  return (
    attributes.title ||
    attributes['data-testid'] ||
    (isFile ? file.replace(/[?].*/, '').replace(/^.*[/#]/, '') : '')
  );
}

/** Most classes only say how something looks. */
function wordsInClass({ attributes }: Pick<PageElement, 'attributes'>): string {
  const names = attributes.class?.split(/\s+/) ?? [];
  return names.filter((name) => FROM_SET.test(name) || saysPurpose(name)).join(' ');
}

function saysPurpose(name: string): boolean {
  const words = name.replace(/(?<=[a-z])(?=[A-Z])/g, '-').split(/[^A-Za-z]+/);
  return words.some((word) => PURPOSES.has(word.toLowerCase()));
}
