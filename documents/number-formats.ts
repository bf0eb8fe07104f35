import { childrenOf, findInside, type XmlElement } from './xml.ts';

/** How many days later the calendar of some workbooks starts. */
const LATE_CALENDAR_DAYS = 1462;

export interface NumberLook {
  /**
   * Shows numbers and dates with the formats of their cells, as usual in this locale. Without it,
   * numbers are exact, and dates are written as in "2026-03-09".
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
  const { format, getFormatFromId, isDateFormat, isValidFormat } = await import('numfmt');
  const own = new Map(
    childrenOf(findInside(styles, 'numFmts'), 'numFmt').map(({ attributes }) => [
      attributes.numFmtId,
      attributes.formatCode,
    ]),
  );
  const patterns = childrenOf(findInside(styles, 'cellXfs'), 'xf').map(({ attributes }) => {
    const id = attributes.numFmtId ?? '0';
    const pattern = own.get(id) ?? getFormatFromId(Number(id), locale) ?? 'General';
    return isValidFormat(pattern) ? pattern : 'General';
  });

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
    return String(Number(value.toPrecision(15)));
  };
}

/** `days` counts from the start of the calendar. Its fraction is the time of day. */
function exactPattern(days: number): string {
  if (days < 1) return 'hh:mm:ss';
  return Number.isInteger(days) ? 'yyyy-mm-dd' : 'yyyy-mm-dd hh:mm:ss';
}
