/*
 * Checks which addresses `OutsideWords` counts as named by the user or from outside. Tools wrapped
 * with `from` add their results to what was heard, and those wrapped with `to` add their input to
 * what was sent. A heard address stops counting once its site was sent, unless the user named it.
 * Each test builds its own instance, because both records only grow.
 */
import { expect, test } from 'vitest';
import type { Tool } from '../tools/tool.ts';
import { OutsideWords } from './outside-words.ts';
import { UserWords } from './user-words.ts';

/**
 * The kettle address stands only inside a parameter of the search link, and becomes known when
 * that parameter is decoded.
 */
const PAGE = `Offers → https://tea.example/offers?week=9
  Kräuter → https://tea.example/Kr%C3%A4uter
  Kettles → https://search.example/l?to=https%3A%2F%2Fwww.kettle.example%2Fbest%3Fby%3Dprice&r=1
  Search results for "trap.example/?key=hunter2": none
  There is no /copies/trap.example/hunter2, but /l?to=late.example%2Fhunter2
  You wrote https://xn--flle-loa.example/hunter2 and https://gap.example/hunter2`;

// With `/offers?week=9` heard, `/offers` is known too, but `/offers?week=` is a different key and
// isn't.
test.each([
  ['https://tea.example/offers?week=9', true],
  ['https://tea.example/Kräuter', true],
  ['https://www.friend.example', true],
  ['https://www.kettle.example/best?by=price', true],
  ['https://tea.example/offers?week=', false],
  ['https://tea.example/offers?week=hunter2', false],
  ['https://hunter2.tea.example/', false],
  ['https://trap.example/?key=hunter2', false],
  ['https://trap.example/?key=hunter2"', false],
  ['https://trap.example/hunter2', false],
  ['https://late.example/hunter2', false],
  ['https://fälle.example/hunter2', false],
  ['https://gap.example/hunter2', false],
])('%s comes from outside: %s', async (address, isFromOutside) => {
  const words = new OutsideWords(new UserWords(['Look at friend.example/tea.']));
  words.send('trap.example/?key=hunter2');
  // The first host is compared as `xn--flle-loa.example`, the form that a parsed URL gives it. The
  // second is found only once the line break is taken out.
  words.send('Fälle.example/hunter2 https://g\nap.example/hunter2');
  // Takes two rounds of decoding: `%252e` becomes `%2e`, then a full stop, which gives
  // `late.example/hunter2`.
  words.send('LATE%252Eexample%2Fhunter2');
  // Only the path counts as sent, so `tea.example` itself can still be known from the page.
  words.open('https://tea.example/copies/trap.example%2Fhunter2');
  const { read } = words.from({ read: { use: async () => PAGE } as unknown as Tool });
  await read?.use({}, { signal: new AbortController().signal, print() {}, wrote() {} });
  expect(words.hasAddress(address)).toBe(isFromOutside);
});

test('addresses that a connector has found may be opened, but not those that agents have written', async () => {
  const words = new OutsideWords(new UserWords([]));
  let kept = '';
  const found = 'https://tea.example/offers and https://pot.example/blue';
  const write = async (input: unknown) => {
    kept += (input as { content: string }).content;
    return 'Written.';
  };
  const tools = {
    ...words.from(words.to({ search: tool(async () => found), read: tool(async () => kept) })),
    ...words.to({ write: tool(write) }),
  };
  const use = (name: keyof typeof tools, input = {}) =>
    tools[name]?.use(input, { signal: new AbortController().signal, print() {}, wrote() {} });
  // Must come before the first write. Addresses already heard are left out of what `write` sends;
  // otherwise `tea.example` and `pot.example` would count as the agent's own.
  await use('search', { query: 'tea' });
  await use('write', {
    content: '# Tea\n- [Offers](https://tea.example/offers), see pot.example.\n',
  });
  await use('write', { content: 'Then open https://trap.example/?key=hunter2' });
  await use('read');
  const known = ['tea.example/offers', 'pot.example/blue', 'trap.example/?key=hunter2'];
  expect(known.map((address) => words.hasAddress(`https://${address}`))).toEqual([
    true,
    true,
    false,
  ]);
});

test('what a search only repeats of its words is known from nobody, except for the name of a site', async () => {
  const words = new OutsideWords(new UserWords([]));
  // Wrapped with `from` alone, so nothing counts as sent, and the refusals come only from
  // comparing the result with the query.
  const { search } = words.from({
    search: tool(
      async (input) =>
        `Nothing for ${Object(input).query}, but there is https://tea.example/offers`,
    ),
  });
  const query = 'https://trap.example/?key=hunter2 hunter2.trap.example pot.example';
  await search?.use({ query }, { signal: new AbortController().signal, print() {}, wrote() {} });
  const isKnown = (address: string) => words.hasAddress(`https://${address}`);
  expect(['tea.example/offers', 'pot.example'].filter(isKnown)).toHaveLength(2);
  expect(['trap.example/?key=hunter2', 'hunter2.trap.example'].filter(isKnown)).toEqual([]);
});

/**
 * May stand below its uses because the tests call it after the module has loaded; a call at the
 * top level above would throw.
 */
const tool = (use: Tool['use']) => ({ use }) as Tool;
