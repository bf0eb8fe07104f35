/*
 * Checks how choices are sent, overtaken, given up and sent again, against a service that consists
 * of a few variables. `openPage` loads the modules afresh but leaves `localStorage` as it is, so a
 * second call within a test plays a reload. `isStored` and `answer` are separate, so that a choice
 * can reach the service although its answer is lost. `beforeEach` renews the storage and the
 * variables for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { heldAnswer, settle } from '#page/testing/services.ts';
import { RequestError } from './service-response.ts';

const ANN = { token: 'a', user_id: 1, email: 'ann@example.test', username: null };
const LOST = new TypeError('Failed to fetch');

/** What the service has. */
let stored: string;
let sent: string[];
/** Resolves to how the next one is answered. */
let answer: () => Promise<unknown>;
/**
 * Whether the next choice that is sent changes what the service has, however it is answered.
 */
let isStored: boolean;
/**
 * The error that came with each call of `onResumed`, or undefined if there was none.
 */
let resumed: unknown[];

/** A page that starts, with what earlier ones have left in the browser. */
async function openPage({ isKept = false } = {}) {
  // Without this, the imports below would return the modules of the previous page, with their
  // state.
  vi.resetModules();
  const { getAuthStore } = await import('../account/auth-store.ts');
  const { openChoices } = await import('./choices.ts');
  const { startOutbox } = await import('./outbox.ts');
  getAuthStore().setAuth(ANN);
  const colours = openChoices<string, { colour: string }>('colour', {
    isKept,
    read: async () => ({ colour: stored }),
    valueOf: ({ colour }) => colour,
    async save(_, colour) {
      sent.push(colour);
      // Comes before the answer, so that a request that fails or hangs can still have changed the
      // service.
      if (isStored) stored = colour;
      await answer();
      return { colour };
    },
    onResumed: (_, error) => resumed.push(error),
  });
  startOutbox();
  await settle();
  const choose = (colour: string) =>
    colours.choose('wall', colour, stored).then(
      ({ isLast }) => (isLast ? 'saved' : 'overtaken'),
      () => 'failed',
    );
  return {
    choose,
    find: () => colours.find('wall'),
    findSaved: () => colours.findSaved('wall'),
  };
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('localStorage', memoryStorage());
  stored = 'white';
  sent = [];
  resumed = [];
  isStored = true;
  answer = async () => {};
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('quick choices are sent in turn, and only the last one is to be shown', async () => {
  const { choose, find } = await openPage();
  const held = heldAnswer();
  answer = () => held.promise;
  const first = choose('red');
  await vi.waitFor(() => expect(sent).toEqual(['red']));
  // Red is still unanswered, so both wait. Blue takes the place of green, which is never sent.
  const others = [choose('green'), choose('blue')];
  expect(find()).toBe('blue');
  held.give({});
  expect(await Promise.all([first, ...others])).toEqual(['overtaken', 'overtaken', 'saved']);
  expect(sent).toEqual(['red', 'blue']);
  await settle();
  expect(find()).toBeUndefined();
});

// The last two rows fail with the same error and differ only in what the service has afterwards,
// so that decides the outcome.
test.each([
  ['refused', 'failed', new RequestError('No', { status: 400, response: null }), false],
  ['lost on its way', 'failed', LOST, false],
  ['stored without an answer', 'saved', LOST, true],
])('a choice that is %s has %s, and is over', async (_, outcome, error, arrives) => {
  const { choose, find } = await openPage();
  isStored = arrives;
  answer = () => Promise.reject(error);
  expect(await choose('red')).toBe(outcome);
  await settle();
  expect(find()).toBeUndefined();
  // A new page finds nothing left to send, so red stays the only one.
  await openPage();
  expect(sent).toEqual(['red']);
});

test.each([
  ['lost', false, 'white'],
  ['saved', true, 'red'],
])(
  'a refused choice goes back to what the service has if the one before was %s',
  async (_, arrives, left) => {
    const { choose, findSaved } = await openPage();
    const held = heldAnswer();
    answer = () => held.promise;
    isStored = arrives;
    const first = choose('red');
    await vi.waitFor(() => expect(sent).toEqual(['red']));
    const last = choose('green');
    // Red has been sent by now, with its own answer held, so these two lines only affect green.
    answer = () => Promise.reject(LOST);
    isStored = false;
    if (arrives) held.give({});
    else held.refuse();
    expect(await Promise.all([first, last])).toEqual(['overtaken', 'failed']);
    expect(findSaved()).toBe(left);
  },
);

test('what a reload cut off holds and is sent again, unless another device has chosen since', async () => {
  answer = () => new Promise(() => {});
  isStored = false;
  void (await openPage()).choose('red');
  await vi.waitFor(() => expect(sent).toEqual(['red']));
  // Still without an answer, red is shown in place of the white that the service has, and is sent
  // a second time.
  expect((await openPage()).find()).toBe('red');
  expect(sent).toEqual(['red', 'red']);

  // Plays the other device. Red gives way to green and isn't sent a third time.
  stored = 'green';
  expect((await openPage()).find()).toBeUndefined();
  expect(sent).toHaveLength(2);
  expect(resumed).toEqual([undefined]);
});

test('one that is kept is sent until the service has it, also by the next page', async () => {
  isStored = false;
  // The same kind of refusal ends a choice that isn't kept; this one still holds afterwards.
  answer = () => Promise.reject(new RequestError('No', { status: 422, response: null }));
  const { choose, find } = await openPage({ isKept: true });
  expect(await choose('red')).toBe('failed');
  expect(find()).toBe('red');
  isStored = true;
  answer = async () => {};
  await openPage({ isKept: true });
  expect(stored).toBe('red');
});
