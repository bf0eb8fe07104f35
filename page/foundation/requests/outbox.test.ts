/*
 * Runs the outbox against a fake cloud, with a storage in memory and faked timers. `openPage`
 * loads the modules afresh, so a second call acts like a reload: what they held in variables is
 * gone, and `localStorage` carries over. Its deliver function throws `failure` while that is set
 * and otherwise records the delivery in `taken`. So the tests put something in during an outage,
 * clear `failure`, let time pass with `wait` and look at what has arrived.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle } from '#page/testing/services.ts';
import { RequestError } from './service-response.ts';

interface Note {
  title?: string;
  text?: string;
}

const ANN = { token: 'a', user_id: 1, email: 'ann@example.test', username: null };
const BEN = { token: 'b', user_id: 2, email: 'ben@example.test', username: null };
const LOST = new TypeError('Failed to fetch');
const refused = (status: number) => new RequestError('No', { status, response: null });

/** What the cloud has taken: by whose token, and what. */
let taken: [string | null, string, Note][];
let failure: Error | null;

/** A page that starts, with what earlier ones have left in the browser. */
async function openPage() {
  // Otherwise the imports below would return the modules of the page before, together with their
  // `unkept` map and planned retry.
  vi.resetModules();
  const { getAuthStore } = await import('../account/auth-store.ts');
  const { forgetUnsent, openOutbox, startOutbox } = await import('./outbox.ts');
  const notes = openOutbox<Note>('note', async (id, note) => {
    // Read before the wait, so a sign-out during the delivery doesn't change the token that is
    // recorded.
    const { token } = getAuthStore();
    await settle();
    // Checked after the wait, so what counts is `failure` at the end of a delivery, not at its
    // start.
    if (failure) throw failure;
    taken.push([token, id, note]);
    return undefined;
  });
  startOutbox();
  // `put` rejects when the first attempt fails. Swallowing that lets a test await the attempt and
  // go on.
  const put = (id: string, note: Note) => notes.put(id, note).catch(() => {});
  return { ...getAuthStore(), put, forgetUnsent };
}

async function wait(seconds: number): Promise<void> {
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  await settle();
  await settle();
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('localStorage', memoryStorage());
  // With just these faked, `setImmediate` and microtasks go on for real, and promises can settle
  // between the steps of the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  taken = [];
  failure = LOST;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('the newest value of each field arrives once, after the outage or with the next page', async () => {
  const { setAuth, put } = await openPage();
  setAuth(ANN);
  await put('1', { title: 'Tea', text: 'Green' });
  await put('1', { title: 'Coffee' });
  await put('2', { title: 'Milk' });
  failure = null;
  await wait(5);
  // The second `put` was merged into the first: its title replaces Tea, and Green stays.
  const all = [
    ['a', '1', { title: 'Coffee', text: 'Green' }],
    ['a', '2', { title: 'Milk' }],
  ];
  expect(taken).toEqual(all);

  failure = LOST;
  await put('1', { text: 'Black' });
  failure = null;
  await openPage();
  await wait(0);
  // The title had arrived and was removed from the storage, so the text goes out alone.
  expect(taken.slice(2)).toEqual([['a', '1', { text: 'Black' }]]);
  await openPage();
  await wait(60);
  expect(taken).toHaveLength(3);
});

test('what has waited for the cloud arrives first and one by one, whatever else is put in', async () => {
  const { setAuth, put } = await openPage();
  setAuth(ANN);
  await put('2', { title: 'Milk' });
  await put('1', { title: 'Tea' });
  failure = null;
  await put('3', { title: 'Coffee' });
  // Keys are sent sorted, so '1' precedes '2' although it was put in later. '3' is already stored
  // when `sendAll` lists the keys, and goes last.
  expect(taken.map(([, id]) => id)).toEqual(['1', '2', '3']);
});

test('what is put in while an earlier value is on its way follows it', async () => {
  const { setAuth, put } = await openPage();
  setAuth(ANN);
  failure = null;
  await Promise.all([put('1', { title: 'Tea', text: 'Green' }), put('1', { title: 'Coffee' })]);
  // Whether the text comes along depends on when the first delivery read the storage, so just the
  // title is checked.
  expect(taken.at(-1)).toEqual(['a', '1', expect.objectContaining({ title: 'Coffee' })]);
});

// Statuses 404 and 422, and an error without a status, count as final and drop the entry. After
// 503 it stays stored, and the planned retry delivers it once.
test.each([
  ['gone', refused(404), 0],
  ['not accepted', refused(422), 0],
  ['answered with a refusal', new Error('No'), 0],
  ['not taken for now', refused(503), 1],
])('what is %s is sent again only if that can help', async (_, reason, times) => {
  const { setAuth, put } = await openPage();
  setAuth(ANN);
  failure = reason;
  await put('1', { title: 'Tea' });
  failure = null;
  await wait(60);
  expect(taken).toHaveLength(times);
});

test('it belongs to its account, and waits for the next sign-in', async () => {
  const { setAuth, logout, put } = await openPage();
  setAuth(ANN);
  await put('1', { title: 'Tea' });
  logout();
  // The sign-out makes one more attempt. It has to fail before `failure` is cleared, or Tea would
  // arrive here already.
  await settle();
  failure = null;
  setAuth(BEN);
  await wait(60);
  expect(taken).toEqual([]);
  logout();
  setAuth(ANN);
  // No time needs to pass, because the change of token sends at once.
  await wait(0);
  expect(taken).toEqual([['a', '1', { title: 'Tea' }]]);
});

test('what is put in at the sign-out, or on its way, is sent once with the token of its user', async () => {
  const { setAuth, logout, put } = await openPage();
  setAuth(ANN);
  failure = null;
  void put('1', { title: 'Tea' });
  // Lets the first delivery start. The sign-out then skips '1', whose value is in `onTheWay`, and
  // a value that isn't there is sent without waiting its turn.
  await Promise.resolve();
  void put('2', { title: 'Milk' });
  logout();
  await wait(60);
  expect(taken).toEqual([
    ['a', '1', { title: 'Tea' }],
    ['a', '2', { title: 'Milk' }],
  ]);
});

test('what was deleted is forgotten', async () => {
  const { setAuth, put, forgetUnsent } = await openPage();
  setAuth(ANN);
  await put('1', { title: 'Tea' });
  // Writes an empty record, which removes the entry, so the planned retry finds nothing to send.
  forgetUnsent('1');
  failure = null;
  await wait(60);
  expect(taken).toEqual([]);
});

test.each([
  [
    'full',
    {
      ...{ getItem: () => null, removeItem() {} },
      setItem() {
        throw new DOMException('Full', 'QuotaExceededError');
      },
    },
  ],
  ['not allowed', undefined],
])('a storage that is %s delays nothing', async (_, storage) => {
  const { setAuth, put } = await openPage();
  setAuth(ANN);
  // Replaced after the sign-in, so that one still had a working storage. From here on the fields
  // are held in `unkept`, where the retry finds them.
  vi.stubGlobal('localStorage', storage);
  await put('1', { title: 'Tea' });
  failure = null;
  await wait(5);
  expect(taken).toEqual([['a', '1', { title: 'Tea' }]]);
});
