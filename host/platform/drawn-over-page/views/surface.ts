import { fromBase64 } from '#bridge/wire.ts';
import type { EditCommand } from '../editing.ts';
import { element } from '../element.ts';
import { INTERACTIONS } from '../stage.ts';
import type { SurfaceInput, SurfacePlace } from './surface-contract.ts';
import { convertKey, editCommand, isZoomKey, modifiers } from './surface-keys.ts';

/** How long after the user copied something its text may arrive. */
const COPY_MS = 3000;
const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
const MOUSE = {
  mousedown: 'mousePressed',
  mousemove: 'mouseMoved',
  mouseup: 'mouseReleased',
} as const;

const css = `
:host { all: initial !important; position: fixed !important; left: var(--x) !important;
  top: var(--y) !important; width: var(--width) !important; height: var(--height) !important;
  z-index: var(--level) !important; border-radius: var(--radius) !important;
  opacity: var(--opacity) !important; overflow: hidden !important; contain: strict !important; }
canvas { position: absolute; inset: 0 auto auto 0; }
textarea { position: absolute; width: 1px; height: 1em; padding: 0; border: 0; opacity: 0;
  resize: none; pointer-events: none; }
`;

/**
 * Shows another browser's page. What the user does there is hidden from the window's own page,
 * whose dialogs would close on a press outside or take the focus back.
 */
export class Surface {
  private readonly host = document.createElement('div');
  private readonly canvas = element('canvas', {});
  private readonly pictures = this.canvas.getContext('bitmaprenderer');
  /** Takes the focus, so that input methods work. */
  private readonly field = element('textarea', {
    autocomplete: 'off',
    autocapitalize: 'off',
    spellcheck: 'false',
  });
  private readonly life = new AbortController();
  /** What an input method is composing. */
  private composed = '';
  private lastPicture = 0;
  private paintedPicture = 0;
  private pressedAt = { x: 0, y: 0 };
  private copyAskedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly platform: () => NodeJS.Platform,
    private readonly send: (input: SurfaceInput) => void,
  ) {
    const root = this.host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(css);
    root.adoptedStyleSheets = [sheet];
    root.append(this.canvas, this.field);
    document.documentElement.append(this.host);

    const { signal } = this.life;
    for (const type of [...INTERACTIONS, ...KEYBOARD]) {
      const listener = (event: Event) => this.onEvent(event);
      window.addEventListener(type, listener, { capture: true, passive: false, signal });
    }
    let ratio = devicePixelRatio;
    const onResize = () => {
      if (ratio === devicePixelRatio) return;
      ratio = devicePixelRatio;
      send({ pixelRatio: ratio });
    };
    window.addEventListener('resize', onResize, { signal });
  }

  get hasFocus(): boolean {
    return document.activeElement === this.host;
  }

  get lastPress(): { x: number; y: number } {
    const { left, top } = this.host.getBoundingClientRect();
    return { x: left + this.pressedAt.x, y: top + this.pressedAt.y };
  }

  place({ x, y, width, height, level, radius = 0, opacity = 1 }: SurfacePlace): void {
    const pixels = { x, y, width, height, radius };
    const { style } = this.host;
    for (const [name, value] of Object.entries(pixels))
      style.setProperty(`--${name}`, `${value}px`);
    style.setProperty('--level', String(level));
    // While it fades, the page tells of every frame: a transition of its own would begin anew with each.
    style.setProperty('--opacity', String(opacity));
  }

  async paint(picture: string, width: number): Promise<void> {
    const turn = ++this.lastPicture;
    const bitmap = await createImageBitmap(new Blob([fromBase64(picture)]));
    // A later picture was decoded first.
    if (turn < this.paintedPicture) return bitmap.close();
    this.paintedPicture = turn;
    // Drawn at its own size: until the page has adapted to a new size, it is cropped, not
    // distorted.
    const height = (width * bitmap.height) / bitmap.width;
    Object.assign(this.canvas.style, { width: `${width}px`, height: `${height}px` });
    this.pictures?.transferFromImageBitmap(bitmap);
  }

  setCursor(cursor: string): void {
    // The value comes from a foreign page's style, which could also name an image to load.
    if (/^[a-z-]+$/.test(cursor)) this.canvas.style.cursor = cursor;
  }

  copy(text: string): void {
    // Only the user may fill the clipboard, not an agent that drives the page.
    if (performance.now() - this.copyAskedAt > COPY_MS) return;
    this.copyAskedAt = Number.NEGATIVE_INFINITY;
    navigator.clipboard.writeText(text).catch(() => {});
  }

  /** Returns false for pasting, where the window's own browser has to provide the text first. */
  runEditCommand(command: EditCommand): boolean {
    if (command === 'paste' || command === 'pasteAndMatchStyle') return false;
    this.expectCopy(command);
    this.send({ key: { type: 'rawKeyDown', key: 'Unidentified', commands: [command] } });
    this.send({ key: { type: 'keyUp', key: 'Unidentified' } });
    return true;
  }

  close(): void {
    this.life.abort();
    this.host.remove();
  }

  private expectCopy(command: EditCommand | undefined): void {
    if (command === 'copy' || command === 'cut') this.copyAskedAt = performance.now();
  }

  private onEvent(event: Event): void {
    if (event.target !== this.host) {
      this.onPageEvent(event);
      return;
    }
    event.stopImmediatePropagation();
    // Chromium marks its own event as not trusted. Its text isn't used.
    if (event.type === 'compositionend') this.endComposition();
    if (!event.isTrusted) return;
    if (event instanceof WheelEvent) this.onWheel(event);
    else if (event.type in MOUSE) this.onMouse(event as MouseEvent);
    else if (event instanceof KeyboardEvent) this.onKey(event);
    else if (event.type === 'compositionupdate') this.compose((event as CompositionEvent).data);
    else if (event instanceof InputEvent) this.onInput(event);
    else if (event instanceof ClipboardEvent) {
      event.preventDefault();
      const text = event.clipboardData?.getData('text/plain');
      if (event.type === 'paste' && text) this.send({ pasted: text });
    } else if (event.type === 'pointerdown') {
      // Lets the user drag a selection beyond the surface's edge.
      this.canvas.setPointerCapture((event as PointerEvent).pointerId);
    } else if (UNWANTED.has(event.type)) event.preventDefault();
  }

  /** A dialog of the page would take the focus back if it learned where the focus went. */
  private onPageEvent(event: Event): void {
    if (event.type !== 'focusout' || (event as FocusEvent).relatedTarget !== this.host) return;
    event.stopImmediatePropagation();
    event.target?.dispatchEvent(new FocusEvent('focusout', { bubbles: true, composed: true }));
  }

  private onMouse(event: MouseEvent): void {
    const at = this.at(event);
    if (event.type === 'mousedown') {
      this.pressedAt = at;
      // Input methods show their candidates at the field.
      Object.assign(this.field.style, { left: `${at.x}px`, top: `${at.y}px` });
      this.field.focus({ preventScroll: true });
      event.preventDefault();
    }
    const isMove = event.type === 'mousemove';
    this.send({
      mouse: {
        ...at,
        type: MOUSE[event.type as keyof typeof MOUSE],
        button: isMove ? heldButton(event.buttons) : BUTTONS[event.button],
        buttons: event.buttons,
        clickCount: isMove ? 0 : event.detail,
        modifiers: modifiers(event),
      },
    });
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    const { deltaX, deltaY } = event;
    this.send({
      mouse: {
        ...this.at(event),
        type: 'mouseWheel',
        deltaX,
        deltaY,
        modifiers: modifiers(event),
      },
    });
  }

  private onKey(event: KeyboardEvent): void {
    // An input method or a dead key is composing text.
    if (event.isComposing || event.key === 'Process' || event.key === 'Dead') return;
    if (event.type === 'keypress' || isZoomKey(event)) return;
    const command = editCommand(event, this.platform());
    // The browser follows up with a `paste` event.
    if (command === 'paste' || command === 'pasteAndMatchStyle') return;
    event.preventDefault();
    if (event.type === 'keydown') this.expectCopy(command);
    this.send(convertKey(event, this.platform()));
  }

  private compose(text: string): void {
    this.composed = text;
    this.send({ composition: text });
  }

  private endComposition(): void {
    if (this.composed) this.send({ text: this.composed });
    this.composed = '';
    this.field.value = '';
  }

  /** Text that wasn't typed with a key, for example from an emoji picker. */
  private onInput(event: InputEvent): void {
    if (event.type !== 'beforeinput' || event.isComposing || !event.data) return;
    event.preventDefault();
    this.send({ text: event.data });
  }

  private at({ clientX, clientY }: MouseEvent): { x: number; y: number } {
    const { left, top } = this.host.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }
}

const KEYBOARD = [
  ...['keydown', 'keyup'],
  ...['compositionstart', 'compositionupdate', 'compositionend'],
];
const UNWANTED = new Set(['contextmenu', 'dragover', 'drop', 'dragstart']);

function heldButton(buttons: number) {
  if (buttons & 1) return 'left';
  if (buttons & 2) return 'right';
  return buttons & 4 ? 'middle' : 'none';
}
