import type { Piece } from './page-layout.ts';

/** What somebody has entered into a form. The edges are counted from the upper left corner of the page. */
export interface Entry {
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

/** Returns what a person sees in a field. */
export function entryOf(field: Annotation): string {
  const { subtype, fieldType, fieldValue, options = [] } = field;
  if (field.hidden || field.password) return '';
  if (subtype === 'FreeText') return oneLine(field.contentsObj?.str ?? '');
  if (field.checkBox || field.radioButton) {
    const ticked = field.checkBox ? field.exportValue : field.buttonValue;
    return fieldValue === ticked ? '☒' : '☐';
  }
  if (fieldType !== 'Tx' && fieldType !== 'Ch') return '';
  const shown = [fieldValue ?? []]
    .flat()
    .map((value) => options.find((one) => one.exportValue === value)?.displayValue ?? value);
  return oneLine(shown.join(', '));
}

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Adds entries to the text of a page, each beside its label, or below it. */
export function withEntries(pieces: Piece[], entries: Entry[]): Piece[] {
  const inOrder = entries.toSorted((one, other) => one.top - other.top || one.left - other.left);
  return inOrder.reduce(addEntry, pieces);
}

function addEntry(pieces: Piece[], entry: Entry): Piece[] {
  const { text, left, right, top, bottom } = entry;
  const texts = pieces.filter((piece) => piece.text.trim());
  const [label] = texts
    .filter(({ y, height }) => y - height / 3 > top && y - height / 3 < bottom)
    .sort((one, other) => distance(one, entry) - distance(other, entry));
  const height = label?.height ?? LETTER_HEIGHT;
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
  if (!label)
    return addLine(
      pieces,
      piece,
      texts.findLast(({ y }) => y < piece.y),
    );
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
