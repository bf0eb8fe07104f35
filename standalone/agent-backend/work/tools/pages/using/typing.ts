import { setTimeout as sleep } from 'node:timers/promises';
import type { ElementHandle } from 'puppeteer-core';
import { onOneLine } from '../../shorten.ts';
import { hasFramesOfOthers } from './frames-of-other-sites.ts';

/** In characters. Many pages react to each key. */
const MOST_TYPED = 100;
/** How long editors take to restore their own selection after they have got the focus. */
const RESTORING_MS = 100;

/**
 * Returns how a field is filled in that isn't one of the browser's lists: pages also make lists and sliders
 * of their own, such as a row of stars.
 */
export function kindOf(field: ElementHandle): Promise<'text' | 'list' | 'slider'> {
  return field.evaluate((one) => {
    const opened = one.getAttribute('aria-haspopup') ?? '';
    const isInput = one.matches('input');
    if (one.matches('[role=slider]') && !isInput) return 'slider';
    if (opened !== 'listbox' && !one.matches('[role=combobox]')) return 'text';
    if (one.matches('textarea') || (one as HTMLElement).isContentEditable) return 'text';
    // Fields for a search take any text, and others open a calendar.
    const isSearch =
      one.matches('[type=search]:not([aria-haspopup]), [enterkeyhint=search], [name=q]') ||
      one.closest('search, [role=search]');
    return isInput && (isSearch || /dialog|grid|tree|menu/.test(opened)) ? 'text' : 'list';
  });
}

/** Replaces what is in a field. */
export async function fill(field: ElementHandle, text: string): Promise<void> {
  await field.focus();
  const isTyped = await field.evaluate((element, wanted) => {
    const one = element as HTMLInputElement;
    // Some pages move the focus on at once.
    const isFocused = (one.getRootNode() as Document).activeElement === one;
    const isText = /^(text|textarea|search|email|url|tel|password|number)$/.test(one.type);
    if (one.isContentEditable) return true;
    if (isText && isFocused) one.select();
    else {
      one.value = wanted;
      for (const event of ['input', 'change']) {
        one.dispatchEvent(new Event(event, { bubbles: true }));
      }
      return false;
    }
    return true;
  }, text);
  if (!isTyped) return;
  await selectInEditor(field);
  const { keyboard } = field.frame.page();
  await checkFocus(field);
  if (!text) return keyboard.press('Backspace');
  // Typed line breaks would send the form, and long texts take long.
  if (/[\r\n]/.test(text) || text.length > MOST_TYPED) return keyboard.sendCharacter(text);
  for (const letter of text) {
    await checkFocus(field);
    // The page could still move the focus. Only as a key, a space presses buttons.
    if (letter === ' ' && hasFramesOfOthers(field)) await keyboard.sendCharacter(letter);
    else await keyboard.type(letter);
  }
}

/** Selects all that an editor has. Does nothing in other fields. */
async function selectInEditor(field: ElementHandle): Promise<void> {
  const select = () =>
    field.evaluate((one) => {
      if (!(one as HTMLElement).isContentEditable) return '';
      getSelection()?.selectAllChildren(one);
      return String(getSelection());
    });
  const selected = await select();
  if (!selected) return;
  await sleep(RESTORING_MS);
  if ((await field.evaluate(() => String(getSelection()))) !== selected) await select();
}

/** Returns the text in an editor, and nothing for other fields. */
export async function textInEditor(field: ElementHandle): Promise<string> {
  const text = await field.evaluate((one) => {
    // biome-ignore lint/performance/useDomNodeTextContent: it keeps lines apart, and leaves out what is hidden.
    const { isContentEditable, innerText } = one as HTMLElement;
    return isContentEditable ? innerText : '';
  });
  return onOneLine(text);
}

export async function pressEnter(field: ElementHandle): Promise<void> {
  await field.focus();
  await checkFocus(field);
  // The page could still move the focus.
  if (hasFramesOfOthers(field)) await field.evaluate(enter);
  else await field.frame.page().keyboard.press('Enter');
}

/** Does in a field what the key does, and nowhere else. Runs in the page, so it can't use anything defined outside. */
function enter(one: Element): void {
  const field = one as HTMLInputElement;
  const press = (type: string) => {
    const key = { key: 'Enter', code: 'Enter', keyCode: 13, which: 13 };
    const reaching = { bubbles: true, composed: true, cancelable: true };
    return field.dispatchEvent(new KeyboardEvent(type, { ...key, ...reaching }));
  };
  const isLeftToBrowser = press('keydown') && press('keypress');
  if (isLeftToBrowser && field.matches('input')) {
    field.dispatchEvent(new Event('change', { bubbles: true }));
    const parts = [...(field.form?.elements ?? [])] as HTMLInputElement[];
    const button = parts.find(({ type }) => type === 'submit');
    const others = parts.filter((part) => part !== field && part.matches('input:read-write'));
    if (button) button.click();
    else if (others.length === 0) field.form?.requestSubmit();
  } else if (isLeftToBrowser) document.execCommand('insertText', false, '\n');
  press('keyup');
}

/** Throws if the page has moved the focus into a frame of another site: keys could press a button there. */
async function checkFocus(field: ElementHandle): Promise<void> {
  const isElsewhere = await field.evaluate(({ ownerDocument }) => {
    let focused = ownerDocument.activeElement as HTMLIFrameElement | null;
    for (let inner = focused; inner; ) {
      focused = inner;
      const within = inner.shadowRoot ?? inner.contentDocument;
      inner = (within?.activeElement ?? null) as HTMLIFrameElement | null;
    }
    // Only frames have this, and it is null if the page can't look inside.
    return focused?.contentDocument === null;
  });
  if (isElsewhere) {
    throw new Error('The page has moved the focus to another site, so typing was stopped.');
  }
}
