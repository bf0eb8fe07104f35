import { onOneLine } from '../shorten.ts';
import type { Piece } from './pdf-reading-order.ts';

/** What somebody has entered into a form. The edges are counted from the upper left corner of the page. */
export interface Entry {
  /** Empty if the field is. */
  text: string;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** The part of what PDF documents say about a field, or a text that was put on the page, that is needed here. */
export interface Annotation {
  subtype: string;
  hidden?: boolean;
  password?: boolean;
  fieldType?: string;
  fieldValue?: string | string[] | null;
  options?: { exportValue: string; displayValue: string }[];
  checkBox?: boolean;
  radioButton?: boolean;
  /** The value of the field if this box is ticked. */
  exportValue?: string;
  buttonValue?: string;
  contentsObj?: { str: string };
}

const LETTER_HEIGHT = 10;
/** Of most letters, compared to their height. */
const LETTER_WIDTH = 0.5;

/** Stands for a field that was left empty. */
const EMPTY = '____';

/** Returns what a person sees in a field, or null if there is none to see. */
export function entryOf(field: Annotation): string | null {
  const { subtype, fieldType, fieldValue, options = [] } = field;
  if (field.hidden || field.password) return null;
  if (subtype === 'FreeText') return onOneLine(field.contentsObj?.str ?? '') || null;
  if (field.checkBox || field.radioButton) {
    const ticked = field.checkBox ? field.exportValue : field.buttonValue;
    return fieldValue === ticked ? '☒' : '☐';
  }
  if (fieldType !== 'Tx' && fieldType !== 'Ch') return null;
  const shown = [fieldValue ?? []]
    .flat()
    .map((value) => options.find((one) => one.exportValue === value)?.displayValue ?? value);
  return onOneLine(shown.join(', '));
}

/** Adds entries to the text of a page, each beside its label, or below it. */
export function withEntries(pieces: Piece[], entries: Entry[]): Piece[] {
  return markEmpty(pieces, entries)
    .toSorted((one, other) => one.top - other.top || one.left - other.left)
    .reduce(addEntry, pieces);
}

/** Below a line of labels, only the empty fields before an entry show to which label it belongs. */
function markEmpty(pieces: Piece[], entries: Entry[]): Entry[] {
  const filled = entries.filter(({ text }) => text);
  return entries.flatMap((entry) => {
    if (entry.text) return entry;
    const isBefore = filled.some(
      ({ left, top, bottom }) => left >= entry.right && top < entry.bottom && entry.top < bottom,
    );
    return isBefore && !pieces.some((piece) => isBeside(piece, entry))
      ? { ...entry, text: EMPTY }
      : [];
  });
}

function isBeside({ text, y, height }: Piece, { top, bottom }: Entry): boolean {
  return Boolean(text.trim()) && y - height / 3 > top && y - height / 3 < bottom;
}

function addEntry(pieces: Piece[], entry: Entry): Piece[] {
  const { text, left, right, top } = entry;
  const texts = pieces.filter((piece) => piece.text.trim());
  const [label] = texts
    .filter((piece) => isBeside(piece, entry))
    .sort((one, other) => distance(one, entry) - distance(other, entry));
  const above = texts.findLast(({ y, height }) => y - height / 3 <= top);
  // Larger than what stands above, it would look like a heading.
  const height = label?.height ?? Math.min(above?.height ?? LETTER_HEIGHT, LETTER_HEIGHT);
  const piece: Piece = {
    text,
    x: left,
    y: label?.y ?? top + height,
    // A box that can be ticked is filled by its mark.
    width:
      text.length > 1 ? Math.min(right - left, text.length * height * LETTER_WIDTH) : right - left,
    height,
    endsLine: false,
    isRtl: label?.isRtl ?? false,
  };
  if (!label) return addLine(pieces, piece, above);
  const space = { ...piece, text: ' ', width: 0 };
  const place = pieces.indexOf(label);
  if (label.x > left) return pieces.toSpliced(place, 0, piece, space);
  const { endsLine } = label;
  return pieces.toSpliced(place, 1, { ...label, endsLine: false }, space, { ...piece, endsLine });
}

function addLine(pieces: Piece[], line: Piece, above: Piece | undefined): Piece[] {
  const added = { ...line, endsLine: true };
  if (!above) return [added, ...pieces];
  const from = pieces.indexOf(above);
  const end = pieces.findIndex(({ endsLine }, index) => index >= from && endsLine);
  if (end >= 0) return pieces.toSpliced(end + 1, 0, added);
  // The last line of a page has no end.
  return [...pieces, { ...added, text: '' }, added];
}

function distance({ x, width }: Piece, { left, right }: Entry): number {
  return Math.max(x - right, left - (x + width), 0);
}
