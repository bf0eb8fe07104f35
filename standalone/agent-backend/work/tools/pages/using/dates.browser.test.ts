import type { Browser, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startBrowser } from '#host/platform/drawn-over-page/layer-in-browser.ts';
import { fillInText } from './dates.ts';

const FIELDS = `<input id=plain>
  <input id=masked placeholder=MM/DD/YYYY oninput="value = value
    .replace(/\\D/g, '').slice(0, 8).replace(/^(..)(?=.)/, '$1/').replace(/^(.....)(?=.)/, '$1/')">
  <input id=strict value="" onfocus="calendar.hidden = false" onblur="calendar.hidden = true; value = taken">
  <input id=closed onchange="value = ''">
  <input id=slow oninput="if (!this.isOpen) value = ''; this.isOpen = true">
  <section id=calendar hidden><b>April</b> <b>1979</b><table></table></section><script>
    // It only takes DD/MM/YYYY, says so nowhere, and marks the day by its colour.
    var taken = '';
    strict.oninput = () => {
      const [, day, month, year] = /^(\\d\\d).(\\d\\d).(\\d{4})$/.exec(strict.value) ?? [];
      if (!day || month > 12) return;
      taken = strict.value;
      const [name, number] = calendar.querySelectorAll('b');
      name.textContent = new Date(2026, month - 1).toLocaleString('en', { month: 'long' });
      number.textContent = year;
      for (const cell of calendar.querySelectorAll('td')) {
        cell.style.background = Number(cell.textContent) === Number(day) ? 'blue' : '';
      }
    };
    for (let week = 0; week < 5; week++) {
      const row = calendar.querySelector('table').insertRow();
      for (let day = week * 7 + 1; day < week * 7 + 8 && day < 32; day++) row.insertCell().append(day);
    }
  </script>`;

let browser: Browser;
let page: Page;
beforeAll(async () => {
  browser = await startBrowser([]);
  page = await browser.newPage();
});
beforeEach(() => page.setContent(FIELDS));
afterAll(() => browser?.close());

test.each([
  ['plain', '12 January 2027', '12 January 2027', ''],
  ['plain', '12/01/2027', '12/01/2027', 'whether that is 12 January 2027 or 1 December 2027'],
  ['plain', '12/01', '12/01', ''],
  ['masked', '12 January 2027', '01/12/2027', ''],
  ['masked', '2027-01-12', '01/12/2027', ''],
  ['strict', '7 December 1979', '07/12/1979', ''],
  ['strict', '03/04/1979', '03/04/1979', 'which is 3 April 1979'],
  ['closed', '12 January 2027', '', 'The field is empty'],
  ['slow', '2027-01-12', '2027-01-12', ''],
  ['slow', '12/01/2027', '12/01/2027', 'whether that is 12 January 2027 or 1 December 2027'],
])('a %s field that is given %s says "%s"', async (id, text, held, told) => {
  const field = await page.$(`#${id}`);
  const result = field && (await fillInText(field, text));
  expect(result).toEqual(told && expect.stringContaining(told));
  expect(await field?.evaluate((one) => (one as HTMLInputElement).value)).toBe(held);
  // Fields that refuse a form keep what they had.
  if (!told) expect(field && (await fillInText(field, text))).toBe('');
});
