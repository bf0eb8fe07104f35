import type { CDPSession, Frame, Page } from 'puppeteer-core';

/** Puppeteer has these for itself, so its types leave them out. */
export type FullFrame = Frame & { _id: string; _loaderId: string; client: CDPSession };

/** What screen readers aren't told about an element or a text. */
export interface PageElement {
  /** In lower case. "#text" for a text. */
  tag: string;
  /** What a text says. */
  text: string;
  attributes: Record<string, string>;
  isClickable: boolean;
  /** Empty for a text. */
  display: string;
  cursor: string;
  /** Whether its text is drawn with a line through it. */
  isStruck: boolean;
  /** Whether it stands higher than the text before it, as the cents of a price do. */
  isRaised: boolean;
  /** Whether the page hides a whole part with it from screen readers, as behind a dialog. */
  isBehindDialog: boolean;
  isLargePicture: boolean;
  /** Whether it is a field for files. */
  isUpload: boolean;
  /** Whether it takes no room, or can be looked through. What is in it may still be seen. */
  isUnseen: boolean;
  /** Whether nothing in it can be seen. */
  isTransparent: boolean;
  /** Whether it only takes its room. What is in it may be seen. */
  isHidden: boolean;
  /** What fills it, and for a drawn text the text itself. */
  look: string;
  /** The text that is drawn, also by a style. */
  drawn: string;
  /** How bold its text is. Some fonts for pictures draw others in bold. */
  weight: string;
  /** The color of texts in it. */
  color: string;
  /** The color in which its text or shape is drawn. */
  ink: string;
  /** The pictures with which a style fills it. */
  filling: string;
  /** The color of its box, or of the line below. */
  paint: string;
  /** In pixels, as are the following. */
  left: number;
  top: number;
  width: number;
  height: number;
  /** What signs that begin with it say without words, such as four of five stars. */
  signs?: string;
  /** What single signs in it are called, such as the cross before what a plan doesn't include. */
  loneSign?: string;
  /** Whether `loneSign` is all that a cell has in a table of plain boxes. */
  isBoxedCell?: boolean;
  /** The id of the element around it. */
  parent: string;
  /** How many elements and texts of its document come before it. */
  place: number;
}

const STYLES = [
  ...['display', 'cursor', 'text-decoration-line', 'float', 'position', 'vertical-align'],
  ...['visibility', 'width', 'height', 'opacity'],
  ...['color', 'fill', 'background-image'],
  ...['stroke', 'mask-image', 'background-position'],
  ...['font-weight', 'background-color', 'border-bottom-width', 'border-bottom-color'],
];
/** The attributes that say what a picture shows. */
const SHAPES = ['src', 'd', 'points', 'href', 'xlink:href'];
export const INVISIBLE = 'rgba(0, 0, 0, 0)';
const TEXT_ELEMENT = /^(span|s|del|strike|p)$/;
const PICTURE = /^(img|canvas|svg)$/;
/** In pixels. Smaller pictures are mostly symbols. */
const LARGE = { width: 200, height: 150 };

/** Returns all of them by the id that `idOf` gives them. */
export async function readElements(page: Page): Promise<Map<string, PageElement>> {
  const frames = page.frames() as FullFrame[];
  const elements = new Map<string, PageElement>();
  const loaders = new Map(frames.map((frame) => [frame._id, frame._loaderId]));
  async function read(client: CDPSession): Promise<void> {
    const snapshot = { computedStyles: STYLES };
    const { documents, strings } = await client.send('DOMSnapshot.captureSnapshot', snapshot);
    const textAt = (index = -1) => strings[index] ?? '';
    for (const { frameId, nodes, layout } of documents) {
      const loaderId = loaders.get(textAt(frameId));
      const ids = (nodes.backendNodeId ?? []).map((backendNodeId) =>
        idOf({ loaderId, backendNodeId }),
      );
      const clickable = new Set(nodes.isClickable?.index);
      // What a style adds before or after an element is drawn without a text of its own in the page.
      const boxes = new Map<number, { bounds: number[]; drawn: string }>();
      for (const [at, node] of layout.nodeIndex.entries()) {
        const drawn = textAt(layout.text[at]);
        // Such a picture also has an empty text, which takes no room.
        if (drawn || !boxes.has(node)) boxes.set(node, { bounds: layout.bounds[at] ?? [], drawn });
      }
      const styles = new Map(
        layout.nodeIndex.map((node, at) => [node, (layout.styles[at] ?? []).map(textAt)]),
      );
      for (const [place, id] of ids.entries()) {
        const tag = textAt(nodes.nodeName?.[place]).toLowerCase();
        const words = nodes.attributes?.[place] ?? [];
        const attributes: Record<string, string> = {};
        // Names and values take turns.
        for (let name = 0; name < words.length; name += 2) {
          attributes[textAt(words[name])] = textAt(words[name + 1]);
        }
        const [display = '', cursor = '', line = '', float = '', position = '', align, ...box] =
          styles.get(place) ?? [];
        const { bounds: [left = 0, top = 0, width = 0, height = 0] = [], drawn = '' } =
          boxes.get(place) ?? {};
        const shapes = SHAPES.map((name) => attributes[name]);
        const [color = '', fill, image = '', stroke, mask = '', offset, weight = '', ...paint] =
          box.slice(4);
        const isMasked = mask.includes('url(');
        const parent = ids[nodes.parentIndex?.[place] ?? -1] ?? '';
        // The line through a text doesn't reach into these.
        const isApart =
          /inline-|left|right|absolute|fixed/.test(`${display} ${float} ${position}`) &&
          !isUnseen(box);
        const isInStruck = !isApart && elements.get(parent)?.isStruck === true;
        // Single texts are hidden where screen readers hear them in other words.
        const isHiddenPart = attributes['aria-hidden'] === 'true' && !TEXT_ELEMENT.test(tag);
        elements.set(id, {
          tag,
          text: textAt(nodes.nodeValue?.[place]),
          attributes,
          isClickable: clickable.has(place),
          display,
          cursor,
          isStruck: isInStruck || line.includes('line-through'),
          isRaised: tag === 'sup' || align === 'super' || elements.get(parent)?.isRaised === true,
          isBehindDialog: isHiddenPart || elements.get(parent)?.isBehindDialog === true,
          isUpload: tag === 'input' && attributes.type === 'file',
          isLargePicture: PICTURE.test(tag) && isLarge(box),
          isUnseen: isUnseen(box),
          isTransparent: isTransparent(box),
          isHidden: box[0] === 'hidden',
          look: [drawn, ...shapes, ...box.slice(3, 7)].filter(Boolean).join(' '),
          drawn,
          weight,
          color,
          ink: drawn || isMasked ? color : `${fill} ${stroke}`,
          filling: isMasked || image.includes('url(') ? `${image} ${mask} ${offset}` : '',
          paint: paintOf(paint),
          left,
          top,
          width,
          height,
          parent,
          place,
        });
      }
    }
  }
  // Frames of other sites run in processes of their own, and can go at any time.
  await Promise.all(
    [...new Set(frames.map(({ client }) => client))].map((client) => read(client).catch(() => {})),
  );
  strikeHeardTexts(elements);
  return elements;
}

/** Pages draw many prices for the eyes only, and have the same text for screen readers beside them. */
function strikeHeardTexts(elements: Map<string, PageElement>): void {
  const texts = [...elements.values()].filter(({ tag }) => tag === '#text');
  const keyOf = ({ parent, text }: PageElement) => `${elements.get(parent)?.parent} ${text.trim()}`;
  const struck = new Set(texts.filter(({ isStruck }) => isStruck).map(keyOf));
  for (const text of texts) {
    if (elements.get(text.parent)?.isUnseen && struck.has(keyOf(text))) text.isStruck = true;
  }
}

export function idOf(node: { loaderId?: string; backendNodeId?: number }): string {
  return `${node.loaderId} ${node.backendNodeId}`;
}

function paintOf([inside = '', lineWidth, line = '']: string[]): string {
  const drawn = [inside, lineWidth === '0px' ? '' : line];
  return drawn.filter((color) => color && color !== INVISIBLE).join(' ');
}

function isLarge([visibility, width = '', height = '']: string[]): boolean {
  const isSeen = visibility === 'visible';
  return isSeen && parseFloat(width) >= LARGE.width && parseFloat(height) >= LARGE.height;
}

function isUnseen(box: string[]): boolean {
  const [, width = '', height = ''] = box;
  return parseFloat(width) <= 1 || parseFloat(height) <= 1 || isTransparent(box);
}

const isTransparent = ([, , , opacity]: string[]) => opacity === '0';
