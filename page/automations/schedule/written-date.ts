import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import { isDay } from './schedule.ts';

function dateFormat(): Intl.DateTimeFormat {
  const options = { year: 'numeric', month: '2-digit', day: '2-digit', timeZone: 'UTC' } as const;
  return new Intl.DateTimeFormat(languageOfTexts(), options);
}

/** Formats a "yyyy-MM-dd" date for the page's language. Returns any other text as it is. */
export function writeDate(date: string): string {
  return isDay(date) ? dateFormat().format(new Date(date)) : date;
}

/** Arabic keyboards type "٧", and Japanese ones often "７". */
export function withLatinDigits(text: string): string {
  // The blocks of these digits begin at multiples of 16.
  return text.replace(/[٠-٩۰-۹０-９]/g, (digit) => String(digit.charCodeAt(0) % 16));
}

/**
 * Parses a date written in the order of the page's language. Returns "yyyy-MM-dd", or an empty text if it
 * is invalid.
 */
export function readDate(text: string): string {
  const numbers = withLatinDigits(text).match(/\d+/g) ?? [];
  if (numbers.length !== 3) return '';
  const order = dateFormat()
    .formatToParts()
    .flatMap(({ type }) => (type === 'literal' ? [] : type));
  const names = numbers[0]?.length === 4 ? ['year', 'month', 'day'] : order;
  const numberOf = (name: string) => numbers[names.indexOf(name)] ?? '';
  const date = [
    numberOf('year').padStart(4, '2000'),
    numberOf('month').padStart(2, '0'),
    numberOf('day').padStart(2, '0'),
  ].join('-');
  return isDay(date) ? date : '';
}
