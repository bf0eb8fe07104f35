/*
 * Connects a page with the host in both directions through an isolated world. Reports leave the
 * page as JSON through a binding, and `watchPage` parses them for its listener. Text to paste goes
 * the other way: `pasteText` calls a function that the injected script has left in the world of
 * that name, and lets the browser insert the text unless the page has handled it.
 */
import type { CDPSession } from 'puppeteer-core';
import type { EditCommand } from '../drawn-over-page/editing.ts';

/**
 * What a headless browser doesn't report about a page: a new title, the cursor's shape, copied
 * text, and where a context menu should open. A script in an isolated world of the page watches for
 * it.
 */
export type PageReport =
  { title: string } | { cursor: string } | { copied: string } | { menu: EditCommand[] };

const WORLD = 'quelix-view';
const BINDING = 'quelixViewReport';
const PASTE = 'quelixPaste';

export async function watchPage(
  session: CDPSession,
  onReport: (report: PageReport) => void,
): Promise<void> {
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) onReport(JSON.parse(payload) as PageReport);
  });
  await session.send('Runtime.enable');
  await session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  // The function is sent as source text, so the names it needs go along as JSON. `runImmediately`
  // also covers documents that exist already.
  await session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: `(${watch})(${JSON.stringify({ BINDING, PASTE })})`,
    worldName: WORLD,
    runImmediately: true,
  });
}

/** Pages may handle pasted text themselves, for example to spread a code over several fields. */
export async function pasteText(session: CDPSession, frameId: string, text: string): Promise<void> {
  const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', {
    frameId,
    worldName: WORLD,
  });
  const { result } = await session.send('Runtime.evaluate', {
    expression: `globalThis.${PASTE}?.(${JSON.stringify(text)})`,
    contextId,
    returnByValue: true,
  });
  // The value is false if no handler cancelled the event, and undefined if the frame has no such
  // function.
  if (result.value !== true) await session.send('Input.insertText', { text });
}

/** Runs in the page, so it can't use anything defined outside. */
function watch(names: { BINDING: string; PASTE: string }): void {
  const world = globalThis as unknown as Record<string, unknown>;
  const report = (value: object) =>
    (world[names.BINDING] as (text: string) => void)(JSON.stringify(value));

  function focused(): Element | null {
    let element = document.activeElement;
    // Descends through frames and shadow roots. The document of a frame from another origin is out
    // of reach, so the search ends at the frame element.
    for (;;) {
      const inside =
        element instanceof HTMLIFrameElement
          ? element.contentDocument?.activeElement
          : element?.shadowRoot?.activeElement;
      if (!inside) return element;
      element = inside;
    }
  }
  function selectedText(): string {
    const element = focused();
    if (element && 'selectionStart' in element) {
      const { value, selectionStart, selectionEnd, type } = element as HTMLInputElement;
      // A selected password counts as no text, so the menu offers neither to copy nor to cut it.
      if (type === 'password') return '';
      // Some types of input, such as email, have null here and fall through to the document's
      // selection.
      if (selectionStart !== null) return value.slice(selectionStart, selectionEnd ?? undefined);
    }
    return String(getSelection());
  }

  // A select box would open its list in a window of its own, which nobody would see.
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(
    `:is(select:not([multiple], [size]):active, select:open), ::picker(select) { appearance: base-select }`,
  );
  document.adoptedStyleSheets.push(sheet);

  // The script runs in frames too, but only the top document's title counts.
  if (self === top) {
    let title: string | undefined;
    const checkTitle = () => {
      // The title is undefined at first, so even an empty one is reported once.
      if (document.title !== title) report({ title: document.title });
      title = document.title;
    };
    addEventListener('DOMContentLoaded', () => {
      checkTitle();
      const inside = { childList: true, characterData: true, subtree: true };
      new MutationObserver(checkTitle).observe(document.head ?? document, inside);
    });
  }

  let cursor = '';
  const onMove = ({ target }: MouseEvent) => {
    if (!(target instanceof Element)) return;
    // The last entry is the keyword after any images: "url(a.png), pointer" gives "pointer".
    const style = getComputedStyle(target).cursor.split(',').at(-1)?.trim() ?? 'auto';
    const hasText = [...target.childNodes].some((node) => node instanceof Text && node.data.trim());
    const next = style !== 'auto' ? style : hasText ? 'text' : 'default';
    if (next !== cursor) report({ cursor: next });
    cursor = next;
  };
  const onCopy = (event: ClipboardEvent) => {
    // A page that handles copying itself provides its own text, which may differ from the
    // selection.
    const own = event.defaultPrevented && event.clipboardData?.getData('text/plain');
    const text = own || selectedText();
    if (text) report({ copied: text });
  };
  const onMenu = (event: MouseEvent) => {
    // The page has suppressed the browser's menu, perhaps to show its own.
    if (event.defaultPrevented) return;
    const element = focused();
    const isEditable = element instanceof HTMLElement && element.matches(':read-write');
    const usable = ['selectAll'];
    // Selected text in an editable field allows everything; selected text elsewhere only selecting
    // all and copying.
    if (selectedText()) usable.push('copy', ...(isEditable ? ['cut'] : []));
    if (isEditable) usable.push('paste', 'pasteAndMatchStyle', 'undo', 'redo');
    report({ menu: usable });
  };
  const passive = { passive: true };
  addEventListener('mousemove', onMove, passive);
  addEventListener('copy', onCopy, passive);
  addEventListener('cut', onCopy, passive);
  addEventListener('contextmenu', onMenu, passive);

  world[names.PASTE] = (text: string): boolean => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    const how = { clipboardData, bubbles: true, cancelable: true, composed: true };
    // `dispatchEvent` returns false when a handler cancelled the event, so true here means that
    // the page took the text. The event itself inserts nothing.
    return !(focused() ?? document).dispatchEvent(new ClipboardEvent('paste', how));
  };
}
