import { setTimeout as sleep } from 'node:timers/promises';
import type { ElementHandle } from 'puppeteer-core';
import { onOneLine, shortLine } from '../../shorten.ts';
import { markedDays } from './calendars.ts';
import {
  areSame,
  type DateForm,
  type Day,
  formIn,
  readDates,
  sayDays,
  writeDates,
} from './date-formats.ts';
import { keysFor } from './keys.ts';
import { fill, textInEditor } from './typing.ts';

/** How long a page gets to take a date, or to change it. */
const REACTION_MS = 300;
/** Tried if a page neither shows its own nor takes that of the agent. */
const USUAL_FORMS: DateForm[] = [
  { order: 'day first', separator: '/', yearDigits: 4 },
  { order: 'month first', separator: '/', yearDigits: 4 },
  { order: 'day first', separator: '.', yearDigits: 4 },
  { order: 'year first', separator: '-', yearDigits: 4 },
  { order: 'day first', separator: '-', yearDigits: 4 },
];

/** Texts that mean the same day to everybody, with the month's name or the year in front. */
const CLEAR = /\p{L}{3}|^\d{4}/u;

/**
 * Replaces what is in a field for text. Returns what the agent must know before it goes on: the field may not hold
 * the day that was meant.
 */
export async function fillInText(field: ElementHandle, text: string): Promise<string> {
  const { takesText, hint, held } = await look(field);
  const form = formIn(hint) ?? formIn(held);
  // Short numbers can be a code.
  const isDate = takesText && /\d{4}/.test(text);
  const [wanted, other] = isDate ? readDates(text, form?.order) : [];
  if (!wanted) return fillInOther(field, text);
  const hadCalendar = await markedDays(field);
  const told = other
    ? await fillInUnclear(field, text, form)
    : await fillInDays(field, text, wanted, form);
  // Some calendars stay open, and cover the page.
  if (!hadCalendar && (await markedDays(field))) await pressInPage(field, 'Escape');
  return told;
}

/** Some editors add the text to what they had. */
async function fillInOther(field: ElementHandle, text: string): Promise<string> {
  const before = await textInEditor(field);
  await fill(field, text);
  if (!before) return '';
  const held = await textInEditor(field);
  const isAdded = held.includes(before) && held.length >= before.length + onOneLine(text).length;
  return isAdded ? `The field still has its old text: "${shortLine(held)}".` : '';
}

async function fillInUnclear(field: ElementHandle, text: string, form: DateForm | null) {
  await fillWhole(field, text);
  await leave(field);
  return tellDays(await heldBy(field, form));
}

/** Many fields make another day of a form that isn't theirs, or forget it. */
async function fillInDays(
  field: ElementHandle,
  text: string,
  wanted: Day[],
  form: DateForm | null,
): Promise<string> {
  const inForm = (one: DateForm) => writeDates(text, wanted, one);
  const ways = form ? [inForm(form), text] : [text, ...USUAL_FORMS.map(inForm)];
  for (const typed of new Set(ways)) {
    const before = await look(field);
    await fillWhole(field, typed);
    await leave(field);
    const { held } = await look(field);
    const isWanted = (days: Day[]) => areSame(days, wanted);
    const isUnderstood = CLEAR.test(typed) && held !== before.held;
    if (isUnderstood && readDates(held, form?.order).some(isWanted)) return '';
    const { days } = await heldBy(field, form);
    if (days.some(isWanted)) return days.length === 1 ? '' : tellDays({ held, days });
  }
  return tellDays(await heldBy(field, form), wanted);
}

/** Some fields lose the first digit because they open their calendar at that moment. */
async function fillWhole(field: ElementHandle, date: string): Promise<void> {
  await fill(field, date);
  const { held } = await look(field);
  if (held && held !== date && date.endsWith(held)) await fill(field, date);
}

/** Lets the page take what was typed. Some do so only with Enter, which means the day while a calendar is open. */
async function leave(field: ElementHandle): Promise<void> {
  await sleep(REACTION_MS);
  if (await markedDays(field)) await pressInPage(field, 'Enter');
  await field.evaluate((one) => (one as HTMLElement).blur());
  await sleep(REACTION_MS);
}

async function pressInPage(field: ElementHandle, key: string): Promise<void> {
  await field.evaluate((one, press, pressed) => press(one, pressed), await keysFor(field), key);
}

/** Returns the text of a field, and all days that it can mean. If these are several, the calendar may tell. */
async function heldBy(field: ElementHandle, form: DateForm | null) {
  const { held } = await look(field);
  const days = readDates(held, form?.order);
  if (days.length < 2) return { held, days };
  await field.evaluate((one) => {
    (one as HTMLElement).focus();
    (one as HTMLElement).click();
  });
  await sleep(REACTION_MS);
  const marked = (await markedDays(field)) ?? [];
  await leave(field);
  const shown = days.filter(([first]) => marked.some((day) => first && areSame([first], [day])));
  return { held, days: shown.length === 1 ? shown : days };
}

function tellDays({ held, days }: { held: string; days: Day[][] }, wanted?: Day[]): string {
  const [first, second] = days.map(sayDays);
  if (!held) return "The field is empty: it doesn't take this date. Choose it in the calendar.";
  if (wanted && !second) {
    return `The field says "${held}" now, not ${sayDays(wanted)}. Choose the day in the calendar.`;
  }
  if (!second) return `The page has made "${held}" of it${first ? `, which is ${first}` : ''}.`;
  return `The field says "${held}". The page doesn't tell whether that is ${first} or ${second}: ask the user before you book or send anything with it.`;
}

function look(field: ElementHandle) {
  return field.evaluate((one) => {
    const { value = '', placeholder, title, ariaLabel, labels } = one as HTMLInputElement;
    const hints = [placeholder, title, ariaLabel, labels?.[0]?.textContent];
    return {
      held: value,
      hint: hints.filter(Boolean).join('\n'),
      takesText: one.matches('input:is(:not([type]), [type=text], [type=search], [type=tel])'),
    };
  });
}
