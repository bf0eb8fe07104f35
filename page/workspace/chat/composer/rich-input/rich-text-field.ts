import {
  getSelectedText,
  isAllSelected,
  restoreCaretAtOffset,
  scrollCaretIntoView,
  serializeRichInput,
} from '#page/kit/editable-text.ts';
import { type Mentions, tokenizeRichText } from '#page/kit/rich-text.ts';
import { InputHistory, type TextAndCaret } from './input-history.ts';
import { renderRichInput } from './render-rich-input.ts';

/** `isBack` says that an undo or redo brought the text back. */
export type ReportChange = (text: string, caretOffset: number, isBack: boolean) => void;

/**
 * Keeps an editable element and a plain text in sync. The browser does the editing; the result is
 * read back, and chips are rendered over it.
 */
export class RichTextField {
  private readonly history = new InputHistory();
  private text = '';
  private hasBegun = false;
  private isComposing = false;
  private isAllReplaced = false;
  private mentions: Mentions = new Set();

  constructor(
    private readonly element: HTMLElement,
    /** If another text takes the place of all that was written, the old one ends first: it becomes empty. */
    private readonly onChange: ReportChange,
  ) {
    renderRichInput(element, '', this.mentions);
  }

  /** Only what exists becomes a chip. */
  showMentions(mentions: Mentions): void {
    this.mentions = mentions;
    if (!this.isComposing) this.draw(getSelectedText(this.element)?.end);
  }

  /** Applies a change made by the owner. */
  showValue(value: string): void {
    const isInitial = !this.hasBegun;
    this.hasBegun = true;
    // Rendering now would discard what an input method is composing.
    if (value === this.text || this.isComposing) return;
    const isFocused = document.activeElement === this.element;
    const shown = isFocused ? getSelectedText(this.element)?.end : undefined;
    const caret = shown === this.text.length ? value.length : shown;
    // An empty value means that the text was sent. Neither that nor what was there first can be undone.
    if (value && !isInitial) this.history.record(this.text, value);
    else this.history.clear();
    this.show(value, caret);
  }

  /** Called before the browser changes the field. */
  beforeInput(): void {
    const selected = getSelectedText(this.element);
    if (!this.isComposing) this.isAllReplaced = !!selected && isAllSelected(this.text, selected);
  }

  /** Called after the browser has changed the field. */
  readInput(): void {
    if (this.isComposing) return;
    const text = serializeRichInput(this.element);
    const caret = getSelectedText(this.element)?.end ?? text.length;
    this.history.record(this.text, text);
    const isChanged = text !== this.text;
    this.text = text;
    // If nothing needs re-rendering, leave the caret alone: only the browser knows which side of a
    // line break it is on.
    this.draw(caret);
    if (isChanged) this.report(text, caret, false);
  }

  /** Replaces the selection. */
  insert(inserted: string): void {
    const { length } = this.text;
    const { start, end } = getSelectedText(this.element) ?? { start: length, end: length };
    this.replace(start, end, inserted);
  }

  /** Deletes the chip next to the caret, if there is one. Returns whether there was. */
  deleteChip(direction: 'backward' | 'forward'): boolean {
    const selected = getSelectedText(this.element);
    if (!selected || selected.start !== selected.end) return false;
    let start = 0;
    for (const { type, text } of tokenizeRichText(this.text, this.mentions)) {
      const end = start + text.length;
      const isAdjacent = selected.end === (direction === 'backward' ? end : start);
      if (isAdjacent && (type === 'skill' || type === 'connector')) {
        this.replace(start, end, '');
        return true;
      }
      start = end;
    }
    return false;
  }

  undo(): void {
    this.bringBack(this.history.undo(this.text));
  }

  redo(): void {
    this.bringBack(this.history.redo(this.text));
  }

  startComposition(): void {
    this.beforeInput();
    this.isComposing = true;
  }

  /** Keeps the letters that have been composed so far. */
  endComposition(): void {
    if (!this.isComposing) return;
    this.isComposing = false;
    this.readInput();
  }

  private replace(start: number, end: number, inserted: string): void {
    const text = this.text.slice(0, start) + inserted + this.text.slice(end);
    this.isAllReplaced = isAllSelected(this.text, { start, end });
    this.history.record(this.text, text);
    this.apply({ text, caret: start + inserted.length }, false);
  }

  private bringBack(former: TextAndCaret | undefined): void {
    this.isAllReplaced = false;
    if (former) this.apply(former, true);
  }

  private apply({ text, caret }: TextAndCaret, isBack: boolean): void {
    this.show(text, caret);
    this.report(text, caret, isBack);
  }

  private report(text: string, caret: number, isBack: boolean): void {
    if (this.isAllReplaced && text) this.onChange('', 0, false);
    this.isAllReplaced = false;
    this.onChange(text, caret, isBack);
  }

  private show(text: string, caret: number | undefined): void {
    this.text = text;
    renderRichInput(this.element, text, this.mentions);
    if (caret === undefined) return;
    restoreCaretAtOffset(this.element, Math.min(caret, text.length));
    requestAnimationFrame(() => scrollCaretIntoView(this.element));
  }

  private draw(caret: number | undefined): void {
    const isChanged = renderRichInput(this.element, this.text, this.mentions);
    if (isChanged && caret !== undefined) restoreCaretAtOffset(this.element, caret);
  }
}
