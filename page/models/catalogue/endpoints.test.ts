/*
 * Checks the conversion between a server's bare address and its `/v1` address, including trailing
 * slashes, missing schemes and queries.
 */
import { expect, test } from 'vitest';
import { appendV1Suffix, needsV1Suffix, stripV1Suffix } from './endpoints.ts';

// Only one `/v1` is taken off, so `/v1/v1` keeps its first.
test.each([
  ['http://localhost:11434/v1/', 'http://localhost:11434'],
  ['http://localhost:1/v1/v1', 'http://localhost:1/v1'],
  ['http://localhost:1/', 'http://localhost:1'],
  ['http://localhost:1/v1/chat/completions', 'http://localhost:1'],
])('the server of %s', (endpoint, server) => {
  expect(stripV1Suffix(endpoint)).toBe(server);
});

// The last address has no scheme and can't be parsed as a URL, so it covers the plain text branch.
test.each([
  ['http://localhost:11434', 'http://localhost:11434/v1'],
  ['http://localhost:11434/', 'http://localhost:11434/v1'],
  ['127.0.0.1:11434/', '127.0.0.1:11434/v1'],
])('%s lacks the path of its models', (endpoint, whole) => {
  expect(needsV1Suffix(endpoint)).toBe(true);
  expect(appendV1Suffix(endpoint)).toBe(whole);
});

// Another path, such as `/api`, also counts as complete.
test.each(['', ' ', 'http://localhost:1/v1', 'http://localhost:1/api', '127.0.0.1:1/v1'])(
  '"%s" is left alone',
  (endpoint) => {
    expect(needsV1Suffix(endpoint)).toBe(false);
  },
);

test('a query stays where it is', () => {
  expect(appendV1Suffix('http://host/x/?q=1')).toBe('http://host/x/v1?q=1');
});
