import type { ElementHandle } from 'puppeteer-core';
import type { PageNode } from '../reading/page-node.ts';
import { hasFramesOfOthers } from './frames-of-other-sites.ts';

/** By the type of the field. */
const WRITE = {
  date: 'Write dates as 2026-12-24.',
  time: 'Write times as 17:30.',
  'datetime-local': 'Write date and time as 2026-12-24T17:30.',
  month: 'Write months as 2026-12.',
  week: 'Write weeks as 2026-W52.',
  color: 'Write colors as #ff8800.',
  number: 'Write a number only, such as 12.5.',
  range: 'Write a number only, such as 12.5.',
};
const MOST_OPTIONS = 100;
/** In characters. Many pages react to each key. */
const MOST_TYPED = 100;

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

/** Throws an error that says why a field doesn't take a text. Nothing has been typed then. */
export async function checkText(field: ElementHandle, text: string): Promise<void> {
  const fault = await field.evaluate(
    (element, wanted, kind, write: Record<string, string>) => {
      const one = element as HTMLInputElement;
      if (one.matches(':disabled, [aria-disabled=true]')) return 'It is disabled.';
      if (kind === 'list') return '';
      if (kind === 'slider') return Number.isNaN(Number.parseFloat(wanted)) ? write.number : '';
      if (one.readOnly) return 'It is read-only; a click may open a choice.';
      const isField = one.matches(
        'textarea, input:not([type=button], [type=submit], [type=reset], [type=image], [type=checkbox], [type=radio])',
      );
      if (!isField && one.isContentEditable) return '';
      if (!isField) return "It isn't a field; use click.";
      if (!wanted) return '';
      if (one.maxLength >= 0 && wanted.length > one.maxLength) {
        return `It takes at most ${one.maxLength} characters.`;
      }
      const probe = one.cloneNode() as HTMLInputElement;
      probe.value = wanted;
      const hint = write[one.type];
      const isOther = one.type === 'color' ? !/^#[\da-f]{6}$/i.test(wanted) : !probe.value;
      if (hint && isOther) return hint;
      if (one.type === 'range' && Number(probe.value) !== Number(wanted)) {
        return `It takes ${one.min || 0} to ${one.max || 100}, in steps of ${one.step || 1}.`;
      }
      return one.form?.noValidate
        ? ''
        : `${probe.validationMessage} ${probe.validationMessage && one.title}`.trim();
    },
    text,
    await kindOf(field),
    WRITE,
  );
  if (fault) throw new Error(`"${text}" can't be typed there. ${fault}`);
}

/** Replaces what is in a field. */
export async function fill(field: ElementHandle, text: string): Promise<void> {
  await field.focus();
  const isTyped = await field.evaluate((element, wanted) => {
    const one = element as HTMLInputElement;
    // Some pages move the focus on at once.
    const isFocused = (one.getRootNode() as Document).activeElement === one;
    const isText = /^(text|textarea|search|email|url|tel|password|number)$/.test(one.type);
    if (one.isContentEditable) getSelection()?.selectAllChildren(one);
    else if (isText && isFocused) one.select();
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

/**
 * Returns a function that lists the fields that have kept a form from being sent since, each with
 * the reason.
 */
export async function watchForm(element: ElementHandle): Promise<() => Promise<string[]>> {
  const watched = await element.evaluateHandle((one) => {
    const faults: string[] = [];
    const listening = new AbortController();
    const add = ({ target }: Event) => {
      const { labels, textContent, name, validationMessage } = target as HTMLInputElement;
      const label = labels?.[0]?.textContent?.replace(textContent ?? '', '').trim();
      faults.push(`"${label || name}": ${validationMessage}`);
    };
    const { form } = one as HTMLInputElement;
    form?.addEventListener('invalid', add, { capture: true, signal: listening.signal });
    return { faults, listening };
  });
  return () =>
    watched
      .evaluate(({ faults, listening }) => {
        listening.abort();
        return faults;
      })
      // The page has gone on to another.
      .catch(() => []);
}

/** Returns how the model sees and names the options of a list. */
export function labelsOf(options: PageNode[]): string[] {
  const counts = new Map<string, number>();
  for (const { name } of options) counts.set(name, (counts.get(name) ?? 0) + 1);
  return options.map(({ name, group }) =>
    group && counts.get(name) !== 1 ? `${group}: ${name}` : name,
  );
}

/** Chooses options by their labels. `click` is for lists that the page has made itself. */
export async function choose(
  { options = [], multiselectable }: PageNode,
  text: string,
  click: (option: ElementHandle) => Promise<void>,
  note: (told: string) => void,
): Promise<void> {
  const labels = labelsOf(options);
  const chosen = (multiselectable ? text.split('\n') : [text]).map((line) => {
    const wanted = line.trim().toLowerCase();
    const same = labels.find((label) => label.toLowerCase() === wanted);
    const meant = same ?? onlyOneWith(labels, line);
    const found = meant === undefined ? undefined : options[labels.indexOf(meant)];
    if (!found) throw notAnOption(labels, line);
    if (same === undefined) note(`"${line}" was taken to mean "${meant}".`);
    if (found.disabled) throw new Error(`"${line}" can't be chosen now.`);
    return found;
  });
  for (const option of options) {
    const isChosen = chosen.includes(option);
    // Lists for a single choice give up the earlier one themselves.
    if (isChosen === Boolean(option.selected) || !(isChosen || multiselectable)) continue;
    const element = await option.elementHandle();
    const isDone = await element?.evaluate((one, isSelected) => {
      const list = one.closest('select');
      if (!list) return false;
      (one as HTMLOptionElement).selected = isSelected;
      for (const event of ['input', 'change']) {
        list.dispatchEvent(new Event(event, { bubbles: true }));
      }
      return true;
    }, isChosen);
    if (element && !isDone) await click(element);
  }
}

/** Returns the option that contains the text as whole words if there is exactly one. */
export function onlyOneWith(labels: string[], text: string): string | undefined {
  const words = text.trim().replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  const pattern = new RegExp(`(?<![\\p{L}\\p{M}\\p{N}])${words}(?![\\p{L}\\p{M}\\p{N}])`, 'iu');
  const [only, ...others] = words ? labels.filter((label) => pattern.test(label)) : [];
  return others.length === 0 ? only : undefined;
}

/** Names the options, or those that are similar if there are many. */
export function notAnOption(labels: string[], text: string): Error {
  if (labels.length === 0) return new Error(`The list has nothing that is called "${text}".`);
  const words = text
    .toLowerCase()
    .split(/\W+/)
    .filter((word) => word.length > 2);
  const similar = labels.filter((label) =>
    words.some((word) => label.toLowerCase().includes(word)),
  );
  const shown = labels.length > MOST_OPTIONS && similar.length > 0 ? similar : labels;
  return new Error(
    `"${text}" isn't one of the options: ${shown.slice(0, MOST_OPTIONS).join('; ')}`,
  );
}
