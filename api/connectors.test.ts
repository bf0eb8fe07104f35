/*
 * Runs the normalizer on JSON text, comma-separated text, arrays and undefined.
 */
import { expect, test } from 'vitest';
import { normalizeConnectorArgs } from './connectors.ts';

// The text 1.0 keeps its zero, since a parsed value that is no list is dropped.
test.each([
  ['["-y", "a,b", 8080]', ['-y', 'a,b', '8080']],
  ['-y, some-server ,, --port=1', ['-y', 'some-server', '--port=1']],
  // JSON too, but no list.
  ['1.0', ['1.0']],
  ['', []],
  [
    ['-y', 8080, true],
    ['-y', '8080', 'true'],
  ],
  [undefined, []],
])('%j gives %j', (args, list) => {
  expect(normalizeConnectorArgs(args)).toEqual(list);
});
