import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import { utcDayOf } from './schedule.ts';

/* All dates are texts like "2026-12-25". */

const DAYS_OF_WEEK = 7;

export function shiftDay(date: string, days: number): string {
  const shifted = new Date(date);
  shifted.setUTCDate(shifted.getUTCDate() + days);
  return utcDayOf(shifted);
}

/** The same day of another month, or the last one of a shorter month. */
export function shiftMonth(date: string, months: number): string {
  const shifted = new Date(date);
  const day = shifted.getUTCDate();
  shifted.setUTCMonth(shifted.getUTCMonth() + months, 1);
  const next = utcDayOf(shifted);
  const last = new Date(Date.UTC(shifted.getUTCFullYear(), shifted.getUTCMonth() + 1, 0));
  return shiftDay(next, Math.min(day, last.getUTCDate()) - 1);
}

/** The weeks that the month of the date touches, each whole, from the first weekday of the language. */
export function weeksOf(date: string): string[][] {
  const first = `${date.slice(0, 7)}-01`;
  const before = (new Date(first).getUTCDay() - firstWeekday() + DAYS_OF_WEEK) % DAYS_OF_WEEK;
  const weeks: string[][] = [];
  for (let day = shiftDay(first, -before); ; day = shiftDay(day, DAYS_OF_WEEK)) {
    if (weeks.length > 0 && day.slice(0, 7) !== date.slice(0, 7)) return weeks;
    weeks.push(Array.from({ length: DAYS_OF_WEEK }, (_, index) => shiftDay(day, index)));
  }
}

interface WeekInfo {
  /** From 1 for Monday. */
  firstDay: number;
}

function firstWeekday(): number {
  const locale = new Intl.Locale(languageOfTexts()) as Intl.Locale & {
    getWeekInfo?(): WeekInfo;
    /** In browsers before the method. */
    weekInfo?: WeekInfo;
  };
  const { firstDay = 1 } = locale.getWeekInfo?.() ?? locale.weekInfo ?? {};
  return firstDay % DAYS_OF_WEEK;
}
