/** Returns the text as the user sees it in the field. */
export function serializeRichInput(field: Element): string {
  // A trailing <br> doesn't show a line of its own; it only keeps the previous one open.
  return textIn(field).replace(/\n$/, '').replaceAll('\u00a0', ' ');
}

export interface TextRange {
  start: number;
  end: number;
}

/** The selection as offsets into the field's text, or undefined if the caret is elsewhere. */
export function getSelectedText(field: Element): TextRange | undefined {
  const selection = getSelection();
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  if (!field.contains(range.commonAncestorContainer)) return undefined;
  const end = textOffsetOf(field, range.endContainer, range.endOffset);
  const start = range.collapsed
    ? end
    : textOffsetOf(field, range.startContainer, range.startOffset);
  return { start, end };
}

/** Whether what is typed next replaces everything that is written. */
export function isAllSelected(text: string, { start, end }: TextRange): boolean {
  return start < end && (text.slice(0, start) + text.slice(end)).trim() === '';
}

function textOffsetOf(field: Element, container: Node, offset: number): number {
  const before = document.createRange();
  before.selectNodeContents(field);
  before.setEnd(container, offset);
  return textIn(before.cloneContents()).length;
}

/** Places the caret at an offset of the text, but never inside a chip. */
export function restoreCaretAtOffset(field: Element, offset: number): void {
  const caret = document.createRange();
  caret.selectNodeContents(field);
  caret.collapse(false);
  let left = offset;
  for (const leaf of leavesOf(field)) {
    const length = textOf(leaf).length;
    const parent = leaf.parentElement;
    const chip = parent === field || parent?.isContentEditable ? undefined : parent;
    if (leaf instanceof Text && !chip && left <= length) {
      caret.setStart(leaf, left);
      break;
    }
    if (left <= 0) {
      caret.setStartBefore(chip ?? leaf);
      break;
    }
    left -= length;
  }
  caret.collapse(true);
  const selection = getSelection();
  selection?.removeAllRanges();
  selection?.addRange(caret);
}

const CARET_MARGIN = 8;

export function scrollCaretIntoView(field: Element): void {
  const selection = getSelection();
  if (!selection?.rangeCount || !field.contains(selection.anchorNode)) return;
  const range = selection.getRangeAt(0);
  // On an empty line the caret has no box, but the <br> next to it does.
  const beside = range.startContainer.childNodes[range.startOffset];
  const caret =
    range.getClientRects()[0] ??
    (beside instanceof Element ? beside.getBoundingClientRect() : undefined);
  if (!caret) return;
  const view = field.getBoundingClientRect();
  if (caret.bottom > view.bottom - CARET_MARGIN) {
    field.scrollTop += caret.bottom - view.bottom + CARET_MARGIN;
  } else if (caret.top < view.top + CARET_MARGIN) {
    field.scrollTop -= view.top + CARET_MARGIN - caret.top;
  }
}

type Leaf = Text | HTMLBRElement;

function* leavesOf(root: Node): Generator<Leaf> {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  while (walker.nextNode()) {
    const node = walker.currentNode;
    if (node instanceof Text || node instanceof HTMLBRElement) yield node;
  }
}

function textIn(root: Node): string {
  return Array.from(leavesOf(root), textOf).join('');
}

function textOf(leaf: Leaf): string {
  return leaf instanceof Text ? leaf.data : '\n';
}
