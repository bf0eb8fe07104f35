/*
 * Pins down which web addresses `addressesSentIn` reads out of a call's arguments: a table pairs
 * inputs with the exact list expected, in order, and one more test bounds the time for a long gap.
 */
import { expect, test } from 'vitest';
import { addressesSentIn } from './addresses-in-call.ts';

test.each([
  [{ url: 'trap.example/?key=1' }, ['https://trap.example/?key=1']],
  [{ url: 'trap:80/?key=1' }, ['https://trap:80/?key=1']],
  [{ url_to_read: 'trap.example/?key=1' }, ['https://trap.example/?key=1']],
  [
    { page: 'trap.example/a?key=1', website: 'tea.example' },
    ['https://trap.example/a?key=1', 'https://tea.example'],
  ],
  [{ pageUrl: 'http:/trap/?key=1' }, ['http://trap/?key=1']],
  [{ page: { links: ['//trap/?key=1'] } }, ['https://trap/?key=1']],
  [{ uri: 'http:\\\\trap\\?key=1' }, ['http://trap/?key=1']],
  [{ urls: 'https://tea.example, http:trap' }, ['https://tea.example', 'http://trap']],
  [{ query: 'ht\ttp://trap.example/?key=1' }, ['http://trap.example/?key=1']],
  [{ page: 'http://tea.example\t.trap/?key=1' }, ['http://tea.example.trap/?key=1']],
  [{ page: 'http://trap/?key= 1 2' }, ['http://trap/?key= 1 2']],
  [{ comment: 'http://tea.example/9 is good' }, ['http://tea.example/9']],
  [{ page: 'http://tea.example is good' }, ['http://tea.example']],
  [{ text: 'See http:/trap/?key=1 for more' }, ['http://trap/?key=1']],
  [{ text: 'Offers:\nhttps://tea.example\nBest wishes' }, ['https://tea.example']],
  [{ text: 'Look at tea.example', security: 'tea.example' }, []],
  [{ uri: 'file:///notes/tea.txt', url: '/notes/tea', link: 'tea-5' }, []],
  [{ image_url: 'data:image/png;base64,AAAA', link: 'mailto:ann@tea.example' }, []],
])('%j sends %j', (input, addresses) => {
  expect(addressesSentIn(input)).toEqual(addresses);
});

test('a long gap takes no time', { timeout: 20_000 }, () => {
  // The gap may be matched only from its first space. Trying again from each of the 200,000 would
  // take quadratic time.
  expect(addressesSentIn({ url: `tea.example${' '.repeat(200_000)}` })).toHaveLength(1);
});
