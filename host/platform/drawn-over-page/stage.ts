import { css } from './styles.ts';

/**
 * Where everything is drawn: a closed root above all that the page shows. It exists only while there
 * is something in it, so that a page load costs nothing.
 *
 * What the user does in here is not the page's business: a page closes its own menus and dialogs on
 * a press or a focus elsewhere, and answers keys. Events are therefore taken at the window, before
 * the page's scripts see them, and the few that the layer's own parts need are repeated inside the
 * root, which a repeated event doesn't leave.
 */
export class Stage {
  private host: HTMLElement | undefined;
  private root: ShadowRoot | undefined;
  private readonly shown: HTMLElement[] = [];
  private listening: AbortController | undefined;

  /** True while a dialog is open. */
  get isModal(): boolean {
    return this.shown.some((part) => part instanceof HTMLDialogElement && part.isConnected);
  }

  show(part: HTMLElement): void {
    const isDialog = part instanceof HTMLDialogElement;
    this.root ??= this.makeRoot();
    if (this.shown.length === 0) {
      // While the page shows a modal dialog, nothing outside that dialog can be clicked.
      const pageDialog = isDialog
        ? undefined
        : [...document.querySelectorAll('dialog:modal')].at(-1);
      this.appear(pageDialog ?? document.documentElement);
    }
    this.shown.push(part);
    this.root.append(part);
    if (isDialog) part.showModal();
    else part.showPopover();
  }

  remove(part: HTMLElement): void {
    const place = this.shown.indexOf(part);
    if (place < 0) return;
    this.shown.splice(place, 1);
    if (part instanceof HTMLDialogElement) part.close();
    part.remove();
    if (this.shown.length > 0) return;
    this.listening?.abort();
    this.host?.remove();
  }

  /** Closes the dialog with this id without an answer. */
  dismiss(id: string): void {
    const dialog = this.shown.find((part) => part.id === id);
    if (dialog instanceof HTMLDialogElement) dialog.close();
  }

  /** Passes a key press to the topmost part and hides it from the page. */
  takeKey(event: KeyboardEvent): void {
    event.stopImmediatePropagation();
    const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat, isComposing } = event;
    const keys = { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat, isComposing };
    const target = this.root?.activeElement ?? this.shown.at(-1);
    dispatchCopy(event, new KeyboardEvent(event.type, { ...keys, ...INSIDE }), target);
  }

  private makeRoot(): ShadowRoot {
    this.host = document.createElement('div');
    const root = this.host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(css);
    root.adoptedStyleSheets = [sheet];
    return root;
  }

  private appear(parent: Element): void {
    if (!this.host) return;
    const page = document.documentElement;
    // A page without a colour scheme follows the system's.
    const scheme = getComputedStyle(page).colorScheme;
    this.host.style.setProperty('--scheme', scheme === 'normal' ? 'light dark' : scheme);
    this.host.dir = getComputedStyle(document.body ?? page).direction;
    parent.append(this.host);

    this.listening = new AbortController();
    const options = { capture: true, passive: false, signal: this.listening.signal };
    for (const type of INTERACTIONS) {
      window.addEventListener(type, (event) => this.take(event), options);
    }
  }

  private take(event: Event): void {
    if (event.target !== this.host) return;
    event.stopImmediatePropagation();
    if (!event.isTrusted) return;
    if (event instanceof MouseEvent && REPEATED.has(event.type)) {
      const { clientX, clientY, button, buttons, ctrlKey, metaKey, shiftKey } = event;
      const keys = { ctrlKey, metaKey, shiftKey };
      const at = { clientX, clientY, button, buttons };
      const copy = new MouseEvent(event.type, { ...at, ...keys, ...INSIDE });
      dispatchCopy(event, copy, this.root?.elementFromPoint(clientX, clientY));
    } else if (event.type === 'input') {
      dispatchCopy(event, new Event('input', INSIDE), this.root?.activeElement);
    } else if (UNWANTED.has(event.type)) {
      event.preventDefault();
    }
  }
}

const INSIDE = { bubbles: true, cancelable: true, composed: false };
const REPEATED = new Set(['mousedown', 'mousemove', 'mouseup', 'dblclick']);
// They would open Chromium's own menu, or a dropped file in place of the page.
const UNWANTED = new Set(['contextmenu', 'dragover', 'drop']);
/** Every event that mouse, clipboard and typing cause on an element. */
export const INTERACTIONS = [
  ...UNWANTED,
  ...REPEATED,
  ...['pointerdown', 'pointermove', 'pointerup', 'pointerover', 'pointerout', 'pointercancel'],
  ...['mouseover', 'mouseout', 'click', 'auxclick', 'wheel'],
  ...['touchstart', 'touchmove', 'touchend', 'keypress', 'beforeinput', 'input'],
  ...['focus', 'blur', 'focusin', 'focusout', 'copy', 'cut', 'paste', 'selectstart'],
  ...['dragstart', 'dragenter'],
];

function dispatchCopy(event: Event, copy: Event, target: Element | null | undefined): void {
  if (target && !target.dispatchEvent(copy)) event.preventDefault();
}
