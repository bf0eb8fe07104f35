/*
 * Tests the editor's state without a page, against made-up backend answers. Most cases concern
 * timing: switches changed in quick succession, answers that are lost or late, and a list that
 * loads while a change is being saved. Held answers fix the order in which things arrive. The last
 * two tests cover the search and order of notes and the counting of notes in many scopes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MemoryEntry } from '#api/memory.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { heldAnswer, refusal, settle, startServices } from '#page/testing/services.ts';
import { updateMemoryEntry } from './memory-api.ts';
import { createMemoryEditor } from './memory-editor.ts';
import { loadScopeSummaries } from './memory-scopes.ts';
import { type MemoryOrder, visibleEntries } from './visible-entries.ts';

const scope = { scope_type: 'user', scope_id: '7' } as const;
const settings = { revision: 0, capture_enabled: false, use_enabled: false };
/**
 * Names the request by the type and id in `scope`; the two must agree.
 */
const SETTINGS = 'PATCH /memory/scopes/user/7/settings';

// `void` keeps the spy from being returned, since vitest would take a returned function for a
// cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Waits for the first load, because a switch can't be shown as changed while `scopeState` is null.
 * `createMemoryEditor` bypasses the cache of open editors, so each test gets its own.
 */
async function openEditor() {
  const services = startServices({
    'GET /memory/entries': { items: [], scope_state: settings },
    'GET /memory/reconciliation': { items: [] },
  });
  const editor = createMemoryEditor(scope);
  await editor.reload();
  return { ...editor, services, now: editor.store.getState };
}

test('two switches in quick succession are both saved', async () => {
  const { changeSetting, services, now } = await openEditor();
  let revision = 0;
  services.answer(SETTINGS, ({ body }) => {
    // The second request must carry the revision from the first answer, 1 and not 0, or it is
    // refused here.
    if (body?.expected_revision !== revision) return refusal('Changed', 409);
    revision += 1;
    // The answer still has both switches off. The state must follow what the user chose, not this.
    return { ...settings, revision };
  });
  const changes = [changeSetting('capture_enabled', true), changeSetting('use_enabled', true)];
  // Checked before an answer can arrive: the switches change at once.
  expect(now().scopeState).toMatchObject({ capture_enabled: true, use_enabled: true });
  await Promise.all(changes);
  expect(now()).toMatchObject({
    scopeState: { capture_enabled: true, use_enabled: true },
    error: '',
  });
  expect(revision).toBe(2);
});

test('only a refused switch is reset, and the next change can succeed', async () => {
  const tell = vi.spyOn(toast, 'error');
  const { changeSetting, services, now } = await openEditor();
  // Refuses just the second switch, and not as a conflict. The first is saved and must stay on.
  services.answer(SETTINGS, ({ body }) =>
    body && 'use_enabled' in body ? refusal('Not now') : { ...settings, revision: 5 },
  );
  await Promise.all([changeSetting('capture_enabled', true), changeSetting('use_enabled', true)]);
  expect(now()).toMatchObject({
    scopeState: { capture_enabled: true, use_enabled: false },
  });
  expect(tell).toHaveBeenCalledExactlyOnceWith('Not now');
});

test('a switch of which only the answer was lost stays as it was set', async () => {
  const { changeSetting, services, now } = await openEditor();
  const saved = { ...settings, capture_enabled: true, revision: 1 };
  let attempts = 0;
  services.answer(SETTINGS, () => {
    attempts += 1;
    // From here on the list shows the switch as saved, although the request below fails: the
    // backend did the work, and only its answer is lost.
    services.answer('GET /memory/entries', { items: [], scope_state: saved });
    if (attempts === 1) throw new TypeError('Failed to fetch');
    // A repeated request comes with the old revision and meets a conflict. Whether the switch was
    // saved can then be seen only from the list.
    return refusal('Changed', 409);
  });
  const tell = vi.spyOn(toast, 'error');
  await changeSetting('capture_enabled', true);
  expect(now().scopeState).toMatchObject({ capture_enabled: true });
  expect(tell).not.toHaveBeenCalled();
});

test('a switch that is turned on and off again stays off while both are being saved', async () => {
  const { changeSetting, services, now } = await openEditor();
  const second = heldAnswer();
  services.answer(SETTINGS, ({ body }) =>
    body?.capture_enabled ? { ...settings, capture_enabled: true, revision: 1 } : second.promise,
  );
  const first = changeSetting('capture_enabled', true);
  // The second choice must fall into the time when the first request is under way.
  await vi.waitFor(() => expect(services.requestsTo(SETTINGS)).toHaveLength(1));
  const last = changeSetting('capture_enabled', false);
  // The first answer says "on", but a newer choice exists, so it must not turn the switch back on.
  await first;
  expect(now().scopeState).toMatchObject({ capture_enabled: false });
  second.give({ ...settings, revision: 2 });
  await last;
  expect(now().scopeState).toMatchObject({ capture_enabled: false });
});

test('a switch stays changed while the notes are being loaded', async () => {
  const { changeSetting, reload, services, now } = await openEditor();
  const [listed, saved] = [heldAnswer(), heldAnswer()];
  services.answer('GET /memory/entries', () => listed.promise);
  services.answer(SETTINGS, () => saved.promise);
  const loading = reload();
  const changing = changeSetting('capture_enabled', true);
  // This list was read before the change was saved and has the switch off. `reload` lays the
  // chosen switches over it, so the old value doesn't show.
  listed.give({ items: [], scope_state: settings });
  await loading;
  saved.give({ ...settings, capture_enabled: true, revision: 1 });
  await changing;
  expect(now().scopeState).toMatchObject({ capture_enabled: true });
});

test('a note that another window has changed isn’t overwritten, but shown with an error', async () => {
  const { act, services, now } = await openEditor();
  const theirs = { memory_id: 'a', version: 2, content: 'Theirs' };
  services.answer('GET /memory/entries', { items: [theirs], scope_state: settings });
  services.answer('PATCH /memory/entries/a', () => refusal('Changed in another window', 409));
  // The edit began at version 1, while the backend already has version 2.
  const mine = { ...theirs, version: 1 } as MemoryEntry;
  // A refused change resolves to false and doesn't throw. After the conflict the editor loads
  // again but keeps the error, so both can be seen below.
  expect(await act('save', () => updateMemoryEntry(mine, 'Mine'))).toBe(false);
  expect(now()).toMatchObject({ error: 'Changed in another window', entries: [theirs] });
});

test('the answer to an outdated request changes nothing', async () => {
  const { reload, showArchived, services, now } = await openEditor();
  const late = heldAnswer();
  services.answer('GET /memory/entries', ({ query }) =>
    query.include_deleted === 'true'
      ? { items: [{ content: 'New' }], scope_state: settings }
      : late.promise,
  );
  // This load waits for `late`, while the one that `showArchived` starts is answered at once. When
  // the late answer comes, its number is no longer the newest, and neither its empty list nor its
  // end touches the state.
  const first = reload();
  showArchived(true);
  await settle();
  late.give({ items: [], scope_state: settings });
  await first;
  expect(now()).toMatchObject({ entries: [{ content: 'New' }], loading: false });
});

// The pinned note leads in both orders, though it is the oldest. After it the newer note comes
// first by time, and the decision before the fact by type. The searches find words that aren't in
// the content: the kind, in whatever case, and the text for where a note came from.
test.each<[string, MemoryOrder, string]>([
  ['', 'added-time', 'star new old'],
  ['', 'type', 'star old new'],
  ['DECISION', 'added-time', 'old'],
  ['your message', 'added-time', 'new'],
])('a search for "%s" by %s shows: %s', (search, order, shown) => {
  const entry = (content: string, kind: string, created_at: number, more = {}) =>
    ({
      content,
      kind,
      created_at,
      source_trust: '',
      pinned_by_user: false,
      ...more,
    }) as MemoryEntry;
  const entries = [
    entry('old', 'decision', 1),
    entry('new', 'fact', 2, { source_trust: 'user_asserted' }),
    entry('star', 'todo', 0, { pinned_by_user: true }),
  ];
  const found = visibleEntries(entries, search, order, translate);
  expect(found.map(({ content }) => content).join(' ')).toBe(shown);
});

// Only the list of a single scope has an answer here, so the six scopes are counted one request
// each.
test('a backend that can’t count many scopes at once is asked for four at a time', async () => {
  let open = 0;
  let most = 0;
  startServices({
    'GET /memory/entries': async () => {
      open += 1;
      most = Math.max(most, open);
      // Keeps the request open for a while, so that those running at the same time are counted
      // together in `open`.
      await settle();
      open -= 1;
      return { items: [{}, {}], scope_state: settings };
    },
  });
  const found = await loadScopeSummaries('space', ['1', '2', '3', '4', '5', '6']);
  expect(found.map(({ scope_id, entry_count }) => `${scope_id}: ${entry_count}`)).toHaveLength(6);
  // Fails if more than four run at once, and also if fewer do.
  expect(most).toBe(4);
});
