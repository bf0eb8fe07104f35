import type { Page, SerializedAXNode } from 'puppeteer-core';
import { putInRows } from './cells-of-boxes.ts';
import { labelFields } from './field-labels.ts';
import { nameLoneSigns } from './lone-signs.ts';
import { nameByLabels, nameIcons } from './missing-names.ts';
import { bringOpenedLists } from './opened-lists.ts';
import { findAll, hasAny, hasText, isText, type PageNode, saysWord, WORD } from './page-node.ts';
import { readSigns } from './star-ratings.ts';
import { ICON, offerArrows, offerToClick } from './undeclared-buttons.ts';
import { idOf, type PageElement, readElements } from './unheard-by-screen-readers.ts';

/** Puppeteer has these for itself, so its types leave them out. */
type FullNode = SerializedAXNode & {
  backendNodeId?: number;
  loaderId?: string;
  children?: FullNode[];
};

const USABLE =
  /^(link|button|tab|checkbox|radio|switch|combobox|listbox|option|textbox|searchbox|slider|spinbutton|menuitem.*|treeitem)$/;
const OTHER_USES: Record<string, string> = {
  DisclosureTriangle: 'section',
  DisclosureTriangleGrouped: 'section',
  Date: 'date',
  DateTime: 'datetime',
  InputTime: 'time',
  ColorWell: 'color',
};
/** The browser builds these from smaller elements. */
const WHOLE = /^(textbox|searchbox|slider|spinbutton|date|datetime|time|color)$/;
/** The role of a field for files that only a button of the page opens. */
export const HIDDEN_UPLOAD = 'HiddenUpload';
const FIELD_IN_LIST = /^(textbox|searchbox)$/;
const MOST_COLUMNS = 100;

export async function readTree(page: Page): Promise<PageNode | null> {
  const [tree, elements] = await Promise.all([
    page.accessibility.snapshot({ includeIframes: true, interestingOnly: false }),
    readElements(page),
  ]);
  if (!tree) return null;
  releaseMenus(tree, elements);
  readSigns(elements);
  nameLoneSigns(elements);
  addUnheard(tree, elements);
  const whole = complete(tree, elements);
  offerArrows(whole);
  nameByLabels(whole, elements);
  bringOpenedLists(whole, elements);
  labelFields(whole);
  nameIcons(whole, elements);
  tellLoneSigns(whole, elements);
  return whole;
}

/** Puts menus after the buttons that own them. Their items would count as parts of the button. */
function releaseMenus(node: FullNode, elements: Map<string, PageElement>): void {
  node.children = node.children?.flatMap((child: FullNode) => {
    releaseMenus(child, elements);
    const id = idOf(child);
    const { 'aria-owns': owns, 'aria-label': label } = elements.get(id)?.attributes ?? {};
    const isButton = child.role === 'button' && child.haspopup !== 'listbox';
    const isList = child.role === 'combobox';
    if (!owns || !(isButton || isList)) return child;
    const isOwn = (part: FullNode): boolean => {
      let around = elements.get(idOf(part))?.parent;
      while (around && around !== id) around = elements.get(around)?.parent;
      return around === id;
    };
    const parts: FullNode[] = child.children ?? [];
    const menus = parts.filter((part) => !isOwn(part));
    const children = parts.filter(isOwn);
    const name = isList ? child.name : (label ?? children.flatMap(textsIn).join(' '));
    return [{ ...child, name, children }, ...menus];
  });
}

function textsIn(node: SerializedAXNode): string[] {
  return isText(node) ? [node.name?.trim() ?? ''] : (node.children ?? []).flatMap(textsIn);
}

/**
 * Adds what screen readers don't hear of: charts, pictures that the page calls mere decoration, as a menu can
 * be, and fields for files behind a button of the page's own.
 */
function addUnheard(tree: FullNode, elements: Map<string, PageElement>): void {
  const nodes = new Map<string, FullNode>();
  function learn(node: FullNode): void {
    nodes.set(idOf(node), node);
    node.children?.forEach(learn);
  }
  learn(tree);

  function findAround(id: string): FullNode | undefined {
    const element = elements.get(id);
    // Screen readers only pass over these. Anything else is hidden from them, as behind a dialog.
    const isPassedOver =
      element &&
      (/^(inline|)$/.test(element.display) ||
        /^(none|presentation)$/.test(element.attributes.role ?? ''));
    return nodes.get(id) ?? (isPassedOver ? findAround(element.parent) : undefined);
  }
  const added = new Map<FullNode, FullNode[]>();
  for (const [id, { isLargePicture, isUpload, signs, loneSign, parent }] of elements) {
    const isUnheard = (isLargePicture || isUpload || signs || loneSign) && !nodes.has(id);
    const around = isUnheard && elements.get(parent)?.display ? findAround(parent) : undefined;
    if (!around) continue;
    const [loaderId, backendNodeId] = id.split(' ');
    const node = {
      role: 'none',
      loaderId,
      backendNodeId: Number(backendNodeId),
      elementHandle: async () => null,
    };
    const others = added.get(around);
    if (others) others.push(node);
    else added.set(around, [node]);
  }

  const placeOf = (node?: FullNode) =>
    node ? (elements.get(idOf(node))?.place ?? -1) : Number.POSITIVE_INFINITY;
  for (const [around, unheard] of added) {
    let next = 0;
    const children = (around.children ?? []).flatMap((child: FullNode) => {
      const first = next;
      while (placeOf(unheard[next]) < placeOf(child)) next += 1;
      return [...unheard.slice(first, next), child];
    });
    around.children = [...children, ...unheard.slice(next)];
  }
}

function complete(
  node: FullNode,
  elements: Map<string, PageElement>,
  around = {
    isUsable: false,
    hasHand: false,
    isClosedList: false,
    hasRows: false,
    /** The address of the document. */
    address: '',
    // Where only some of what listens for clicks has the hand, the rest mostly does nothing.
    showsHands: [...elements.values()].some(isMarkedByHand),
  },
): PageNode {
  const id = idOf(node);
  const element = elements.get(id);
  const { attributes = {}, isClickable = false, display = '', cursor } = element ?? {};
  /** Whether the mouse becomes a hand there. Only where that begins, it says what is one whole. */
  const hasHand = cursor ? cursor === 'pointer' : around.hasHand;
  const beginsHand = hasHand && !around.hasHand;
  // The browser doesn't know options as such if they are in other items of their list.
  const isLostOption = node.role === 'generic' && attributes.role === 'option';
  const role = isLostOption
    ? 'option'
    : (node.role === 'none' && element && roleOfUnheard(element)) || node.role;
  const ownUse = wayToUse(node, attributes);
  const isBox = isOwnButton(node, attributes);
  const address = (role === 'RootWebArea' && node.url) || around.address;
  // It can only be used as a whole, apart from buttons that take back a choice.
  const use = around.isClosedList && FIELD_IN_LIST.test(ownUse ?? '') ? undefined : ownUse;
  // Texts only hold their lines.
  const inside = (!isText(node) && node.children) || [];
  const hasRows =
    inside.filter((child: FullNode) => elements.get(idOf(child))?.isClickable).length > 1;
  const children = WHOLE.test(use ?? '')
    ? []
    : inside.map((child) =>
        complete(child, elements, {
          isUsable: around.isUsable || Boolean(use),
          isClosedList: around.isClosedList || (use === 'combobox' && node.expanded === false),
          hasRows,
          // The hand of a list is meant for each item, and that of a label for its field.
          hasHand: role === 'LabelText' || (hasHand && !(beginsHand && role === 'list')),
          address,
          showsHands: around.showsHands,
        }),
      );
  const sign = nameOfSign(node, attributes);
  // Some lists call themselves after what is chosen while they are open.
  const isNamedByChoice =
    use === 'combobox' && node.name === node.value && Boolean(attributes['aria-labelledby']);
  const own = isNamedByChoice ? '' : node.name;
  const isStruck = element?.isStruck === true;
  // Screen readers skip most labels, but only these show that something is struck out.
  const label = isStruck && !element.isBehindDialog && !node.name && element.text;
  const whole: PageNode = {
    ...node,
    role: label ? 'StaticText' : role,
    name: label || sign || own || (isBox || isLostOption ? textsBeside(node).join(' ').trim() : ''),
    value: valueIn(node, attributes),
    url: node.url && staysOnPage(node.url, address) ? undefined : node.url,
    expanded: isBox ? attributes['aria-expanded'] === 'true' : node.expanded,
    // Some lists call the option selected that the keys would choose.
    selected: attributes['aria-checked'] === 'false' ? false : node.selected,
    ...(role === HIDDEN_UPLOAD && {
      name: attributes['aria-label'] ?? attributes.name ?? '',
      required: attributes.required !== undefined,
    }),
    id,
    use,
    placeholder: use && placeholderOf(node, attributes),
    children: sign ? [] : children,
    top: element?.top ?? 0,
    height: element?.height ?? 0,
    isInline: use ? display.startsWith('inline') : display === 'inline',
    isStruck,
    isRaised: element?.isRaised === true,
    isSilentPicture: element?.isLargePicture === true && !node.name && !children.some(hasText),
    columns: Math.min(Number(attributes.colspan) || 1, MOST_COLUMNS),
    // 0 stands for all that follow.
    rows: attributes.rowspan === '0' ? Number.POSITIVE_INFINITY : Number(attributes.rowspan) || 1,
  };
  if (isBox && use === 'listbox' && offerCommands(whole, elements)) return whole;
  if (use === 'listbox' || children[0]?.role === 'MenuListPopup') {
    whole.options = optionsIn(whole);
    whole.children = [];
    if (element && isForShow(element, whole.options, elements)) {
      return { ...whole, name: '', use: undefined, options: undefined };
    }
  }
  if (element?.signs) whole.children = [...whole.children, textNode(` (${element.signs}) `)];
  if (!around.isUsable) explainSymbols(whole);
  if ((isClickable || beginsHand) && !around.isUsable && !use) {
    const { width = 0, height = 0 } = element ?? {};
    const isSmall = [width, height].every((side) => side >= ICON.least && side <= ICON.most);
    offerToClick(whole, {
      isWhole: beginsHand || (isClickable && around.hasRows),
      isSmall,
      isDoubtful: around.showsHands && !hasHand,
    });
  }
  return whole;
}

/** Whether a link only leads to another place on its page, or is a button in truth. Some keep a path there. */
function staysOnPage(link: string, page: string): boolean {
  const [address, place] = link.split('#');
  return place !== undefined && !/^[!/]/.test(place) && address === page.split('#')[0];
}

/** Returns "star 4 of 5" for the fourth sign in a row if its parts are only called "star" each. */
function nameOfSign({ role, name = '' }: FullNode, attributes: Record<string, string>): string {
  const { 'aria-posinset': place, 'aria-setsize': count } = attributes;
  const [word, ...others] = name.split(' ');
  const isSign =
    role === 'radio' && place && others.length > 0 && others.every((one) => one === word);
  return isSign ? `${word} ${place} of ${count}` : '';
}

/** The day, month or year of a date often is a field of its own, with an example in it. */
function isEmptyPart({ role }: FullNode, { 'aria-valuenow': now, type }: Record<string, string>) {
  return role === 'spinbutton' && now === undefined && type === undefined;
}

/** The browser counts with few digits, and calls an empty part 0. */
function valueIn(node: FullNode, attributes: Record<string, string>): string | undefined {
  if (node.value === undefined || isEmptyPart(node, attributes)) return undefined;
  return String(node.value).replace(/^-?\d+\.\d{7,}$/, (text) =>
    String(Number(Number(text).toPrecision(7))),
  );
}

function placeholderOf(node: FullNode, attributes: Record<string, string>): string | undefined {
  const text = isEmptyPart(node, attributes) ? textsIn(node).join('') : attributes.placeholder;
  return text && WORD.test(text) ? text : undefined;
}

function isMarkedByHand({ isClickable, cursor, tag }: PageElement): boolean {
  return (
    isClickable && cursor === 'pointer' && !/^(a|button|input|label|select|summary)$/.test(tag)
  );
}

/** The same symbol can mean "open" here and "paid" there. Screen readers hear what it means. */
function explainSymbols(node: PageNode): void {
  const { name, use, description = '', children } = node;
  if (isText(node) || (use ? WORD.test(name) : children.some(saysWord))) return;
  const inside = children.flatMap((child) => findAll(child, () => true));
  const known = [name, description, ...inside.map((one) => one.description ?? '')];
  const meaning = known.find((text) => WORD.test(text));
  if (!meaning) return;
  if (use) node.name = `${name} ${meaning}`.trim();
  else node.children = [...children, textNode(` ${meaning} `)];
}

/** Comes last, so that signs are no part of names, and rows don't change what can be clicked. */
function tellLoneSigns(node: PageNode, elements: Map<string, PageElement>): void {
  for (const child of node.children) tellLoneSigns(child, elements);
  const sign = elements.get(node.id)?.loneSign;
  if (sign) {
    // The letters that fonts have for pictures say nothing beside it.
    for (const text of findAll(node, isText)) text.name = text.name.replace(/\p{Co}/gu, '');
    addBeforeText(node, { ...textNode(` (${sign}) `), isLoneSign: true });
  }
  if (node.children.some(({ id }) => elements.get(id)?.isBoxedCell)) {
    node.children = putInRows(node.children, newNode);
  }
}

/** Adds a sign before the first word. */
function addBeforeText(node: PageNode, sign: PageNode): void {
  const at = node.children.findIndex(saysWord);
  const first = node.children[at];
  if (first && !isText(first) && !first.use) addBeforeText(first, sign);
  else node.children = node.children.toSpliced(Math.max(at, 0), 0, sign);
}

const textNode = (name: string) => newNode('StaticText', name);

function newNode(role: string, name: string): PageNode {
  const elementHandle = async () => null;
  return complete({ role, name, elementHandle }, new Map());
}

function roleOfUnheard({ tag, isUpload }: PageElement): string | null {
  if (isUpload) return HIDDEN_UPLOAD;
  return tag === 'label' ? 'LabelText' : null;
}

/** Whether a list is its own button: its options are shown only after a click on it. */
function isOwnButton({ role }: FullNode, attributes: Record<string, string>): boolean {
  const { tabindex, 'aria-expanded': expanded } = attributes;
  return role === 'listbox' && expanded !== undefined && Number(tabindex) >= 0;
}

/**
 * Some menus call themselves lists, but nothing in them can be chosen: each item does something. Returns whether
 * it is one.
 */
function offerCommands(list: PageNode, elements: Map<string, PageElement>): boolean {
  const items = findAll(list, ({ role }) => role === 'option');
  const canBeChosen = ({ id }: PageNode) => {
    const { 'aria-selected': selected, 'aria-checked': checked } =
      elements.get(id)?.attributes ?? {};
    return (selected ?? checked) !== undefined;
  };
  if (items.length === 0 || items.some(canBeChosen)) return false;
  list.use = undefined;
  for (const item of items) {
    const opensMenu = item.children.some((child) => hasAny(child, ({ use }) => Boolean(use)));
    item.use = opensMenu ? undefined : 'menuitem';
  }
  return true;
}

/** Returns what a list says beside its options. */
function textsBeside(node: FullNode): string[] {
  if (node.role === 'option') return [];
  return isText(node) ? [node.name ?? ''] : (node.children ?? []).flatMap(textsBeside);
}

function wayToUse(node: FullNode, attributes: Record<string, string>): string | undefined {
  const { role, value, expanded, haspopup } = node;
  if (role === 'button' && attributes.type === 'file') return 'upload';
  if (attributes['aria-expanded'] === 'false' && isOwnButton(node, attributes)) return 'section';
  const opensList = haspopup === 'listbox' && attributes.tabindex !== '-1';
  if (opensList && /^(button|textbox)$/.test(role)) return 'combobox';
  if (role === 'button' && expanded !== undefined && !haspopup) return 'section';
  const isEditable = /^(|true|plaintext-only)$/.test(attributes.contenteditable ?? 'false');
  if (isEditable || (role === 'generic' && value !== undefined)) return 'textbox';
  return USABLE.test(role) ? role : OTHER_USES[role];
}

function optionsIn({ role, name, children }: PageNode, around = ''): PageNode[] {
  const group = role === 'group' ? name : around;
  return children.flatMap((child) =>
    child.role === 'option' ? [{ ...child, group }] : optionsIn(child, group),
  );
}

/**
 * Whether a list can't be used itself: pages hide the browser's own behind one that they have made, and tell
 * screen readers of options that are elsewhere.
 */
function isForShow(
  list: PageElement,
  options: PageNode[],
  elements: Map<string, PageElement>,
): boolean {
  if (list.tag !== 'select') return list.isUnseen || options.length === 0;
  let around: PageElement | undefined = list;
  while (around && !around.isUnseen) around = elements.get(around.parent);
  return list.attributes.tabindex === '-1' && around !== undefined;
}
