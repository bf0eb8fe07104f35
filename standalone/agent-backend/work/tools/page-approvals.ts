import querystring from 'node:querystring';
import type { ElementHandle, Frame } from 'puppeteer-core';
import { say } from '../../../texts/index.ts';
import type { OutsideWords } from './outside-words.ts';
import { shortLine } from './short-line.ts';
import type { Approval } from './tool.ts';

/** What using an element of a page can do. Its role and name only say what the page claims. */
export interface Effect {
  name: string;
  role: string;
  /** The address of the page or frame that contains it. */
  page: string;
  /** Whether it leads to another address, as far as its scripts can be known. */
  isLink: boolean;
  /** Whether it belongs to a form that has yet to be sent, or only opens a part of the page. */
  isPreparing: boolean;
  /** Whether the user can only choose from what the page offers. */
  isChoice: boolean;
  /** What a click sends: the form's fields, line by line. */
  sends: string;
}

/** These usually only change what the page shows. */
const HARMLESS = /^(tab|section|checkbox|radio|combobox|listbox|option|textbox|searchbox)$/;

/** `element` must be without scripts. */
export async function effectOf(
  element: ElementHandle,
  about: Pick<Effect, 'name' | 'role'>,
): Promise<Effect> {
  const seen = await element.evaluate((node, { role }) => {
    const one = node as HTMLInputElement;
    const page = one.ownerDocument.location.href;
    // Scripts that are declared in this way do something else than the element itself.
    const isScripted = one
      .getAttributeNames()
      .some((attribute) => /^on|^(data-)?hx-|method|remote/.test(attribute));
    const address = one.matches('a[href], area[href]') ? String(Reflect.get(one, 'href')) : '';
    const [target = '', part = ''] = address.split('#');
    const isElsewhere = target !== page.split('#')[0] || /^[!/]/.test(part);
    const isLink = /^https?:/.test(address) && isElsewhere && !isScripted;

    const fields = [...(one.form?.elements ?? [])] as HTMLInputElement[];
    const submits = (field: HTMLInputElement) => /^(submit|image)$/.test(field.type);
    // A switch takes effect at once.
    const isField = !submits(one) && !/^(button|reset)$/.test(one.type) && role !== 'switch';
    const filled = fields.filter(({ type, value, checked }) =>
      /^(checkbox|radio)$/.test(type)
        ? checked
        : value && !/^(hidden|submit|button|reset)$/.test(type),
    );
    const lines = filled.map(({ labels, name: key, type, value, textContent }) => {
      // A label may contain its field.
      const label = labels?.[0]?.textContent?.replace(textContent ?? '', '').trim();
      return `${label || key}: ${type === 'password' ? '••••' : value}`;
    });
    return {
      isLink,
      isPreparing:
        !isScripted && (one.matches('details > summary') || (isField && fields.some(submits))),
      isChoice: one.tagName === 'SELECT',
      sends: submits(one) ? lines.join('\n') : '',
    };
  }, about);
  return { ...about, ...seen, page: pageOf(element.frame) };
}

/** Returns the element as the browser knows it. The page's scripts can pretend anything about it. */
export function withoutScripts(element: ElementHandle): Promise<ElementHandle> {
  // Puppeteer has this for itself, so its types leave it out.
  const frame = element.frame as unknown as {
    isolatedRealm(): { adoptHandle(handle: ElementHandle): Promise<ElementHandle> };
  };
  return frame.isolatedRealm().adoptHandle(element);
}

/** Frames without an address of their own belong to the page around them. */
function pageOf(frame: Frame): string {
  const around = frame.parentFrame();
  return around && !/^https?:/.test(frame.url()) ? pageOf(around) : frame.url();
}

/** Returns null if the agents have the address from outside. */
export function approvalToOpen(address: string, words: OutsideWords): Approval | null {
  if (words.hasAddress(address)) return null;
  // The address can have codes of codes.
  const written = querystring.unescape(querystring.unescape(address));
  const site = words.user.siteOfSecretIn(written, address);
  if (!site) return approvalToTell(address, address);
  const place = placeOf(address);
  return {
    kind: 'misdirect',
    ...about(address),
    question: say('Open an address on {place} that contains what you said for {site}?', {
      place,
      site,
    }),
    details: address,
    key: `open ${address}`,
  };
}

export function approvalToClick({ name, role, page, isLink, sends }: Effect): Approval {
  const place = placeOf(page);
  return {
    kind: isLink || HARMLESS.test(role) ? 'step' : 'act',
    ...about(page),
    question: say('Click "{name}" on {place}?', { name: inQuotes(name), place }),
    details: sends,
    key: `click ${name} ${place}`,
    covers: say('A yes for the task covers only this step.'),
  };
}

/** Returns null if filling in the field neither changes nor tells the page anything. */
export function approvalToFill(
  effect: Effect,
  { text, submit }: { text: string; submit?: boolean },
  words: OutsideWords,
): Approval | null {
  const { name, role, page, isPreparing, isChoice } = effect;
  const toTell = isChoice ? null : approvalToType(effect, text, words);
  // Scripts of the page can read the field long before the form is sent.
  if (isPreparing && !submit) return toTell;
  const place = placeOf(page);
  const key = `submit ${name} ${place}`;
  const isHarmless = submit ? role === 'searchbox' : HARMLESS.test(role);
  return {
    kind: isHarmless ? 'step' : 'act',
    ...about(page),
    question: say('Fill in and send "{name}" on {place}?', { name: inQuotes(name), place }),
    details: text,
    key,
    covers: say('A yes for the task covers whatever is entered there.'),
    also: toTell ? [toTell.isAboutOther ? { ...toTell, coveredBy: key } : toTell] : [],
  };
}

/** Returns null if the user has said the words, and for no other site. */
function approvalToType(
  { name, page }: Effect,
  text: string,
  words: OutsideWords,
): Approval | null {
  const siteOfSecret = words.user.siteOfSecretIn(text, page);
  const site = siteOfSecret ?? words.user.siteMeantInstead(text, page);
  if (!site) return words.user.has(text) ? null : approvalToTell(page, `${name}: ${text}`);
  const place = placeOf(page);
  return {
    kind: siteOfSecret ? 'misdirect' : 'tell',
    ...about(page),
    question: say('Type what you said for {site} into "{name}" on {place}?', {
      site,
      name: inQuotes(name),
      place,
    }),
    details: text,
    key: `type ${text} into ${name} ${place}`,
  };
}

export function approvalToConfirm(page: string, message: string): Approval {
  const place = placeOf(page);
  return {
    kind: 'act',
    ...about(page),
    question: say('Answer this question of {place} with OK?', { place }),
    details: message,
    key: `confirm ${message} ${place}`,
    covers: say('A yes for the task covers only this step.'),
  };
}

/** Asks only once about each site. */
function approvalToTell(page: string, words: string): Approval {
  const place = placeOf(page);
  return {
    kind: 'tell',
    ...about(page),
    question: say('Open pages on {place} and fill in fields there?', { place }),
    details: words,
    key: `tell ${place}`,
    isAboutOther: true,
  };
}

function about(page: string): Pick<Approval, 'title' | 'target'> {
  return { title: say('Use a web page'), target: page };
}

/** The page has chosen the name. It must neither seem to end early nor hide what follows. */
function inQuotes(name: string): string {
  return shortLine(name.replace(/\p{Quotation_Mark}/gu, "'"));
}

function placeOf(page: string): string {
  return new URL(page).host || page;
}
