/*
 * Turns the times and counts of list items into short texts. Both functions for times go through
 * readDate, so they agree on which values are no time and give an empty text for them.
 */
import { formatCompactNumber, formatDate, formatTimeUnit } from '#page/foundation/texts/formats.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { Time } from './list-order.ts';

const MINUTE = 60_000;

/** "5m", "3h", and a date from a day on; empty without a valid time. */
export function formatHubRelativeTime(time: Time): string {
  const date = readDate(time);
  if (!date) return '';
  // A time ahead of this clock reads like one just as far back, so 10 minutes ahead gives 10
  // minutes. Rounding down keeps 59.9 minutes at 59.
  const minutes = Math.floor(Math.abs(Date.now() - date.getTime()) / MINUTE);
  if (minutes < 1) return translate('layout.just-now');
  if (minutes < 60) return formatTimeUnit(minutes, 'minute');
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? formatTimeUnit(hours, 'hour') : formatDate(date);
}

export function formatShortDate(time: Time): string {
  const date = readDate(time);
  return date ? formatDate(date) : '';
}

function readDate(time: Time): Date | null {
  // 0 counts as no time here, not as the start of 1970.
  if (!time) return null;
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? null : date;
}

/** 1,234 as "1.2K". */
export function formatCompactCount(count: number | null | undefined): string {
  return formatCompactNumber(count || 0, 0);
}
