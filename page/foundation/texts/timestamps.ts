import { languageOfTexts, translate } from './translation.ts';

function notAvailableText(): string {
  return translate('layout.not-available');
}

/** The local time of day as "HH:mm:ss". Timestamps without a time zone are in UTC. */
export function formatUtcTime(timestamp?: string | null): string {
  if (!timestamp) return notAvailableText();
  const instant = readTimestamp(timestamp);
  if (!instant) return translate('layout.invalid-time');
  return [instant.getHours(), instant.getMinutes(), instant.getSeconds()]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}

// [shorter than, one of the unit], in seconds.
const UNITS: [limit: number, size: number, unit: Intl.RelativeTimeFormatUnit][] = [
  [60, 1, 'second'],
  [3600, 60, 'minute'],
  [86_400, 3600, 'hour'],
  [2_592_000, 86_400, 'day'],
  [31_536_000, 2_592_000, 'month'],
  [Number.POSITIVE_INFINITY, 31_536_000, 'year'],
];

/** "3 minutes ago", "in 2 hours", in the language of the page. */
export function formatRelativeTime(timestamp?: string | null): string {
  if (!timestamp) return notAvailableText();
  const instant = readTimestamp(timestamp);
  if (!instant) return translate('layout.invalid-date');
  const seconds = (instant.getTime() - Date.now()) / 1000;
  const [, size, unit] = UNITS.find(([limit]) => Math.abs(seconds) < limit) ?? [0, 1, 'second'];
  return new Intl.RelativeTimeFormat(languageOfTexts(), { numeric: 'always' }).format(
    Math.round(seconds / size),
    unit,
  );
}

function readTimestamp(text: string): Date | null {
  const namesZone = /\d:\d{2}.*(z|[+-]\d{2}(:?\d{2})?)$/i.test(text);
  const instant = new Date(namesZone ? text : `${text}Z`);
  return Number.isNaN(instant.getTime()) ? null : instant;
}
