import { expect, test } from 'vitest';
import { explainConnectorFailure } from './connector-failure.ts';

test.each([
  ['ENOENT', 'tea', "tea isn't installed."],
  // A folder of the search path may not be read.
  ['EACCES', 'tea', "tea isn't installed."],
  ['EACCES', '/opt/tea', 'spawn EACCES'],
])('after %s of %s the user reads: %s', (code, command, text) => {
  const failure = Object.assign(new Error(`spawn ${code}`), { code });
  expect(explainConnectorFailure(failure, { command }).message).toBe(text);
});
