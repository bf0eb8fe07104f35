import type { ElementHandle, Frame } from 'puppeteer-core';
import { readCalendar } from '../using/calendars.ts';
import { readForm } from './form-contents.ts';
import type { Introduction, Surroundings } from './surroundings.ts';

/** What using an element of a page can do. Its role and name only say what the page claims. */
export interface Effect {
  name: string;
  role: string;
  /** Tells it from others of the same name, or without one. */
  around: Surroundings | null;
  before: Introduction;
  /** The address of the page or frame that contains it. */
  page: string;
  /** Where it leads, if it does nothing else as far as its scripts can be known. */
  address: string;
  /** Whether it belongs to a form that has yet to be sent, or only opens a part of the page. */
  isPreparing: boolean;
  /** Whether the user can only choose from what the page offers. */
  isChoice: boolean;
  /** Whether it takes a date or time, or opens something to choose one from. */
  takesDate: boolean;
  /** What stands above a day of a calendar, such as the month. */
  month: string;
  /** What a click sends: the form's fields, line by line. */
  sends: string;
  /** What else is sent with it if it is a field, in the same way. */
  sendsBeside: string;
  /** Where a click sends the form, with its hidden fields. */
  sendsTo: string;
  /** Whether it is a link that is drawn like a button. */
  looksLikeButton: boolean;
  /** Whether its form has a field for a password. */
  hasPassword: boolean;
  /** What the page calls the picture on it. */
  icon: string;
}

/** `element` must be without scripts. `text` is what an agent wants to fill in. */
export async function effectOf(
  element: ElementHandle,
  about: Pick<Effect, 'name' | 'role' | 'around' | 'before' | 'icon'>,
  text?: string,
): Promise<Effect> {
  const { name, role } = about;
  const [own, sent, calendar, page] = await Promise.all([
    element.evaluate(readElement, role),
    element.evaluate(readForm),
    element.evaluate(readCalendar, name),
    pageOf(element.frame),
  ]);
  const isOffered = () =>
    text === undefined ? element.evaluate(isInOpenList) : element.evaluate(offers, text);
  const isChoice = own.isChoice || calendar.isChoice || (await isOffered());
  return { ...about, ...own, ...sent, ...calendar, isChoice, page };
}

/** Returns the element as the browser knows it. The page's scripts can pretend anything about it. */
export function withoutScripts(element: ElementHandle): Promise<ElementHandle> {
  // Puppeteer has this for itself, so its types leave it out.
  const frame = element.frame as unknown as {
    isolatedRealm(): { adoptHandle(handle: ElementHandle): Promise<ElementHandle> };
  };
  return frame.isolatedRealm().adoptHandle(element);
}

/** Frames without an address of their own belong to whoever has filled them, such as an advertisement. */
async function pageOf(frame: Frame): Promise<string> {
  const address = frame.url();
  const around = frame.parentFrame();
  if (!around || /^https?:/.test(address)) return address;
  // Only the page around it can have written this.
  if (address === 'about:srcdoc') return pageOf(around);
  const top = await frame.$('html');
  const origin = top && (await (await withoutScripts(top)).evaluate(() => self.origin));
  return origin && URL.canParse(origin) ? origin : new URL(address || 'about:').protocol;
}

// The functions below run in the page, so they can't use anything defined outside.

function readElement(node: Element, role: string) {
  // A label does what its field does.
  const one = ((node as HTMLLabelElement).control ?? node) as HTMLInputElement;
  const page = one.ownerDocument.location.href;
  // Scripts that are declared in this way do something else than the element itself.
  const isScripted = [node, one]
    .flatMap((part) => part.getAttributeNames())
    .some((attribute) => /^on|^(data-)?hx-|method|remote/.test(attribute));
  const href = one.matches('a[href], area[href]') ? String(Reflect.get(one, 'href')) : '';
  const [target = '', part = ''] = href.split('#');
  const isElsewhere = target !== page.split('#')[0] || /^[!/]/.test(part);
  const isLink = /^https?:/.test(href) && isElsewhere && !isScripted;

  const form = one.form ?? one.closest('form');
  const fields = [...(form?.elements ?? [])] as HTMLInputElement[];
  const submits = (field: HTMLInputElement) => /^(submit|image)$/.test(field.type);
  // A switch takes effect at once.
  const isField =
    one.matches('input, select, textarea') &&
    one.form &&
    !submits(one) &&
    !/^(button|reset)$/.test(one.type) &&
    role !== 'switch';
  // In mails, it is mostly the cell around the link that has the colour.
  const around = one.parentElement;
  const isBox = (part: Element) => {
    const { backgroundColor, borderTopWidth } = getComputedStyle(part);
    return !/^rgba\(.*, 0\)$/.test(backgroundColor) || Number.parseFloat(borderTopWidth) > 0;
  };
  const isDrawn =
    isBox(one) || (around?.textContent?.trim() === one.textContent?.trim() && isBox(around));
  // Elsewhere, switches are settings.
  const takesText = fields.some(({ type }) => /^(text|textarea|email|tel|url|number)$/.test(type));
  return {
    address: isLink ? href : '',
    isPreparing:
      !isScripted && (one.matches('details > summary') || Boolean(isField && fields.some(submits))),
    isChoice:
      !submits(one) &&
      !one.matches(':read-write') &&
      (one.matches('select, :is([aria-haspopup=listbox], [role=combobox]):not(input:read-write)') ||
        /^(checkbox|radio|option|slider|menuitemcheckbox|menuitemradio)$/.test(role) ||
        (role === 'switch' && takesText)),
    takesDate:
      /^(date|datetime-local|month|week|time)$/.test(one.type) ||
      // Many open a calendar without saying so.
      [one, one.parentElement, one.parentElement?.parentElement].some((part) =>
        /picke?r|calendar/i.test(part?.getAttribute('class') ?? ''),
      ) ||
      /^(dialog|grid)$/.test(one.getAttribute('aria-haspopup') ?? '') ||
      /^[dmyjatgм年]{1,4}([./\s-]+[\p{L}]{1,4}){1,2}$/iu.test(one.placeholder ?? ''),
    looksLikeButton: isLink && (role === 'button' || isDrawn),
    hasPassword: fields.some(({ type }) => type === 'password'),
  };
}

/** Whether it lies in the box that a list field has opened, and isn't declared to be a button. */
function isInOpenList(one: Element): boolean {
  if (one.closest('a, button, [role=button], [role=link], input')) return false;
  const root = one.getRootNode() as Document;
  const fields = root.querySelectorAll(
    '[role=combobox][aria-expanded=true], [aria-haspopup=listbox][aria-expanded=true]',
  );
  return [...fields].some((field) => {
    const id = field.getAttribute('aria-controls') ?? field.getAttribute('aria-owns') ?? '';
    const list = root.getElementById(id);
    // Some fields that open a tree name a list that doesn't exist.
    if (!list) return one.matches('[role=treeitem]');
    // Some pages keep what they tell screen readers beside what can be seen.
    const boxes = [list, list.parentElement].filter((box) => box && box !== document.body);
    return boxes.some((box) => box?.contains(one) && !box.contains(field));
  });
}

/**
 * Whether the list that it has opened shows these options, one a line, or it is the day, month or the like of a
 * date, and takes that number.
 */
function offers(field: Element, text: string): boolean {
  if (field.matches('[role=spinbutton]:not(input)')) {
    const [least, most] = ['min', 'max'].map((end) => field.getAttribute(`aria-value${end}`));
    return /^\d{1,4}$/.test(text) && Number(text) >= Number(least) && Number(text) <= Number(most);
  }
  const id = field.getAttribute('aria-controls') ?? field.getAttribute('aria-owns') ?? '';
  const list = (field.getRootNode() as Document).getElementById(id);
  const namesOf = (option: Element) => [option.getAttribute('aria-label'), option.textContent];
  const names = [...(list?.querySelectorAll('[role=option]') ?? [])].flatMap(namesOf);
  const offered = new Set(names.map((name) => name?.trim().toLowerCase()));
  return text.split('\n').every((line) => offered.has(line.trim().toLowerCase()));
}
