import type { ElementHandle } from 'puppeteer-core';
import { type Day, readDates } from './date-formats.ts';

/** Returns the days that the page's calendars mark as chosen. Null if none is shown. */
export async function markedDays(field: ElementHandle): Promise<Day[] | null> {
  const found = await field.evaluateHandle(findMarked);
  if (!(await found.evaluate(({ isShown }) => isShown))) return null;
  const marked = await (await found.getProperty('marked')).getProperties();
  const cells = [...marked.values()].flatMap((one) => one.asElement() ?? []);
  const days: Day[] = [];
  for (const day of cells as ElementHandle<Element>[]) {
    const { number, name } = await day.evaluate((one) => ({
      number: one.textContent?.trim() ?? '',
      name: one.ariaLabel ?? one.querySelector('[aria-label]')?.ariaLabel ?? '',
    }));
    const { month } = await day.evaluate(readCalendar, '');
    const [read] = [...readDates(name), ...readDates(`${number} ${month}`)];
    days.push(...(read ?? []));
  }
  return days;
}

// The functions below run in the page, so they can't use anything defined outside.

function findMarked() {
  const calendars = new Map<Element, Element[]>();
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const number = walker.currentNode.textContent?.trim() ?? '';
    let cell = /^\d\d?$/.test(number) ? walker.currentNode.parentElement : null;
    if (!cell?.checkVisibility({ visibilityProperty: true, opacityProperty: true })) continue;
    while (cell?.parentElement?.textContent?.trim() === number) cell = cell.parentElement;
    const beside = cell?.parentElement;
    // Some calendars are no tables, but have a part for each week.
    const days = beside?.children.length === 7 ? beside.parentElement : beside;
    const around = cell?.closest('table, [role=grid], [role=listbox]') ?? days;
    if (cell && around) calendars.set(around, [...(calendars.get(around) ?? []), cell]);
  }
  const shown = [...calendars.values()].filter((days) => days.length >= 28);
  /** What the day is drawn on. */
  function groundOf(day: Element): string {
    const parts = [day, ...day.querySelectorAll('*')];
    const looks = parts.flatMap((part) =>
      [null, '::before', '::after'].map((pseudo) => getComputedStyle(part, pseudo)),
    );
    return looks
      .map(({ backgroundColor, content }) => (content === 'none' ? '' : backgroundColor))
      .join(' ');
  }
  const marked = shown.flatMap((days) => {
    const grounds = days.map(groundOf);
    return days.filter(
      (day, index) =>
        day.matches('[aria-selected=true]') ||
        day.querySelector('[aria-selected=true], [aria-pressed=true]') ||
        grounds.indexOf(grounds[index] ?? '') === grounds.lastIndexOf(grounds[index] ?? ''),
    );
  });
  return { isShown: shown.length > 0, marked };
}

/** Finds out whether it is a day in a calendar, or an arrow above one. */
export function readCalendar(one: Element, name: string) {
  const TABLES = 'table, [role=grid], [role=listbox]';
  const CELLS = 'td, [role=gridcell], [role=option]';
  const TIME =
    /month|year|monat|jahr|mois|année|\bmes\b|año|mese|anno|месяц|год|月|年|달|월|شهر|سنة/i;
  const textOf = (node: Element) => node.textContent?.trim() ?? '';
  function isCalendar(table: Element): boolean {
    let next = 1;
    const isTable = table.matches(TABLES);
    for (const cell of isTable ? table.querySelectorAll(CELLS) : table.children) {
      if (textOf(cell) === String(next)) next += 1;
    }
    return next > 28;
  }
  /** Returns what can be read in the part of the page before the days. */
  function textsBefore(table: Element, part: Element): string[] {
    const texts: string[] = [];
    const days = table.querySelector(CELLS) ?? table;
    const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
    while (walker.nextNode() && !days.contains(walker.currentNode)) {
      const text = walker.currentNode.textContent?.trim();
      if (text) texts.push(text);
    }
    return texts;
  }
  function monthOf(table: Element): string {
    const YEAR = /(19|20)\d\d/;
    const months = namesOfMonths();
    let part: Element | null = table;
    for (let level = 0; part && level < 6; level++, part = part.parentElement) {
      const texts = textsBefore(table, part);
      const at = texts.findLastIndex((text) => YEAR.test(text));
      const text = texts[at] ?? '';
      if (/\p{L}.*\d{4}|\d{4}.+\d/u.test(text)) return text;
      // Some calendars have buttons for both. The days of the week often follow.
      const next = texts[at + 1] ?? '';
      const beside = months.has(next.toLowerCase()) ? [text, next] : [texts[at - 1], text];
      if (text) return beside.filter(Boolean).join(' ');
      const month = texts.findLast((one) => months.has(one.toLowerCase()));
      if (month) return month;
    }
    return '';
  }
  /** Returns them in lower case, in the page's language and in English. */
  function namesOfMonths(): Set<string> {
    const names = new Set<string>();
    for (const language of [one.closest('[lang]')?.getAttribute('lang') ?? '', 'en']) {
      try {
        for (const length of ['long', 'short'] as const) {
          const { format } = new Intl.DateTimeFormat(language, { month: length });
          for (let month = 0; month < 12; month++) {
            names.add(format(new Date(2026, month, 15)).toLowerCase());
          }
        }
      } catch {
        // The page names no language, or one that doesn't exist.
      }
    }
    return names;
  }
  // Some calendars only place their days side by side.
  const around = one.closest(TABLES) ?? one.parentElement;
  const isDay = around !== null && /^\d\d?$/.test(textOf(one)) && isCalendar(around);
  if (isDay) return { isChoice: true, month: /\d{4}/.test(name) ? '' : monthOf(around) };

  const isArrow =
    !(name || textOf(one)) ||
    /^[‹›«»<>←→◀▶❮❯]+$/.test(textOf(one)) ||
    /^(next|prev(ious)?)[ -](month|year)$/i.test(name) ||
    (TIME.test(name) && !/[\p{L}\d]/u.test(textOf(one)));
  let part = isArrow ? one.parentElement : null;
  for (let level = 0; part && level < 4; level++, part = part.parentElement) {
    const groups = [...part.querySelectorAll('*')].filter((one) => one.children.length >= 28);
    const calendar = [...part.querySelectorAll(TABLES), ...groups].find(isCalendar);
    if (!calendar) continue;
    const days = calendar.querySelector(CELLS) ?? calendar;
    const isAbove = one.compareDocumentPosition(days) === Node.DOCUMENT_POSITION_FOLLOWING;
    return { isChoice: isAbove, month: '' };
  }
  return { isChoice: false, month: '' };
}
