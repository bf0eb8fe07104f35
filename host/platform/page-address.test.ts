/*
 * Checks that web addresses open outside unless their host is this machine or the application
 * itself.
 */
import { expect, test } from 'vitest';
import { opensOutside } from './page-address.ts';

test.each([
  ['https://example.com/docs?a=1#b', true],
  ['http://localhost.example.com', true],
  ['http://LOCALHOST:5001/runs', false],
  ['http://127.0.0.1:9222/json', false],
  ['http://2130706433/', false],
  ['https://quelix.app.internal/index.html', false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['mailto:a@example.com', false],
  ['no address', false],
])('%s opens outside: %s', (address, expected) => {
  expect(opensOutside(address)).toBe(expected);
});
