import { element } from './element.ts';
import type { Stage } from './stage.ts';

/**
 * A modal dialog with one form. A button runs its own action, whether it is clicked or pressed by
 * key.
 */
export class Dialog<Answer> {
  readonly box: HTMLDialogElement;
  readonly form = element('form', { method: 'dialog' });
  private readonly actions = new WeakMap<HTMLElement, () => void>();
  private settle: (answer: Answer) => void = () => {};

  constructor(
    private readonly stage: Stage,
    kind: string,
    title: string,
    /** Stays the answer if the user presses Escape. */
    private answer: Answer,
  ) {
    this.form.append(element('h1', {}, title));
    this.box = element('dialog', { class: kind, 'aria-label': title, tabindex: '-1' }, this.form);
    // Unlike a click, submitting a form can't be noticed outside the shadow root.
    this.form.addEventListener('submit', (event) => {
      event.preventDefault();
      if (event.submitter) this.actions.get(event.submitter)?.();
    });
    this.box.addEventListener('keydown', (event) => {
      // The Enter that opened this dialog may still be held down, and must not answer it too.
      if (event.key === 'Enter' && event.repeat) event.preventDefault();
      if (event.key === 'Tab') this.moveFocus(event);
    });
    this.box.addEventListener('close', () => {
      this.stage.remove(this.box);
      this.settle(this.answer);
    });
  }

  button(label: string | Node, action: () => void, attributes: Record<string, string> = {}) {
    const button = element('button', attributes, label);
    this.actions.set(button, action);
    return button;
  }

  open(): Promise<Answer> {
    const selection = keepSelection();
    return new Promise<Answer>((resolve) => {
      this.settle = (answer) => {
        selection.restore();
        resolve(answer);
      };
      this.stage.show(this.box);
    });
  }

  /** After the last button, Chromium would move the focus into its own window. */
  private moveFocus(event: KeyboardEvent): void {
    event.preventDefault();
    const stops = [
      ...this.box.querySelectorAll<HTMLElement>('button:enabled, input, [tabindex="0"]'),
    ];
    const place = stops.indexOf(event.target as HTMLElement);
    stops.at(event.shiftKey ? Math.max(place, 0) - 1 : (place + 1) % stops.length)?.focus();
  }

  close(answer: Answer): void {
    this.answer = answer;
    this.box.close();
  }
}

/** A rich text editor gets the focus back, but loses its caret. */
function keepSelection(): { restore(): void } {
  const selection = getSelection();
  const editor = document.activeElement;
  const isRichText = editor instanceof HTMLElement && editor.isContentEditable;
  const range = isRichText && selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return {
    restore() {
      if (!range || document.activeElement !== editor) return;
      selection?.removeAllRanges();
      selection?.addRange(range);
    },
  };
}
