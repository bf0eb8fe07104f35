import { expect, test } from 'vitest';
import { formIn, isDateOrTime, readDates, writeDates } from './date-formats.ts';

test.each([
  ['2026-12-24', true],
  ['24.12.2026', true],
  ['2026-12-24T17:30', true],
  ['24 December', true],
  ['24. Dez. 2026', true],
  ['2026年12月24日', true],
  ['24 декабря', true],
  ['Thu 24 Dec 2026', true],
  ['24 mar', true],
  ['17:30', true],
  ['5:30 PM', true],
  ['', false],
  ['Thursday', false],
  ['4711', false],
  ['47 11', false],
  ['4711 2026', false],
  ['24 tulips', false],
  ['24.12.2026 hunter2', false],
])('%s is a date or time and nothing else: %s', (text, isOne) => {
  expect(isDateOrTime(text)).toBe(isOne);
});

test.each([
  ['12/01/2027', '12.1.2027 or 1.12.2027'],
  ['23/07/1979', '23.7.1979'],
  ['07/23/79', '23.7.79'],
  ['2027-01-12', '12.1.2027'],
  ['2027年1月12日', '12.1.2027'],
  ['12.01.2027', '12.1.2027'],
  ['12th of January 2027 19:30', '12.1.2027'],
  ['Tue, Jan 12, 2027', '12.1.2027'],
  ['12 de enero de 2027', '12.1.2027'],
  ['12/01/2027 - 14/01/2027', '12.1.2027–14.1.2027'],
  ['12/20/2027 – 12/01/2027', '20.12.2027–1.12.2027'],
  ['January 2027', ''],
  ['12/20', ''],
  ['12 11 1978', ''],
  ['027-01-12', ''],
  ['12 January 202', ''],
  ['Room 12/01/2027', ''],
])('%s can be %s', (text, meant) => {
  const readings = readDates(text).map((days) =>
    days.map(({ day, month, year }) => `${day}.${month}.${year}`).join('–'),
  );
  expect(readings.join(' or ')).toBe(meant);
});

test.each([
  ['DD.MM.YYYY', '02.01.2027'],
  ['Date (mm/dd/yyyy)', '01/02/2027'],
  ['TT.MM.JJJJ', '02.01.2027'],
  ['jj/mm/aaaa', '02/01/2027'],
  ['ДД.ММ.ГГ', '02.01.27'],
  ['年/月/日', '2027/01/02'],
  ['YYYY-MM-DD', '2027-01-02'],
  ['e.g. 31/12/1990', '02/01/2027'],
  ['12/31/90', '01/02/27'],
  ['e.g. 10/12/1990', ''],
  ['Pick a day', ''],
])('"%s" shows the form of %s', (text, written) => {
  const form = formIn(text);
  expect(form ? writeDates('2 Jan 2027', [{ day: 2, month: 1, year: 2027 }], form) : '').toBe(
    written,
  );
});
