/*
 * Checks OutputScreen against a real xterm terminal rather than against the codes it writes, so
 * the tests compare what a reader would see. Each test shows output, types keys, and then reads
 * the rows back with the cursor marked in them.
 */
import { Terminal } from '@xterm/xterm';
import { beforeEach, expect, test } from 'vitest';
import { OutputScreen } from './output-screen.ts';

let terminal: Terminal;
let screen: OutputScreen;

beforeEach(() => {
  terminal = new Terminal({ cols: 60, rows: 20 });
  screen = new OutputScreen((text) => terminal.write(text));
});

/** The rows as they are seen, with the cursor as "|". */
async function rows(): Promise<string[]> {
  // The terminal handles writes later, in order. The callback of this empty one runs once those
  // before it are done.
  await new Promise<void>((resolve) => terminal.write('', resolve));
  const { cursorX, cursorY, length, getLine } = terminal.buffer.active;
  // Trimming cuts cells that were never written, not typed blanks. The cursor's column counts
  // cells, not letters, so the mark is right as long as no wide letter stands before it.
  const all = Array.from({ length }, (_, index) => {
    const text = getLine.call(terminal.buffer.active, index)?.translateToString(true) ?? '';
    return index === cursorY
      ? `${text.slice(0, cursorX).padEnd(cursorX)}|${text.slice(cursorX)}`
      : text;
  });
  // The buffer also holds the empty rows below the cursor, which are left out.
  return all.slice(0, cursorY + 1);
}
function type(...keys: string[]): void {
  for (const key of keys) screen.type(key);
}
const LEFT = '\x1b[D';
const BACKSPACE = '\x7f';

test('earlier output is framed, and new output appears above the line being typed', async () => {
  screen.show(['one\n', ' \n', 'a\tb\r\n', '']);
  // The blank pieces leave no row within the frame, and the tab becomes four spaces.
  const before = ['--- Previous Output ---', '[Quelix] one', '[Quelix] a    b'];
  const frame = [...before, '--- End Previous Output ---', ''];
  expect(await rows()).toEqual([...frame, 'Quelix:~$ |']);

  type('h', 'e', 'l', 'l', 'o', LEFT, LEFT);
  screen.show(['one\n', ' \n', 'a\tb\r\n', '', 'two\n']);
  expect(await rows()).toEqual([...frame, '[Quelix] two', 'Quelix:~$ hel|lo']);
});

// The last line known, "one", is now "two" at the same place, so the screen is reset and the typed
// "x" goes with it.
test('different output starts over', async () => {
  screen.show([]);
  screen.show(['one']);
  type('x');
  screen.show(['two', 'three']);
  expect(await rows()).toEqual([
    '--- Previous Output ---',
    '[Quelix] two',
    '[Quelix] three',
    '--- End Previous Output ---',
    '',
    'Quelix:~$ |',
  ]);
});

// Each case has the keys and the row after the prompt. In the first, the cursor steps back from 2
// to 1 and the dash lands between the letters.
test.each([
  ['typing in the middle', ['l', 's', LEFT, '-'], 'l-|s'],
  ['deleting in the middle', ['l', 's', 'x', LEFT, BACKSPACE], 'l|x'],
  ['deleting at the start', ['l', LEFT, LEFT, BACKSPACE], '|l'],
  ['wide letters', ['茶', '葉', LEFT, BACKSPACE], '|葉'],
  ['other keys', ['l', '\x1b[A', '\x03', '\x1bx'], 'l|'],
])('the row shows what was typed: %s', async (_, keys, expected) => {
  screen.show([]);
  type(...keys);
  expect(await rows()).toEqual([`Quelix:~$ ${expected}`]);
});

// The second line is just a blank, so Enter answers it with a new prompt and no message.
test('a typed line says that nothing ran', async () => {
  screen.show([]);
  type('l', 's', '\r', ' ', '\r');
  expect(await rows()).toEqual([
    'Quelix:~$ ls',
    '# Executed: ls',
    '⚠ Interactive mode not fully implemented',
    'Quelix:~$  ',
    'Quelix:~$ |',
  ]);
});
