/** A piece of text on a page. `x` and `y` are where it begins, counted from the upper left corner. */
export interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  /** Of its letters. */
  height: number;
  /** Whether the page's program ends a line here. */
  endsLine: boolean;
  isRtl: boolean;
}

/** In heights of letters. Narrower gaps are between the letters of a word. */
export const WORD_GAP = 0.15;
const LETTER = /\p{L}/u;
/** Marks belong to the text around them, also beside a foreign word or a number. */
const MARKS = /^[\s.,:;!?"'()[\]«»]+$/;
const BRACKETS = '()[]«»';

/** Whether a text is mostly Hebrew or Arabic. */
export function isReadFromRight(pieces: Piece[]): boolean {
  return countLetters(pieces.filter((piece) => piece.isRtl)) > countLetters(pieces) / 2;
}

/**
 * Programs may write a value before the label on its left, and the words of Hebrew or Arabic from the left. Returns the
 * text of a line as it is read, or null if it was written in this order.
 */
export function readInOrder(line: Piece[], isRtlPage: boolean): string | null {
  const written = line.filter((piece) => !isBlank(piece));
  const isRtl = isReadFromRight(written);
  // Numbers and foreign words are read in the order of the text around them, which can be either.
  if (!isRtl && (isRtlPage || written.some((piece) => piece.isRtl))) return null;
  const fromLeft = written.toSorted((one, other) => one.x - other.x);
  const groups = isRtl ? fromRight(fromLeft) : asGroups(fromLeft);
  const places = new Map(groups.flat().map((piece, place) => [piece, place]));
  // Accents and whatever else is drawn over a text stay beside it.
  const isMoved = written.some((piece, index) => {
    const next = written[index + 1];
    const isBefore = next && (places.get(next) ?? 0) < (places.get(piece) ?? 0);
    return isBefore && gapBetween([piece], [next]) > -piece.height / 2;
  });
  if (!isMoved) return null;
  const text = joinGroups(groups, line, isRtl);
  return isRtl ? withBrackets(text) : text;
}

const isBlank = ({ text }: Piece) => !text.trim();
const countLetters = (pieces: Piece[]) =>
  pieces.reduce((sum, { text }) => sum + text.replace(/\P{L}/gu, '').length, 0);
const asGroups = (pieces: Piece[]) => pieces.map((piece) => [piece]);

export function gapBetween(one: Piece[], other: Piece[]): number {
  const left = (group: Piece[]) => Math.min(...group.map(({ x }) => x));
  const right = (group: Piece[]) => Math.max(...group.map(({ x, width }) => x + width));
  return Math.max(left(other) - right(one), left(one) - right(other));
}

function joinGroups(groups: Piece[][], line: Piece[], isRtl: boolean): string {
  return groups.reduce((before, group, index) => {
    const last = groups[index - 1];
    const space = last && areApart(last, group, line, isRtl) ? ' ' : '';
    const [only, ...others] = group;
    const text = others.length > 0 ? joinGroups(asGroups(group), line, isRtl) : only?.text;
    return before + space + text;
  }, '');
}

/** The groups follow each other as they are read. */
function areApart(one: Piece[], next: Piece[], line: Piece[], isRtl: boolean): boolean {
  const [last, first] = [one.at(-1), next[0]];
  if (!last || !first) return false;
  if (gapBetween(one, next) > last.height * WORD_GAP) return true;
  const [from, to] = [line.indexOf(last), line.indexOf(first)];
  // The parts of a Hebrew or Arabic word may be written from the left.
  if (!isRtl && from > to) return true;
  const between = line.slice(Math.min(from, to) + 1, Math.max(from, to));
  return between.length > 0 && between.every(isBlank);
}

/** Foreign words and numbers are still read from the left. */
function fromRight(fromLeft: Piece[]): Piece[][] {
  const groups: Piece[][] = [];
  for (const piece of fromLeft) {
    const group = groups.at(-1);
    const last = group?.at(-1);
    if (group && last && isOneText(last, piece)) group.push(piece);
    else groups.push([piece]);
  }
  return groups.flatMap(withoutMarks).reverse();
}

function isOneText(one: Piece, next: Piece): boolean {
  if (one.isRtl || next.isRtl) return false;
  const areWords = LETTER.test(one.text) && LETTER.test(next.text);
  return areWords || gapBetween([one], [next]) < one.height * WORD_GAP;
}

/** Parts the marks around a group from it. */
function withoutMarks(group: Piece[]): Piece[][] {
  const isWord = ({ text }: Piece) => !MARKS.test(text);
  const [first, last] = [group.findIndex(isWord), group.findLastIndex(isWord)];
  if (first < 0) return asGroups(group);
  return [
    ...asGroups(group.slice(0, first)),
    group.slice(first, last + 1),
    ...asGroups(group.slice(last + 1)),
  ];
}

/** Some programs write brackets as they look in a text that is read from the right. */
function withBrackets(text: string): string {
  if (!/^[^([«]*[)\]»]/.test(text)) return text;
  // Each stands beside its counterpart.
  return text.replace(/[()[\]«»]/g, (bracket) => BRACKETS.charAt(BRACKETS.indexOf(bracket) ^ 1));
}
