import type { CDPSession, KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';

let screen: Screen;
let page: Page;
let devTools: CDPSession;

beforeAll(async () => {
  screen = await startScreen('workspace/chat/composer/rich-input/rich-chat-input-in-browser.tsx');
});
afterAll(() => screen.close());

beforeEach(async () => {
  page = await screen.open();
  devTools = await page.createCDPSession();
  await page.click(FIELD);
});

const FIELD = '[role=textbox]';
const type = (text: string) => page.keyboard.type(text);
async function press(...keys: KeyInput[]) {
  for (const key of keys) await page.keyboard.press(key);
}
async function pressWith(modifier: KeyInput, ...keys: KeyInput[]) {
  await page.keyboard.down(modifier);
  await press(...keys);
  await page.keyboard.up(modifier);
}
const text = () => page.evaluate('text');
const setText = (value: string) => page.evaluate(`setText(${JSON.stringify(value)})`);
const reported = (what: 'changes' | 'broughtBack' | 'files' | 'opened') => page.evaluate(`${what}`);
const chips = () =>
  page.$$eval(`${FIELD} [contenteditable=false]`, (all) => all.map((chip) => chip.textContent));
const paste = (data: Record<string, string>, file?: string) =>
  page.evaluate(
    (given, name) => {
      const clipboardData = new DataTransfer();
      for (const [kind, value] of Object.entries(given)) clipboardData.setData(kind, value);
      if (name) clipboardData.items.add(new File(['x'], name));
      const event = new ClipboardEvent('paste', {
        clipboardData,
        bubbles: true,
        cancelable: true,
      });
      document.activeElement?.dispatchEvent(event);
    },
    data,
    file,
  );

test('the text matches what the user sees, including every line break', async () => {
  await type('one');
  await pressWith('Shift', 'Enter', 'Enter');
  expect(await text()).toBe('one\n\n');
  await type('two');
  expect(await text()).toBe('one\n\ntwo');
  await press('Backspace', 'Backspace', 'Backspace', 'Backspace');
  expect(await text()).toBe('one\n');
  await type('!');
  expect(await text()).toBe('one\n!');
  // As dictation does.
  await devTools.send('Input.insertText', { text: '\ntwo\n\nthree' });
  expect(await text()).toBe('one\n!\ntwo\n\nthree');
});

test('a skill becomes a chip, which is deleted as a whole', async () => {
  await type('use #report now');
  expect(await chips()).toEqual(['#report']);
  for (const _ of ' now') await press('ArrowLeft');
  await type('s');
  expect(await chips()).toEqual(['#reports']);
  await press('Backspace');
  expect(await text()).toBe('use  now');
  await type('@Notion');
  await press('ArrowLeft', 'Delete');
  expect(await text()).toBe('use  now');
  await type('then');
  expect(await text()).toBe('use then now');
});

test('the caret reaches both sides of a chip by keyboard and pointer', async () => {
  await setText('#a');
  await press('Home');
  await type('1 ');
  await press('End');
  await type(' 2 #b');
  await press('Home', 'End');
  await type('c');
  expect(await text()).toBe('1 #a 2 #bc');
  const { x, y, width } = await page.$eval(FIELD, (field) =>
    field.getBoundingClientRect().toJSON(),
  );
  await page.mouse.click(x + width - 5, y + 5);
  await type(' 3');
  expect(await text()).toBe('1 #a 2 #bc 3');
});

test("an input method isn't disturbed while it is composing", async () => {
  await type('a ');
  const compose = (composed: string) =>
    devTools.send('Input.imeSetComposition', {
      text: composed,
      selectionStart: composed.length,
      selectionEnd: composed.length,
    });
  await compose('に');
  await compose('にほ');
  // Nothing that comes meanwhile may break it off.
  await setText('from elsewhere');
  await compose('にほん');
  expect(await reported('changes')).toEqual(['a', 'a ']);
  await devTools.send('Input.insertText', { text: '日本' });
  expect(await reported('changes')).toEqual(['a', 'a ', 'a 日本']);
  await type('!');
  expect(await text()).toBe('a 日本!');
});

test('pasted text loses its formatting, and pasted files are passed on', async () => {
  await type('<>');
  await press('ArrowLeft');
  await paste(
    { 'text/plain': 'bold\r\n#report', 'text/html': '<b>bold</b><h1>#report</h1>' },
    'chart.png',
  );
  await type(' end');
  expect(await text()).toBe('<bold\n#report end>');
  expect(await page.$(`${FIELD} b, ${FIELD} h1`)).toBeNull();
  expect(await reported('files')).toEqual(['chart.png']);
  await pressWith('Control', 'a');
  await paste({ 'text/plain': 'new' });
  expect(await text()).toBe('new');
});

test.each<[string, () => Promise<unknown>]>([
  ['typed', () => type('tea')],
  ['pasted', () => paste({ 'text/plain': 'tea' })],
  ['dictated', () => devTools.send('Input.insertText', { text: 'tea' })],
  [
    'composed',
    async () => {
      const caret = { selectionStart: 1, selectionEnd: 1 };
      await devTools.send('Input.imeSetComposition', { text: 't', ...caret });
      await devTools.send('Input.insertText', { text: 'tea' });
    },
  ],
])('a text that is %s over all that was written is another one', async (_, write) => {
  await type('the');
  await write();
  expect(await reported('changes')).not.toContain('');
  await pressWith('Control', 'a');
  await write();
  expect(await text()).toBe('tea');
  expect(await reported('changes')).toContain('');
});

test('everything can be undone and redone, including chips and pasted text', async () => {
  await type('see #report ');
  await paste({ 'text/plain': 'pasted' });
  await press('Backspace');
  const steps = [await text()];
  for (let count = 0; count < 3; count++) {
    await pressWith('Control', 'z');
    steps.push(await text());
  }
  expect(steps).toEqual(['see #report paste', 'see #report pasted', 'see #report ', 'see ']);
  await type('it');
  await pressWith('Control', 'z');
  await page.keyboard.down('Shift');
  await pressWith('Control', 'z');
  await page.keyboard.up('Shift');
  expect(await text()).toBe('see it');
  expect(await reported('broughtBack')).toEqual([...steps.slice(1), 'see ', 'see it']);
  // Sent: it is not to come back into the next message.
  await setText('');
  await pressWith('Control', 'z');
  expect(await text()).toBe('');
});

test('undo works from the Edit menu', async () => {
  await type('typed');
  await devTools.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Unidentified',
    commands: ['undo'],
  });
  await vi.waitFor(async () => expect(await text()).toBe(''));
});

test('a text set by the owner neither takes the focus nor moves the caret', async () => {
  await type('ab');
  await press('ArrowLeft');
  await setText('ab #report');
  await type('-');
  expect(await text()).toBe('a-b #report');
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await setText('other');
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);
});

test('a link opens outside the page and leaves the caret where it was', async () => {
  await type('https://example.com/a ');
  await page.click(`${FIELD} a`, { button: 'right' });
  expect(await reported('opened')).toEqual([]);
  await page.keyboard.press('End');
  await page.click(`${FIELD} a`);
  expect(await reported('opened')).toEqual(['https://example.com/a']);
  await type('b');
  expect(await text()).toBe('https://example.com/a b');
});

test("a long text isn't re-rendered with each key", async () => {
  const line = 'Check every figure of the #report against the sheet.\n';
  await paste({ 'text/plain': line.repeat(2000) });
  await page.$eval(FIELD, (field) => Object.assign(window, { nodes: [...field.childNodes] }));
  await type('x');
  const redrawn = await page.$eval(FIELD, (field) => {
    const { nodes } = window as unknown as { nodes: ChildNode[] };
    return [...field.childNodes].filter((node, index) => node !== nodes[index]).length;
  });
  expect(redrawn).toBeLessThan(5);
  expect(await text()).toBe(`${line.repeat(2000)}x`);
  // The last line is in sight.
  const hidden = await page.$eval(
    FIELD,
    (field) => field.scrollHeight - field.scrollTop - field.clientHeight,
  );
  expect(hidden).toBeLessThan(5);
});

test('the caret can be restored at any position', async () => {
  const texts = [
    '',
    'a',
    'a\n',
    '\n\na\n\n',
    '#a',
    'x #a',
    '#a @b\n#c\n',
    'https://example.com\n.',
  ];
  for (const value of texts) {
    expect(await page.evaluate(`lostPlaces(${JSON.stringify(value)})`), value).toEqual([]);
  }
});
