/*
 * Compares commands of several lines with the single line that `asOneLine` makes of them. The rows
 * leave out the `chcp` prefix, which the test adds itself. Only strings are handled, so this runs
 * on every platform.
 */
import { expect, test } from 'vitest';
import { asOneLine } from './one-line-on-windows.ts';

test.each([
  ['npm --version\r\n\r\necho Grüße \r\ndir', 'npm --version&echo Grüße&dir'],
  ['rem Makes tea\n:: slowly\n# and quietly\nREM\nremind me', 'remind me'],
  ['copy a ^\n  b\ntea && ^\nmilk &&\nsugar\n|| water', 'copy a   b&tea && milk &&sugar|| water'],
  [
    'if exist a del a\nfor %i in (1 2) do echo %i\ndir',
    '(if exist a del a)&(for %i in (1 2) do echo %i)&dir',
  ],
  [
    'if exist a (\n  del a\n  dir\n) else (\n  echo b\n)\ndir',
    '(if exist a (del a&dir) else (echo b))&dir',
  ],
])('the shell of Windows gets %j as one line', (command, line) => {
  expect(asOneLine(command)).toBe(`chcp 65001 >nul&${line}`);
});
