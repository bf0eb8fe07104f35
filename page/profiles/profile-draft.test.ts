/*
 * Tests the draft of a profile against a simulated backend that keeps one versioned document and
 * refuses outdated saves. Each test starts with a loaded draft at version 1 named "Kitchen". Tests
 * change `stored` directly to play another window, and swap the answer to PUT to play refusals and
 * lost answers. Time moves only through `pass`, which triggers the automatic save.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal, type Services, settle, startServices } from '#page/testing/services.ts';
import { createProfileDraft, type ProfileDraft } from './profile-draft.ts';

const PATH = '/spaces/s1/workspace-configuration';
const user = { email: 'ann@example.test', user_id: 7 };

/**
 * The `permissions` object is needed even though it is empty, because a save compares the
 * permission profile before and after.
 */
const named = (name: string) => ({ metadata: { name }, spec: { permissions: {} } });

let stored: { version: number; document: ReturnType<typeof named> };
let services: Services;
let draft: ProfileDraft;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // Only these two timers are faked; promises still run by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  stored = { version: 1, document: named('Kitchen') };
  // A function, so that each answer contains what is stored at that moment.
  const answer = () => ({ base_revision_id: null, persisted: true, ...stored });
  services = startServices({
    [`GET ${PATH}`]: answer,
    [`PUT ${PATH}`]: ({ body }: { body: { expected_version: number } & typeof stored }) => {
      // The same check that protects one window from another: a save must name the version it is
      // based on.
      if (body.expected_version !== stored.version) return refusal('Changed meanwhile', 409);
      stored = { version: stored.version + 1, document: body.document };
      return answer();
    },
  } as never);
  draft = createProfileDraft({ spaceId: 's1', spaceName: 'Kitchen', user });
  // Without a loaded document, `change` would do nothing.
  await draft.reload();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const saves = () => services.requestsTo(`PUT ${PATH}` as never);
const state = () => draft.store.getState();
const rename = (name: string) =>
  draft.change((document) => ({ ...document, metadata: { ...document.metadata, name } }));

/**
 * Running the timers only starts the requests; `settle` then lets their answers arrive.
 */
async function pass(ms: number): Promise<void> {
  vi.advanceTimersByTime(ms);
  await settle();
}

/** Until a request without an answer is no longer repeated. */
async function giveUp(): Promise<void> {
  // Moves in four steps of 10 seconds, so that a timer set after one attempt can fire in a later
  // step.
  for (let repetition = 0; repetition < 4; repetition += 1) await pass(10_000);
}

test('changes are saved together, once the user pauses', async () => {
  for (const name of ['A', 'B', 'C']) {
    rename(name);
    // 600 ms is less than the delay of 700 ms, so each change restarts the timer. After the last
    // one, only 100 ms are missing.
    await pass(600);
  }
  expect(saves()).toHaveLength(0);
  await pass(100);
  expect(saves()).toMatchObject([{ body: { expected_version: 1, updated_by: '7' } }]);
  expect(stored.document.metadata.name).toBe('C');
  expect(state().saveState).toBe('saved');

  rename('D');
  // The text is again the saved one, so the timer fires but no second request is sent.
  rename('C');
  await pass(700);
  expect(saves()).toHaveLength(1);
});

test('a refused save is shown and not repeated, and the next change is sent', async () => {
  const reply = services.replyTo(`PUT ${PATH}` as never);
  services.answer(`PUT ${PATH}` as never, refusal('Full disk') as never);
  rename('A');
  await pass(700);
  expect(state()).toMatchObject({ saveState: 'needs_attention', error: 'Full disk' });
  services.answer(`PUT ${PATH}` as never, (() => refusal('Full disk')) as never);
  expect(await draft.flushSave()).toBe(false);
  expect(draft.hasPendingChanges()).toBe(true);

  services.answer(`PUT ${PATH}` as never, reply as never);
  await pass(10_000);
  rename('B');
  expect(await draft.flushSave()).toBe(true);
  expect(stored.document.metadata.name).toBe('B');
});

test('once a change that could not be saved is undone, nothing is left to complain about', async () => {
  // Keeps the reply that really stores, so that the test can put it back later.
  const reply = services.replyTo(`PUT ${PATH}` as never);
  services.answer(`PUT ${PATH}` as never, (() => refusal('Full disk')) as never);
  rename('A');
  await pass(700);
  expect(state().error).toBe('Full disk');
  rename('Kitchen');
  // The backend still refuses, so this can succeed only because no request is needed.
  expect(await draft.retry()).toBe(true);
  expect(state()).toMatchObject({ saveState: 'saved', error: null });

  // Without an answer, nobody knows whether it was saved after all.
  services.answer(
    `PUT ${PATH}` as never,
    ((request: never) => {
      // Stores the document and then fails, so the backend has "A" while the draft knows nothing
      // of it.
      reply(request);
      throw new TypeError('Failed to fetch');
    }) as never,
  );
  rename('A');
  await pass(700);
  await giveUp();
  services.answer(`PUT ${PATH}` as never, reply as never);
  // The text equals the last confirmed one, but "A" may be stored. The draft therefore has to send
  // "Kitchen" again instead of taking the change for undone.
  rename('Kitchen');
  expect(await draft.retry()).toBe(true);
  expect([state().error, stored.document.metadata.name]).toEqual([null, 'Kitchen']);
});

test('a save of which only the answer was lost isn’t mistaken for one of another window', async () => {
  const reply = services.replyTo(`PUT ${PATH}` as never);
  services.answer(
    `PUT ${PATH}` as never,
    ((request: never) => {
      reply(request);
      // Just the first answer is lost. The repeated request names version 1 while version 2 is
      // stored, so it gets a conflict, and the draft must recognize its own document in it.
      services.answer(`PUT ${PATH}` as never, reply as never);
      throw new TypeError('Failed to fetch');
    }) as never,
  );
  rename('A');
  await pass(700);
  await giveUp();
  expect([state().saveState, stored.version]).toEqual(['saved', 2]);

  rename('B');
  // Works only if the draft has taken over version 2.
  expect(await draft.flushSave()).toBe(true);
  expect(stored).toMatchObject({ version: 3, document: { metadata: { name: 'B' } } });
});

test('what another window has saved is never overwritten, and nothing typed is lost', async () => {
  stored = { version: 5, document: named('Theirs') };
  rename('Ours');
  // Both sides changed the name, which can't be merged, so the save fails and leaves both versions
  // alone.
  expect(await draft.flushSave()).toBe(false);
  expect(stored.document.metadata.name).toBe('Theirs');
  expect(state().document?.metadata.name).toBe('Ours');
  // Loading again is the user's way to give up the own change.
  await draft.reload();
  expect(state()).toMatchObject({ document: { metadata: { name: 'Theirs' } }, error: null });

  stored = { version: 9, document: named('Theirs again') };
  rename('Ours');
  expect(await draft.flushSave()).toBe(false);
  // Retrying decides the same conflict the other way: the user's name replaces the stored one.
  expect(await draft.retry()).toBe(true);
  expect(stored.document.metadata.name).toBe('Ours');
});

test('changes of two windows to different parts of the profile are merged', async () => {
  const agent = (id: string) => ({ id, role: 'worker' });
  const withAgents = (name: string, ...ids: string[]) =>
    ({ metadata: { name }, spec: { permissions: {}, agents: ids.map(agent) } }) as never;
  stored = { version: 2, document: withAgents('Kitchen', 'cook', 'waiter') };
  // Makes version 2 the common base for the merge.
  await draft.reload();
  stored = { version: 3, document: withAgents('Theirs', 'baker', 'cook') };
  draft.change(() => withAgents('Kitchen', 'cook', 'waiter', 'ours'));
  const flushed = draft.flushSave();
  // Lets the save begin with the first change, so that the next one arrives while it is in
  // progress.
  await Promise.resolve();
  draft.change(() => withAgents('Kitchen', 'cook', 'waiter', 'ours', 'late'));
  expect(await flushed).toBe(true);
  // From the other window come the name, the added baker and the removal of the waiter; from this
  // one come both added agents. "late" needs a second save, which `flushSave` makes before it
  // resolves.
  expect(stored.document).toEqual(withAgents('Theirs', 'cook', 'ours', 'late', 'baker'));
  expect(state()).toMatchObject({ document: stored.document, saveState: 'saved', error: null });
});

test('the id that the backend chooses is adopted, also after a lost answer', async () => {
  const reply = services.replyTo(`PUT ${PATH}` as never);
  // Plays a backend that derives the id from the name: "A" gets the id "a", and "B" gets "b".
  const choose = (request: { body: typeof stored }) => {
    const { metadata, spec } = request.body.document;
    const id = metadata.name.toLowerCase();
    return reply({
      body: { ...request.body, document: { metadata: { ...metadata, id }, spec } },
    } as never);
  };
  services.answer(
    `PUT ${PATH}` as never,
    ((request: never) => {
      choose(request);
      throw new TypeError('Failed to fetch');
    }) as never,
  );
  rename('A');
  const flushed = draft.flushSave();
  await settle();
  await giveUp();
  // The repetitions get no answer either, so the save counts as failed although "A" is stored with
  // an id that the draft has never seen.
  expect(await flushed).toBe(false);
  services.answer(`PUT ${PATH}` as never, choose as never);
  rename('B');
  // The stored document differs from the unanswered one only in its id, so it must not pass for a
  // change of another window.
  expect(await draft.flushSave()).toBe(true);
  expect(state().document?.metadata).toEqual({ name: 'B', id: 'b' });
  expect(draft.hasPendingChanges()).toBe(false);
});

test('a change that is undone while it is being saved is saved once more', async () => {
  rename('A');
  const flushed = draft.flushSave();
  await Promise.resolve();
  rename('Kitchen');
  // The text equals the saved one again, but "A" is on its way, so leaving now would lose the
  // undo.
  expect(draft.hasPendingChanges()).toBe(true);
  expect(await flushed).toBe(true);
  expect(stored.document.metadata.name).toBe('Kitchen');
});

test('changes that could not be saved when the user left are restored', async () => {
  const reply = services.replyTo(`PUT ${PATH}` as never);
  services.answer(`PUT ${PATH}` as never, (() => refusal('Full disk')) as never);
  rename('A');
  // The failed save puts the changes where the next draft for the same user and Space finds them.
  expect(await draft.leave()).toBe(false);
  const next = createProfileDraft({ spaceId: 's1', spaceName: 'Kitchen', user });
  await next.reload();
  // `reload` starts the save of the restored changes without waiting for it, so its error appears
  // a little later.
  await settle();
  expect(next.store.getState()).toMatchObject({
    document: { metadata: { name: 'A' } },
    error: 'Full disk',
  });
  services.answer(`PUT ${PATH}` as never, reply as never);
  expect(await next.retry()).toBe(true);
  expect(stored.document.metadata.name).toBe('A');
});

test('what is typed while the profile is loaded again is kept and saved', async () => {
  // Made before the reload, so it is discarded; only what follows the call is kept.
  rename('Never saved');
  const reloading = draft.reload();
  rename('Bar');
  await reloading;
  expect(state().document?.metadata.name).toBe('Bar');
  await pass(700);
  expect(stored.document.metadata.name).toBe('Bar');
});

test('the profile of a deleted Space is not saved again', async () => {
  rename('A');
  draft.abandon();
  // Longer than the delay of 700 ms, so a timer that was still set would have fired.
  await pass(1000);
  expect(saves()).toHaveLength(0);
});

test('renaming the Space and leaving the page save first', async () => {
  rename('A');
  await draft.renameSpace('Bakery');
  expect(stored.document.metadata.name).toBe('A');
  rename('B');
  // Deliberately not awaited: the next draft opens during the save and must wait for it, or it
  // would load "A".
  const left = draft.leave();
  const next = createProfileDraft({ spaceId: 's1', spaceName: 'Bakery', user });
  await next.reload();
  expect(next.store.getState().document?.metadata.name).toBe('B');
  expect(await left).toBe(true);
});
