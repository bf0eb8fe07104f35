import { languageOfTexts } from './translation.ts';

/** Making a formatter takes much longer than using it. */
const numberFormats = new Map<string, Intl.NumberFormat>();

function numberFormat(options: Intl.NumberFormatOptions): Intl.NumberFormat {
  const language = languageOfTexts();
  const key = language + JSON.stringify(options);
  const format = numberFormats.get(key) ?? new Intl.NumberFormat(language, options);
  numberFormats.set(key, format);
  return format;
}

export function formatNumber(value: number, options: Intl.NumberFormatOptions = {}): string {
  return numberFormat(options).format(value);
}

/** 40 as "40%". */
export function formatPercent(percent: number): string {
  return formatNumber(percent / 100, { style: 'percent' });
}

const dateFormats = new Map<string, Intl.DateTimeFormat>();

/** "Jan 08, 2026" */
export function formatDate(date: Date): string {
  const language = languageOfTexts();
  // A formatter keeps its time zone, but computers travel.
  const key = `${language} ${date.getTimezoneOffset()}`;
  const format =
    dateFormats.get(key) ??
    new Intl.DateTimeFormat(language, { month: 'short', day: '2-digit', year: 'numeric' });
  dateFormats.set(key, format);
  return format.format(date);
}

export function formatDateAndTime(date: Date): string {
  return date.toLocaleString(languageOfTexts());
}

/** 1,234 as "1.2K", and 1,000,000 as "1.0M", so that a count that grows keeps its width. */
export function formatCompactNumber(count: number, minimumFractionDigits = 1): string {
  if (!Number.isFinite(count)) return formatNumber(0);
  const options = { notation: 'compact', maximumFractionDigits: 1 } as const;
  const parts = numberFormat(options).formatToParts(count);
  const isShortened = parts.some(({ type }) => type === 'compact');
  return isShortened
    ? formatNumber(count, { ...options, minimumFractionDigits })
    : formatNumber(Math.round(count), options);
}

type TimeUnit = 'hour' | 'minute' | 'second' | 'millisecond';

/** "5m" */
export function formatTimeUnit(count: number, unit: TimeUnit, minimumIntegerDigits = 1): string {
  return formatNumber(count, {
    style: 'unit',
    unit,
    // The narrow units of Japanese are English letters.
    unitDisplay: languageOfTexts() === 'ja' ? 'short' : 'narrow',
    minimumIntegerDigits,
    maximumFractionDigits: 1,
  });
}

/** "59s", "1m 05s", "1h 02m 05s" */
export function formatElapsed(milliseconds: number): string {
  const total = milliseconds > 0 && milliseconds < Infinity ? Math.floor(milliseconds / 1000) : 0;
  const parts: [number, TimeUnit][] = [
    [Math.floor(total / 3600), 'hour'],
    [Math.floor(total / 60) % 60, 'minute'],
    [total % 60, 'second'],
  ];
  const first = parts.findIndex(([count]) => count > 0);
  return parts
    .slice(first)
    .map(([count, unit], index) => formatTimeUnit(count, unit, index > 0 ? 2 : 1))
    .join(' ');
}

const KIB = 1024;

/** Each unit is 1024 of the one before. */
const SIZE_UNITS = {
  exact: ['B', 'KiB', 'MiB', 'GiB', 'TiB'],
  familiar: ['B', 'KB', 'MB', 'GB', 'TB'],
  /** Whatever the size. */
  kilobytes: ['', 'KB'],
};

/** 1,536 as "1.5 KiB". Sizes below ten of a unit can have more digits. */
export function formatByteSize(
  bytes: number,
  system: keyof typeof SIZE_UNITS = 'exact',
  digitsBelowTen = 1,
): string {
  const units = SIZE_UNITS[system];
  let value = bytes;
  let step = 0;
  while (!units[step] || (value >= KIB && step < units.length - 1)) {
    value /= KIB;
    step += 1;
  }
  if (step === 0) return `${bytes} B`;
  return `${formatDecimal(value, value >= 10 ? 1 : digitsBelowTen)} ${units[step]}`;
}

/** `unknownSize` is the text for a size that nobody knows. */
export function formatFileSize(bytes: number | null, unknownSize: string): string {
  if (bytes === null || !Number.isFinite(bytes)) return unknownSize;
  return formatByteSize(bytes, 'exact', 2);
}

/** 1.5 as "1.50", for two digits. */
function formatDecimal(value: number, digits: number): string {
  return formatNumber(value, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    useGrouping: false,
  });
}

/** "read file" as "Read file". */
export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

const LIST_MARKS: Partial<Record<string, string>> = {
  ar: '، ',
  ja: '、',
  'zh-Hans': '、',
  'zh-Hant': '、',
};

/** "a, b, c" */
export function joinList(items: readonly string[]): string {
  return items.join(LIST_MARKS[languageOfTexts()] ?? ', ');
}
