/*
 * Checks the text functions for environment files with plain strings, without touching a disk.
 * Writing and removing must change only the lines between the two markers, while reading takes the
 * last match anywhere in the text.
 */
import { describe, expect, test } from 'vitest';
import { readValue, removeValue, setValue } from './env-text.ts';

const START = '# === MCP INTEGRATION ENV START ===';
const END = '# === MCP INTEGRATION ENV END ===';
/**
 * The empty last item ends the block with a line break, so further text can follow it directly.
 */
const block = (...lines: string[]) => [START, ...lines, END, ''].join('\n');

describe('a value is written', () => {
  // Markers are compared without trailing white space, so \r\n files match too, but an inserted
  // line gets a bare \n.
  test.each([
    ['to an empty file', '', block('KEY=new')],
    ['below the user’s lines', 'KEY=mine\nOTHER=1', `KEY=mine\nOTHER=1\n${block('KEY=new')}`],
    [
      'in place of the one in the block',
      `KEY=mine\n${block('A=1', 'KEY=old', 'KEYS=2')}KEY=mine too`,
      `KEY=mine\n${block('A=1', 'KEY=new', 'KEYS=2')}KEY=mine too`,
    ],
    ['at the end of the block', `${block('A=1')}B=2`, `${block('A=1', 'KEY=new')}B=2`],
    ['past a block without an end', `${START}\nKEY=old`, `${START}\nKEY=old\n${block('KEY=new')}`],
    [
      'into the whole block after a broken one',
      `${END}\n${START}\nKEY=mine\n${block('KEY=old')}`,
      `${END}\n${START}\nKEY=mine\n${block('KEY=new')}`,
    ],
    [
      'into a file with Windows line ends',
      `${START}\r\nA=1\r\n${END}\r\n`,
      `${START}\r\nA=1\r\nKEY=new\n${END}\r\n`,
    ],
  ])('%s', (_where, before, after) => {
    expect(setValue(before, 'KEY', 'new')).toBe(after);
    // Writing the same value again must neither repeat the line nor add a second block.
    expect(setValue(after, 'KEY', 'new')).toBe(after);
  });
});

// Unlike setValue, which replaces only the last match, removal drops each one in the block. KEYS
// stays because the comparison includes the equals sign.
test.each([
  [
    'every one in the block',
    `KEY=mine\n${block('KEY=1', 'KEYS=2', 'KEY=3')}`,
    `KEY=mine\n${block('KEYS=2')}`,
  ],
  ['nothing without a whole block', `${START}\nKEY=1\n`, `${START}\nKEY=1\n`],
])('removing takes %s', (_what, before, after) => {
  expect(removeValue(before, 'KEY')).toBe(after);
});

// Only a matching pair of quotes is removed. An empty value gives '', a missing key null.
test.each([
  ['KEY=a=b#c', 'a=b#c'],
  ['KEY="quoted value"\r\n', 'quoted value'],
  ["KEY='http://a'", 'http://a'],
  ['KEY="half', '"half'],
  ['KEY=first\nKEY=last\nKEYS=other\n#KEY=off', 'last'],
  ['KEY=', ''],
  ['', null],
])('%j gives %j', (text, value) => {
  expect(readValue(text, 'KEY')).toBe(value);
});
