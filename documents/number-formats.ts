import { childrenOf, findInside, type XmlElement } from './xml.ts';

/** How many days later the calendar of some workbooks starts. */
const LATE_CALENDAR_DAYS = 1462;
/** Spreadsheet programs allow no longer ones. */
const LONGEST_FORMAT = 255;
/**
 * What a format writes as it stands, its colours and conditions; or a place for a number, which may become a fraction
 * ("# ?/?") or get an exponent.
 */
const PARTS =
  /"[^"]*"|[\\_*].|\[[^\]]*\]|(General|\.?[#?0][#?0,.]*(?:[\\ ]*[#?0]*\/[#?\d]+|E[+-][#?0]+)?)/gi;
/** As many as numbers have. */
const ALL_DECIMALS = `.${'#'.repeat(15)}`;
/** Whoever writes these as they are only rounds or groups. */
const SAMPLES = [1234567.5, -1234567.5, 0];

export interface NumberLook {
  /**
   * Shows numbers and dates with the formats of their cells, as usual in this locale. Without it,
   * numbers are exact, as in "1234.5 €", and dates are written as in "2026-03-09".
   */
  locale?: string;
}

/** Returns a function that writes the number in a cell with the style of this number. */
export async function createNumberWriter(
  styles: XmlElement | undefined,
  usesLateCalendar: boolean,
  { locale }: NumberLook,
): Promise<(value: number, style: number) => string> {
  // Few documents need this package, which takes a while to load.
  const numfmt = await import('numfmt');
  const { format, getFormatFromId, isDateFormat, isValidFormat } = numfmt;
  const own = new Map(
    childrenOf(findInside(styles, 'numFmts'), 'numFmt').map(({ attributes }) => [
      attributes.numFmtId,
      attributes.formatCode,
    ]),
  );
  // Some formats have the currency of whoever opens the workbook.
  const reader = locale ?? Intl.DateTimeFormat().resolvedOptions().locale;
  const patterns = childrenOf(findInside(styles, 'cellXfs'), 'xf').map(({ attributes }) => {
    const id = attributes.numFmtId ?? '0';
    const pattern = own.get(id) ?? getFormatFromId(Number(id), reader) ?? 'General';
    return pattern.length <= LONGEST_FORMAT && isValidFormat(pattern) ? pattern : 'General';
  });
  const writers = locale ? [] : patterns.map((pattern) => createExactWriter(pattern, numfmt));

  return (value, style) => {
    const pattern = patterns[style] ?? 'General';
    const isDuration = /\[[hms]+\]/i.test(pattern);
    const isDate = isDateFormat(pattern) && !isDuration;
    const shown = isDate && usesLateCalendar ? value + LATE_CALENDAR_DAYS : value;
    if (locale) {
      // The general format shortens long numbers, such as those of articles.
      const isWhole = pattern === 'General' && Number.isSafeInteger(value);
      return format(isWhole ? '0' : pattern, shown, { locale }).trim();
    }
    if (isDuration) return format('[h]:mm:ss', value);
    if (isDate && shown >= 0) return format(exactPattern(shown), shown);
    // Spreadsheets show 15 digits; the rest is rounding noise.
    const exact = Number(value.toPrecision(15));
    return writers[style]?.(exact) ?? String(exact);
  };
}

/**
 * Returns a function that writes a number exactly, but as its format means it: with a currency, as a percentage, or
 * with zeros before it. Returns null for formats that only round or group.
 */
function createExactWriter(
  pattern: string,
  { format, isValidFormat }: typeof import('numfmt'),
): ((value: number) => string) | null {
  const code = pattern
    // The country of a currency would change the decimal point.
    .replace(/(\[\$[^\]-]*)-[^\]]*\]/g, '$1]')
    // Some group with spaces or apostrophes.
    .replace(/#\\?[\s'’](?=##0)/g, '#,');
  let isScaled = false;
  const exactCode = code.replace(PARTS, (part, place?: string) => {
    if (!place) return part;
    isScaled ||= /,(\.|$)/.test(place);
    const [whole = ''] = place.split(/[.E/]/i);
    return (whole.replace(/[^0]/g, '') || '0') + ALL_DECIMALS;
  });
  // Such as "000-00-0000".
  const isInPieces = exactCode.split(';').some((one) => one.split(ALL_DECIMALS).length > 2);
  const isExact = !isScaled && !isInPieces && isValidFormat(exactCode);

  function write(value: number): string {
    let shown = format(isExact ? exactCode : code, value, { locale: 'en-US' })
      .replace(/\s+/g, ' ')
      .trim();
    if (isExact) shown = shown.replace(/(\d)\.(?!\d)/, '$1');
    // Accounts have a dash for nothing.
    if (value === 0) shown = shown.replace(/(?<=^[^\d-]*)(- *0|-)/, '0');
    const digits = shown.replace(/\D/g, '');
    if (!digits || (!isExact && Number(digits) !== Math.abs(value))) {
      return shown ? `${value} (${shown})` : String(value);
    }
    // Brackets, a colour or a minus at the end can stand for the minus.
    return value >= 0 || /^\D*-/.test(shown) ? shown : `-${shown.replace(/[()]|-(?!\S)/g, '')}`;
  }

  return SAMPLES.every((sample) => write(sample) === String(sample)) ? null : write;
}

/** `days` counts from the start of the calendar. Its fraction is the time of day. */
function exactPattern(days: number): string {
  if (days < 1) return 'hh:mm:ss';
  return Number.isInteger(days) ? 'yyyy-mm-dd' : 'yyyy-mm-dd hh:mm:ss';
}
