/** A year of two digits leaves its century open. */
export interface Day {
  day: number;
  month: number;
  year: number;
}

type Order = 'day first' | 'month first' | 'year first';

/** How a page writes dates in numbers. */
export interface DateForm {
  order: Order;
  separator: string;
  yearDigits: number;
}

const LANGUAGES = ['ar', 'de', 'en', 'es', 'fr', 'it', 'ja', 'ko', 'ru', 'zh-Hans', 'zh-Hant'];
const TIME = /(?:^|[T\s]+)\d\d?:\d\d(?::00)?(?:\s?[ap]m)?$/i;
const BETWEEN_DATES = /\s+(?:[-–—~→]|to|bis|al?|à|au|по)\s+/i;
const ORDINAL = /(?<=\d)(?:st|nd|rd|th|er|[ºª])(?!\p{L})/giu;
/** Such as "DD.MM.YYYY", also in other languages. */
const PATTERN =
  /(?<!\p{L})((\p{L})\2{0,3})([./\s-]+)((\p{L})\5{0,3})\3((\p{L})\7{0,3})(?!\p{L})/giu;
const MONTH_IN_PATTERN = /^[mм月]{1,2}$/i;
const NUMBERS = /(?<!\d)(\d{1,4})([./\s-]+)\d\d?\2(\d{1,4})(?!\d)/;

/** Whether the text is a single day, month or time, or a day with its time, and nothing else. */
export function isDateOrTime(text: string): boolean {
  const words = wordsOfDate(text);
  if (words.length === 0) return TIME.test(text.trim());
  const isNumber = (word: string) => /^(?:\d\d?|(?:19|20)\d\d)$/.test(word);
  // Two short numbers alone could be a code.
  const isWhole =
    words.length === 3 || (words.length === 2 && words.some(({ length }) => length > 2));
  return isWhole && words.every((word) => isNumber(word) || monthsByName().has(word));
}

/**
 * Returns all that a text can mean if it is a date, or two from one to the other: "12/01/2027" is a day in January
 * or December, unless the order is known.
 */
export function readDates(text: string, order?: Order): Day[][] {
  const parts = text.trim().split(BETWEEN_DATES);
  // Hardly anybody writes the month first with points.
  const mayBeMonth = !/\d\.\s?\d/.test(text);
  const orders: Order[] = order
    ? [order]
    : ['day first', ...(mayBeMonth ? ['month first' as const] : [])];
  const readings = orders.map((one) => parts.flatMap((part) => readDay(part, one) ?? []));
  const whole = readings.filter(({ length }) => length === parts.length);
  return whole.filter((days, index) => whole.findIndex((one) => areSame(one, days)) === index);
}

export function areSame(days: Day[], others: Day[]): boolean {
  const isSame = (one: Day, other?: Day) =>
    one.day === other?.day && one.month === other.month && (one.year - other.year) % 100 === 0;
  return days.length === others.length && days.every((one, index) => isSame(one, others[index]));
}

function readDay(text: string, order: Order): Day | null {
  const words = wordsOfDate(text);
  const place = words.findIndex((word) => monthsByName().has(word));
  // Numbers with nothing but spaces between them are something else.
  if (words.length !== 3 || (place < 0 && !/\d\s?[./年년-]/.test(text))) return null;
  // Fields that lose the first digit of a year would otherwise seem to have it.
  if (words.some((word) => /^\d{3}$/.test(word))) return null;
  const numbers = words.map((word) => monthsByName().get(word) ?? Number(word));
  const isYearFirst = (words[0]?.length ?? 0) > 2 && place !== 0;
  const [first = 0, second = 0, third = 0] = isYearFirst ? numbers.toReversed() : numbers;
  const isMonthFirst = place < 0 ? order === 'month first' && !isYearFirst : place === 0;
  const [day, month] = isMonthFirst ? [second, first] : [first, second];
  const isDay = day >= 1 && day <= 31 && month >= 1 && month <= 12 && third >= 0;
  return isDay ? { day, month, year: third } : null;
}

/** Returns the form that a text shows, as a pattern or by a date that can only be read in one way. */
export function formIn(text: string): DateForm | null {
  for (const [, first = '', , separator = '', second = '', , last = ''] of text.matchAll(PATTERN)) {
    if (MONTH_IN_PATTERN.test(first)) {
      return { order: 'month first', separator, yearDigits: last.length };
    }
    if (!MONTH_IN_PATTERN.test(second)) continue;
    return first.length > 2 || first === '年'
      ? { order: 'year first', separator, yearDigits: 4 }
      : { order: 'day first', separator, yearDigits: last.length };
  }
  const [date = '', first = '', separator = '', last = ''] = NUMBERS.exec(text) ?? [];
  if (first.length === 4) return { order: 'year first', separator, yearDigits: 4 };
  const [days, ...others] = readDates(date);
  if (!days || others.length > 0 || days[0]?.day === days[0]?.month) return null;
  const order = Number(first) === days[0]?.day ? 'day first' : 'month first';
  return { order, separator, yearDigits: last.length };
}

/** Returns the text with its dates in another form. They are what `readDates` has found in it. */
export function writeDates(text: string, days: Day[], form: DateForm): string {
  const parts = text.trim().split(BETWEEN_DATES);
  const written = days.map((day, index) => {
    const [time = ''] = TIME.exec(parts[index] ?? '') ?? [];
    return writeDay(day, form) + time.replace(/^T/i, ' ');
  });
  return written.join(' - ');
}

export function sayDays(days: Day[]): string {
  const { format } = new Intl.DateTimeFormat('en', { month: 'long' });
  return days
    .map(({ day, month, year }) => `${day} ${format(new Date(2026, month - 1))} ${year}`)
    .join(' to ');
}

function writeDay({ day, month, year }: Day, form: DateForm): string {
  const [shownDay, shownMonth] = [day, month].map((number) => String(number).padStart(2, '0'));
  const shownYear = String(year).slice(-Math.max(form.yearDigits, 2));
  const parts = {
    'day first': [shownDay, shownMonth, shownYear],
    'month first': [shownMonth, shownDay, shownYear],
    'year first': [shownYear, shownMonth, shownDay],
  };
  return parts[form.order].join(form.separator);
}

/** Returns the words and numbers of a day in lower case, without its time and the day of the week. */
function wordsOfDate(text: string): string[] {
  return text
    .trim()
    .replace(TIME, '')
    .replace(ORDINAL, '')
    .toLowerCase()
    .split(/[\s./,年月日년월일-]+/)
    .filter((word) => word && !/^(?:de|of)$/.test(word))
    .filter((word) => monthsByName().has(word) || !weekdays().has(word));
}

/** Making the formats takes so long that it is done only once. */
const knownNames = new Map<'month' | 'weekday', Map<string, number>>();
const monthsByName = () => numbersByName('month');
const weekdays = () => numbersByName('weekday');

/** Returns the number from 1 on for all names in all languages. */
function numbersByName(part: 'month' | 'weekday'): Map<string, number> {
  const known = knownNames.get(part);
  if (known) return known;
  const numbers = new Map<string, number>();
  knownNames.set(part, numbers);
  for (const language of LANGUAGES) {
    for (const length of ['long', 'short'] as const) {
      // Beside a day, some languages use another form.
      const format = new Intl.DateTimeFormat(language, { [part]: length, day: 'numeric' });
      // These are in all months, and on all days of the week.
      for (let month = 0; month < 12; month++) {
        const parts = format.formatToParts(new Date(2026, month, 15));
        const name = parts.find(({ type }) => type === part)?.value ?? '';
        // Some languages only number them.
        if (!/\d/.test(name)) numbers.set(name.toLowerCase().replace('.', ''), month + 1);
      }
    }
  }
  return numbers;
}
