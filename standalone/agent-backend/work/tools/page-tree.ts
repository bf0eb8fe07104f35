import type { CDPSession, Frame, Page, SerializedAXNode } from 'puppeteer-core';

/** Something on a page, as screen readers know it. */
export interface PageNode extends Omit<SerializedAXNode, 'children'> {
  name: string;
  /** Stays the same as long as the element exists. No other element ever has it. */
  id: string;
  /** What it is to those who can use it, for example "button". */
  use?: string;
  /** What a list offers to choose from. */
  options?: PageNode[];
  /** The group of an option. */
  group?: string;
  children: PageNode[];
  /** Whether it is part of a line of text. */
  isInline: boolean;
  columns: number;
  rows: number;
}

/** Puppeteer has these for itself, so its types leave them out. */
type FullNode = SerializedAXNode & {
  backendNodeId?: number;
  loaderId?: string;
  children?: FullNode[];
};
type FullFrame = Frame & { _id: string; _loaderId: string; client: CDPSession };

/** What screen readers aren't told. */
interface Element {
  attributes: Record<string, string>;
  isClickable: boolean;
  display: string;
  cursor: string;
}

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
const MOST_COLUMNS = 100;
/** Whatever has more of them is no card, but a part of the page. */
const MOST_TEXTS_OF_CARD = 8;

export async function readTree(page: Page): Promise<PageNode | null> {
  const [tree, elements] = await Promise.all([
    page.accessibility.snapshot({ includeIframes: true, interestingOnly: false }),
    readElements(page.frames() as FullFrame[]),
  ]);
  return tree && complete(tree, elements);
}

async function readElements(frames: FullFrame[]): Promise<Map<string, Element>> {
  const elements = new Map<string, Element>();
  const loaders = new Map(frames.map((frame) => [frame._id, frame._loaderId]));
  async function read(client: CDPSession): Promise<void> {
    const style = { computedStyles: ['display', 'cursor'] };
    const { documents, strings } = await client.send('DOMSnapshot.captureSnapshot', style);
    const textAt = (index = -1) => strings[index] ?? '';
    for (const { frameId, nodes, layout } of documents) {
      const loader = loaders.get(textAt(frameId));
      const clickable = new Set(nodes.isClickable?.index);
      const styles = new Map(
        layout.nodeIndex.map((node, at) => [node, (layout.styles[at] ?? []).map(textAt)]),
      );
      for (const [at, id] of (nodes.backendNodeId ?? []).entries()) {
        const words = nodes.attributes?.[at] ?? [];
        const attributes: Record<string, string> = {};
        // Names and values take turns.
        for (let name = 0; name < words.length; name += 2) {
          attributes[textAt(words[name])] = textAt(words[name + 1]);
        }
        const [display = '', cursor = ''] = styles.get(at) ?? [];
        const isClickable = clickable.has(at);
        elements.set(`${loader} ${id}`, { attributes, isClickable, display, cursor });
      }
    }
  }
  // Frames of other sites run in processes of their own, and can go at any time.
  await Promise.all(
    [...new Set(frames.map(({ client }) => client))].map((client) => read(client).catch(() => {})),
  );
  return elements;
}

function complete(
  node: FullNode,
  elements: Map<string, Element>,
  around = { isUsable: false, hasHand: false },
): PageNode {
  const id = `${node.loaderId} ${node.backendNodeId}`;
  const { attributes = {}, isClickable = false, display = '', cursor } = elements.get(id) ?? {};
  /** Whether the mouse becomes a hand there. Only where that begins, it says what is one whole. */
  const hasHand = cursor ? cursor === 'pointer' : around.hasHand;
  const beginsHand = hasHand && !around.hasHand;
  const use = wayToUse(node, attributes);
  const children = WHOLE.test(use ?? '')
    ? []
    : (node.children ?? []).map((child) =>
        complete(child, elements, {
          isUsable: around.isUsable || Boolean(use),
          // The hand of a list is meant for each item, and that of a label for its field.
          hasHand: node.role === 'LabelText' || (hasHand && !(beginsHand && node.role === 'list')),
        }),
      );
  const whole: PageNode = {
    ...node,
    name: node.name ?? '',
    id,
    use,
    children,
    isInline: use ? display.startsWith('inline') : display === 'inline',
    columns: Math.min(Number(attributes.colspan) || 1, MOST_COLUMNS),
    // 0 stands for all that follow.
    rows: attributes.rowspan === '0' ? Number.POSITIVE_INFINITY : Number(attributes.rowspan) || 1,
  };
  if (use === 'listbox' || children[0]?.role === 'MenuListPopup') {
    whole.options = optionsIn(whole);
    whole.children = [];
  }
  if ((isClickable || beginsHand) && !around.isUsable && !use) offerToClick(whole, beginsHand);
  return whole;
}

function wayToUse(
  { role, value, expanded, haspopup }: FullNode,
  attributes: Record<string, string>,
): string | undefined {
  if (role === 'button' && attributes.type === 'file') return 'upload';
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
 * Many pages listen for clicks without saying that something is a button. If they do so in one place for
 * all of their elements, only the hand tells which of them are meant.
 */
function offerToClick(node: PageNode, beginsHand: boolean): void {
  const texts = findAll(node, ({ children }) =>
    children.some((child) => isText(child) && /[\p{L}\p{N}]/u.test(child.name)),
  );
  const isCard =
    beginsHand && texts.length <= MOST_TEXTS_OF_CARD && findAll(node, isRow).length === 0;
  // Others, such as a whole list, may do something else for each part.
  const isOne = texts.length < 2 || isItem(node) || isCard;
  if (!isOne || node.role === 'LabelText') return;

  const hasOthers = findAll(node, ({ use }) => Boolean(use)).length > 0;
  const isWhole = beginsHand || isItem(node);
  const button = hasOthers ? isWhole && textBesideOthers(node, texts) : node;
  if (!button) return;
  const name =
    button.name ||
    findAll(button, isText)
      .map((text) => text.name.trim())
      .join(' ');
  if (name) Object.assign(button, { name, use: 'button' });
}

/** Returns where to click on a card or row that does something else than the buttons and fields in it. */
function textBesideOthers(node: PageNode, texts: PageNode[]): PageNode | undefined {
  const others = findAll(node, ({ use, role }) => Boolean(use) || role === 'LabelText');
  // These usually do the same as the whole. In a row, links often lead elsewhere.
  if (others.some(({ use }) => use === 'radio' || (use === 'link' && !isItem(node)))) return;
  const taken = new Set(others.flatMap((one) => findAll(one, () => true)));
  return texts.find((text) => !taken.has(text));
}

const isText = ({ role }: PageNode) => role === 'StaticText';

/** The browser guesses which tables only place things side by side. */
export const isRow = ({ role }: PageNode) => role === 'row' || role === 'LayoutTableRow';

/** Whether it is a row of a table or list, and no group of them. */
function isItem(node: PageNode): boolean {
  const isListItem = ({ role }: PageNode) => role === 'listitem';
  return isRow(node) || (isListItem(node) && findAll(node, isListItem).length === 1);
}

/** Returns the nodes in the order of the page, `node` included. */
export function findAll(node: PageNode, isWanted: (one: PageNode) => boolean): PageNode[] {
  const found = isWanted(node) ? [node] : [];
  return found.concat(node.children.flatMap((child) => findAll(child, isWanted)));
}
