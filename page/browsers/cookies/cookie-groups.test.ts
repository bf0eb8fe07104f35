import { expect, test } from 'vitest';
import { groupCookies } from './cookie-groups.ts';

test('cookies are grouped by the last two parts of their domains', () => {
  const domains = ['www.shop.test', '.shop.test', 'localhost', 'a.b.c.test', '127.0.0.1'];
  const groups = groupCookies(
    domains.map((domain, index) => ({ domain, cookie_count: index + 1 })),
  );
  expect(
    groups.map(({ mainDomain, subdomains, totalCookies }) => [
      mainDomain,
      subdomains.map(({ domain }) => domain),
      totalCookies,
    ]),
  ).toEqual([
    ['127.0.0.1', ['127.0.0.1'], 5],
    ['c.test', ['a.b.c.test'], 4],
    ['localhost', ['localhost'], 3],
    ['shop.test', ['www.shop.test', '.shop.test'], 3],
  ]);
});
