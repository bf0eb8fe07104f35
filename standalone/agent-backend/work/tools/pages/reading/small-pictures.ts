import type { PageElement } from './unheard-by-screen-readers.ts';

/** Fonts for pictures have letters of their own. */
const GLYPHS = /^\p{Co}+$/u;
/** What texts can draw in place of a picture. Others, such as arrows and smileys, mostly only adorn a text. */
const MARK = /^[✓✔✅☑✗✘✕✖×❌❎☒●○+–—−-]\uFE0F?$/u;
/** Some fonts draw one picture for a whole word. */
const DRAWN_WORD = /^[a-z_]{4,}$/;
const PICTURE = /^(img|svg|canvas|video)$/;
const DRAWN_BY_BROWSER = /^(iframe|embed|object|progress|meter|input|select|textarea|button)$/;
const USUAL_MARKER = /^[•◦▪‣▸–-]?$|[\p{L}\p{N}]/u;
/** In pixels. Others are no signs, but pictures, boxes or lines. */
const SIZE = { least: 6, most: 64 };

/** What is drawn without a text, by the id of the element or text that draws it. */
export interface Pictures {
  /** Each with its parts. */
  small: Map<string, PageElement[]>;
  large: Set<string>;
  /** Those of the small ones that are only boxes and lines, as a style draws dots, ticks and crosses. */
  painted: Set<string>;
  /** All parts of the page that hold more than texts: pictures, bars, fields and the like. */
  filled: Set<string>;
}

/** `texts` has what says something. */
export function findPictures(
  elements: Map<string, PageElement>,
  texts: Map<string, string>,
): Pictures {
  const found: Pictures = {
    small: new Map(),
    large: new Set(),
    painted: new Set(),
    filled: new Set(),
  };
  const partsOf = new Map<string, PageElement[]>();
  const linesIn = new Map<string, PageElement[]>();
  const withParts = new Set(Array.from(elements.values(), ({ parent }) => parent));
  const unseen = new Set<string>();
  for (const [id, element] of elements) {
    const { parent, height, isTransparent, isHidden } = element;
    // Pages also let texts appear only when one scrolls there.
    const isClear = isTransparent && !texts.has(id);
    if (isClear || unseen.has(parent)) unseen.add(id);
    if (unseen.has(id) || isHidden) continue;
    const parts = partsOf.get(parent) ?? linesIn.get(parent);
    if (parts) parts.push(element);
    else if (isPicture(element) || isHiddenSign(element, elements)) {
      if (height > SIZE.most) found.large.add(id);
      else found.small.set(id, [element]);
    } else if (isPainted(element) && !withParts.has(id)) {
      found.small.set(id, [element]);
      found.painted.add(id);
      // A cross has two of them.
      linesIn.set(parent, found.small.get(id) ?? []);
    }
    // Styles can put a picture behind a text.
    const whole = parts ?? found.small.get(id);
    if (whole && !texts.has(id)) partsOf.set(id, whole);
  }
  for (const [id, element] of [...elements].reverse()) {
    const isPlainBox = !withParts.has(id) && !unseen.has(id) && isColored(element);
    const isOther = DRAWN_BY_BROWSER.test(element.tag) || found.large.has(id);
    if (isOther || (found.small.has(id) && !isPlainBox)) found.filled.add(id);
    // A whole cell can have a color.
    if (isPlainBox || found.filled.has(id)) found.filled.add(element.parent);
  }
  return found;
}

/** Whether what is drawn there as a text is a picture to the eye. */
export function isDrawnText(element: PageElement, elements: Map<string, PageElement>): boolean {
  const { tag, drawn } = element;
  return tag === '::marker' || GLYPHS.test(drawn.trim()) || isHiddenSign(element, elements);
}

/** Whether it is a text that is drawn as a sign, and that screen readers aren't told. */
function isHiddenSign(
  { tag, drawn, width, height, parent }: PageElement,
  elements: Map<string, PageElement>,
): boolean {
  const around = elements.get(parent);
  if (tag !== '#text' || around?.attributes['aria-hidden'] !== 'true' || around.isTransparent)
    return false;
  const text = drawn.trim();
  return MARK.test(text) || (DRAWN_WORD.test(text) && width <= height);
}

function isPicture({ tag, display, isTransparent, height, drawn, filling }: PageElement): boolean {
  if (!display || isTransparent || height < SIZE.least) return false;
  const text = drawn.trim();
  return (
    PICTURE.test(tag) ||
    GLYPHS.test(text) ||
    filling !== '' ||
    (tag === '::marker' && !USUAL_MARKER.test(text))
  );
}

function isPainted(element: PageElement): boolean {
  const long = Math.max(element.width, element.height);
  const short = Math.min(element.width, element.height);
  // Longer ones are bars.
  return isColored(element) && long <= SIZE.most && long < 2 * short;
}

function isColored({ tag, paint, drawn, isTransparent, width, height }: PageElement): boolean {
  const isLine = Math.min(width, height) < SIZE.least;
  return !isLine && paint !== '' && !drawn && !isTransparent && tag !== '#text';
}
