import { escapeHtml } from '#api/escape-html.ts';
import { createBlockReader, type MarkdownBlock } from './block-reader.ts';
import { buildCodeBlockHtml, type MarkdownLabels, type MarkdownProfile } from './code-block.ts';
import { createImageLoader } from './image-loader.ts';
import { describeMedium, holdBackOutsideMedia } from './outside-media.ts';
import { createMarkdownParser } from './parser.ts';
import { patchNodes } from './patch-nodes.ts';
import { toSafeElements } from './safe-html.ts';

export interface MarkdownViewOptions {
  profile: MarkdownProfile;
  labels: MarkdownLabels;
  canOpenFiles: boolean;
  /** The folder from which relative paths start; without one, images stay as they are. */
  basePath?: string;
  /** Returns a data address. Absent where the page can't reach the computer. */
  readImage?: (path: string) => Promise<string>;
}

export interface MarkdownView {
  /** Shows the text, and redraws only what has changed. */
  show(text: string): void;
  /** The addresses of pictures, sound and films from elsewhere, which wait for the user. */
  heldBack(): string[];
  /** Shows images that have changed. */
  refreshImages(): void;
  remove(): void;
}

/**
 * Later blocks are grouped into parts of this size, because with each added element the browser goes
 * through all its siblings.
 */
const BLOCKS_IN_PART = 50;

/** While a list begins, its first dash would make a heading of the line above. */
const LONE_DASH = /(\n[ \t>]*-)[ \t]*$/;
/** An invisible character makes the dash a list item. */
const ITEM_TO_COME = '$1 \u200b';

/** The parser would take minutes for a long text of spaces. */
const TOO_MANY_SPACES = / {1000,}/g;

interface DrawnBlock {
  block: MarkdownBlock;
  nodes: ChildNode[];
  heldBack: string[];
}

/** Renders Markdown into an element that nothing else may change. */
export function createMarkdownView(
  container: HTMLElement,
  { profile, labels, canOpenFiles, basePath, readImage }: MarkdownViewOptions,
): MarkdownView {
  const readBlocks = createBlockReader(createMarkdownParser(profile, labels));
  const images = readImage && createImageLoader(container, readImage);
  const drawn: DrawnBlock[] = [];
  const parts: HTMLElement[] = [];

  function blocksOf(text: string): readonly MarkdownBlock[] {
    if (isWholeHtmlDocument(text)) {
      const code = text.replace(/^[^\S\n]+/gm, '').trim();
      return [{ html: buildCodeBlockHtml(code, 'html', profile, labels) }];
    }
    try {
      return readBlocks(text.replace(TOO_MANY_SPACES, ' ').replace(LONE_DASH, ITEM_TO_COME));
    } catch {
      // The parser gives up on deeply nested quotes.
      return [{ html: `<p>${escapeHtml(text)}</p>` }];
    }
  }

  function placeOf(index: number): HTMLElement {
    const number = Math.floor(index / BLOCKS_IN_PART);
    if (number === 0) return container;
    const part = parts[number - 1] ?? document.createElement('div');
    if (!part.isConnected) {
      part.className = 'markdown-part';
      parts.push(container.appendChild(part));
    }
    return part;
  }

  function draw(index: number, block: MarkdownBlock): DrawnBlock {
    const elements = toSafeElements(block.html, basePath);
    const heldBack = holdBackOutsideMedia(elements);
    for (const image of elements.querySelectorAll<HTMLImageElement>('img[data-image-path]')) {
      if (images) images.fill(image);
      else image.replaceWith(describeMedium(image));
    }
    if (!canOpenFiles) {
      for (const link of elements.querySelectorAll('[data-file-path]')) {
        link.replaceWith(...link.childNodes);
      }
    }
    const wanted = [...elements.childNodes].filter(
      (node) => !(node instanceof Text) || node.data.trim(),
    );
    for (const node of wanted) {
      // Each paragraph, list and table has its own writing direction.
      if (node instanceof HTMLElement) node.dir ||= 'auto';
    }
    const place = placeOf(index);
    const next = drawn.slice(index + 1).find(({ nodes }) => nodes.length > 0)?.nodes[0];
    const before = next?.parentNode === place ? next : (place === container && parts[0]) || null;
    const nodes = patchNodes(place, drawn[index]?.nodes ?? [], wanted, before);
    return { block, nodes, heldBack };
  }

  return {
    show(text) {
      const blocks = blocksOf(text);
      blocks.forEach((block, index) => {
        if (drawn[index]?.block !== block) drawn[index] = draw(index, block);
      });
      for (const { nodes } of drawn.splice(blocks.length)) for (const node of nodes) node.remove();
      images?.watch();
    },
    heldBack: () => drawn.flatMap((one) => one.heldBack),
    refreshImages: () => images?.refresh(),
    remove() {
      images?.stop();
      container.replaceChildren();
    },
  };
}

/** Whether the text is a complete web page, not just Markdown with some HTML. */
function isWholeHtmlDocument(text: string): boolean {
  return /^\s*<(?:!doctype\s+html|html(?=[\s/>]))/i.test(text);
}
