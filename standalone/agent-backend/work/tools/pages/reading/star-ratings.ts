import { groupBy } from './group-by.ts';
import { isCell } from './signs-on-page.ts';
import { INVISIBLE, type PageElement } from './unheard-by-screen-readers.ts';

const UNREADABLE = "signs that can't be read: ask the user before you choose by them";
const SAYS = /[\p{L}\p{N}]/u;
const COUNT = { least: 3, most: 10 };
/** In pixels. Others are no signs, but pictures, boxes or dots. */
const SIZE = { least: 6, most: 64 };
const PICTURE = /^(svg|img|path|polygon|use|circle|rect|::before|::after)$/;
const USED = /^(a|button|input|select|textarea|label)$/;

/** One sign again and again. Fonts for pictures have letters of their own, which say nothing. */
const SAME_SIGNS = /^([^\p{L}\p{N}\p{Co}\s])\1*$/u;
const IN_BACKGROUND = /url\(|gradient\(/;

interface Row {
  first: PageElement;
  /** How each of them is drawn, from back to front. */
  signs: string[][];
}

/** Says how many of some like signs in a row are filled, such as the stars of a hotel, where only the eye can tell. */
export function readSigns(elements: Map<string, PageElement>): void {
  const parts = groupBy([...elements.values()], ({ parent }) => parent);
  const ids = new Map(Array.from(elements, ([id, element]) => [element, id]));
  const partsOf = (element: PageElement) => parts.get(ids.get(element) ?? '') ?? [];

  /** Each element is asked about again for all that are around it. */
  const known = new Map<PageElement, string[] | null>();
  function looksOf(element: PageElement): string[] | null {
    const looks = known.get(element) ?? (known.has(element) ? null : findLooks(element));
    known.set(element, looks);
    return looks;
  }
  /** Returns null if it says something, or can be used. */
  function findLooks(element: PageElement): string[] | null {
    const { tag, text, look, display, isTransparent } = element;
    // The half of a sign can lie there even where a whole one is shown.
    if (isTransparent) return [];
    // The names of stars that one could choose don't tell which are filled.
    const isTold = isNamed(element) && !isRadio(element);
    if (USED.test(tag) || isTold || SAYS.test(text)) return null;
    const inside = partsOf(element);
    if (inside.length === 0) return PICTURE.test(tag) && display ? [look] : [];
    const looks = inside.map(looksOf);
    return looks.includes(null) ? null : looks.flatMap((one) => one ?? []);
  }
  /** Returns the signs of a text such as "★★★", each in the colour of the text. */
  function signsOfText(element: PageElement): string[][] {
    const [only, ...others] = partsOf(element);
    const text = others.length === 0 && only?.tag === '#text' ? only.text.trim() : '';
    return SAME_SIGNS.test(text) ? Array.from(text, (sign) => [`${sign} ${element.look}`]) : [];
  }

  /** Returns what is drawn in an element, or the last one of several pictures. */
  function pictureIn(element: PageElement): PageElement {
    const last = partsOf(element).at(-1);
    return last && !PICTURE.test(element.tag) ? pictureIn(last) : element;
  }
  /** The same sign can also stand before each of several texts, or in each column. */
  function areClose(drawn: PageElement[], texts: string[][][]): boolean {
    const pictures = drawn.map(pictureIn);
    return pictures.every(({ left, width }, index) => {
      const before = pictures[index - 1];
      const gap = before && Math.max(left - before.left - before.width, before.left - left - width);
      return gap === undefined || gap < width / (texts[index]?.length || 1);
    });
  }

  const rows: Row[] = [];
  for (const [around, siblings] of parts) {
    // A number often stands beside them. Whatever is larger can hold half of the page.
    const drawn = siblings.filter(
      (one) => one.tag !== '#text' && one.display && isSmall(one) && looksOf(one),
    );
    const [first] = drawn;
    const holder = elements.get(around);
    if (!first || !holder || isNamed(holder) || isCell(first)) continue;
    const texts = drawn.map(signsOfText);
    const signs = texts.every(({ length }) => length > 0)
      ? texts.flat()
      : areSideBySide(drawn)
        ? drawn.map((one) => looksOf(one) ?? [])
        : [];
    const isRow =
      signs.length >= COUNT.least && signs.length <= COUNT.most && areClose(drawn, texts);
    if (isRow && signs.every(({ length }) => length > 0)) rows.push({ first, signs });
  }
  tellRows(rows);
  for (const element of elements.values()) {
    const around = elements.get(element.parent);
    if (!around || isNamed(around)) continue;
    tellDrawnText(element, around);
    if (element.tag !== '#text' && partsOf(element).length === 0) tellStrip(element, around);
  }
}

const textIn = (look: string) => look.replace(/ .*/s, '');
const isRadio = ({ attributes }: PageElement) => attributes.role === 'radio';
const isNamed = ({ attributes }: PageElement) =>
  Boolean(attributes['aria-label'] || attributes.title || attributes.alt);

function areSideBySide(parts: PageElement[]): boolean {
  return parts.every(({ left, width, height }, index) => {
    const before = parts[index - 1];
    const isLike = !before || (isNear(width, before.width) && isNear(height, before.height));
    const isBeside = !before || Math.abs(left - before.left) > width / 2;
    return isLike && isBeside;
  });
}
const isSmall = ({ height }: PageElement) => height >= SIZE.least && height <= SIZE.most;
const isNear = (one: number, other: number) => Math.abs(one - other) < 1;

function tellRows(rows: Row[]): void {
  /** How signs look that are filled, and that aren't. */
  const filled = new Set<string>();
  const empty = new Set<string>();
  const alike: (Row & { look: string })[] = [];
  const emptyBeside = findEmpty(rows);
  for (const { first, signs } of rows) {
    const looks = signs.map((sign) => sign.at(-1) ?? '');
    const [full = ''] = looks;
    const none = looks.at(-1) ?? '';
    const count = looks.findIndex((look) => look !== full);
    const rest = looks.slice(count + 1);
    // These only adorn something.
    if (new Set(looks).size === looks.length) continue;
    if (count < 0) alike.push({ first, signs, look: full });
    else if (rest.every((look) => look === none)) {
      // Half a sign is drawn above or below an empty one.
      const isHalfMore =
        looks[count] !== none ||
        signs[count]?.includes(full) ||
        // The last one has no empty one after it.
        emptyBeside.get(full)?.has(none) === false;
      const isHalfLess = signs[count - 1]?.includes(none);
      const halves = Number(isHalfMore) - Number(isHalfLess);
      first.signs = sayFilled(count + halves / 2, signs.length);
      filled.add(full);
      if (rest.length > 0) empty.add(none);
    }
  }
  for (const { first, signs, look } of alike) {
    if (filled.has(look) !== empty.has(look)) {
      first.signs = sayFilled(filled.has(look) ? signs.length : 0, signs.length);
    } else if (!SAME_SIGNS.test(textIn(look)) && !(isRadio(first) && isNamed(first))) {
      first.signs = UNREADABLE;
    }
  }
}

/** Returns how empty signs look, by the look of the filled ones before them. Half signs directly follow those. */
function findEmpty(rows: Row[]): Map<string, Set<string>> {
  const found = new Map<string, Set<string>>();
  for (const { signs } of rows) {
    const [full = '', ...others] = signs.map((sign) => sign.at(-1) ?? '');
    const [last = '', before] = others.toReversed();
    if (last === full || before === full) continue;
    found.set(full, (found.get(full) ?? new Set()).add(last));
  }
  return found;
}

/** Styles can add a text such as "★★★★★" and show only a part of it, or colour it in part. */
function tellDrawnText(element: PageElement, around: PageElement): void {
  const text = textIn(element.look);
  const count = Array.from(text).length;
  if (count < COUNT.least || count > COUNT.most || !SAME_SIGNS.test(text)) return;
  const isCut = element.width > around.width + 1;
  if (isCut)
    around.signs = sayFilled(Math.round((2 * count * around.width) / element.width) / 2, count);
  else if (around.look.includes(INVISIBLE)) around.signs = UNREADABLE;
}

/** The same picture of a whole row can lie above another, and be narrower. */
function tellStrip(element: PageElement, around: PageElement): void {
  const count = Math.round(around.width / around.height);
  const isStrip = [element, around].every((one) => IN_BACKGROUND.test(one.look) && isSmall(one));
  if (!isStrip || count < COUNT.least || count > COUNT.most) return;
  around.signs = sayFilled(Math.round((2 * count * element.width) / around.width) / 2, count);
}

const sayFilled = (filled: number, count: number) => `about ${filled} of ${count} filled`;
