/*
 * Tests the skills library as a whole, with its real stores and requests, against services that
 * answer as each test says. Most cases turn on timing: an answer is held back, the state is
 * checked while it is open, and then it is given or time runs out. openLibrary must come first in
 * each test, because it builds fresh modules and the surroundings they need.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import type { SkillRecord } from '../skills-store.ts';
import type { SkillChange } from './skills-library.ts';

const USER = { email: 'ann@example.test', user_id: 7 };
/**
 * The ids differ from the directory names, so a mix-up of the two would show.
 */
const SKILLS = ['a', 'b'].map((name) => ({
  id: `disk-${name}`,
  name,
  skillDirName: name,
  enabled: true,
  scope: { isGlobal: true, selectedAgents: [] },
})) as unknown as SkillRecord[];

const spaces = (...ids: string[]) => ids.map((id) => ({ id, name: id }) as Space);
const draft = (...refs: string[]) => ({
  document: { spec: { skills: refs.map((ref) => ({ ref, assignTo: [] })) } },
});

/**
 * Starts a library with nothing left from earlier tests. The modules are reset and the globals
 * replaced before the imports, so that code running at import already finds them. The saved skills
 * are there from the start, even when the backend fails.
 */
async function openLibrary() {
  vi.resetModules();
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('localStorage', memoryStorage({ 'skills-storage': { state: { skills: SKILLS } } }));
  const { authStore } = await import('#page/foundation/account/auth-store.ts');
  authStore.setState({ user_id: 7, email: USER.email });
  const { setConnectionConfig } = await import('#page/foundation/requests/connection.ts');
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  const { createSkillsLibrary } = await import('./skills-library.ts');
  const { load, store, ...library } = createSkillsLibrary();
  return { load, ...library, now: store.getState };
}

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const PROFILE = 'GET /spaces/{spaceId}/workspace-configuration';

test('late profiles don’t hold up the others, and are reported', async () => {
  // Only these two timers are faked; other ways of waiting go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { load, now } = await openLibrary();
  // `open` counts the requests under way, and `most` keeps its highest value.
  let open = 0;
  let most = 0;
  startServices({
    'GET /skills': { success: true, skills: [] },
    // s5 answers only when aborted, and then with a failure. s2 answers at once, but without a
    // document, so its profile can't be read.
    [PROFILE]: async ({ path, signal }) => {
      open += 1;
      most = Math.max(most, open);
      await settle();
      if (path.includes('/s5/')) {
        await new Promise((_, reject) => signal?.addEventListener('abort', reject));
      }
      open -= 1;
      return path.includes('/s2/') ? {} : draft('x');
    },
  });
  // With three requests at a time, the five Spaces need more than one round, hence the repeated
  // waiting.
  load(spaces('s1', 's2', 's3', 's4', 's5'), USER);
  await settle();
  await settle();
  await settle();
  expect(now().profilesLoading).toBe(true);
  // Exactly the time limit for loading profiles, which aborts s5.
  vi.advanceTimersByTime(15_000);
  await settle();
  expect(now().profilesLoading).toBe(false);
  expect(now().profiles.map(({ space }) => space.id)).toEqual(['s1', 's3', 's4']);
  // s2 failed at once and s5 only at the limit, and they are listed in that order.
  expect(now().spaceFailures).toEqual([{ spaceName: 's2' }, { spaceName: 's5' }]);
  expect(most).toBe(3);
});

test('what is shown stays while it is loaded again', async () => {
  const { load, now } = await openLibrary();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    [PROFILE]: draft('x'),
  });
  const shown = () => now().profiles.map(({ space }) => space.id);
  const end = load(spaces('s1', 's2'), USER);
  await vi.waitFor(() => expect(now().profilesLoading).toBe(false));
  // Ends the first load as a change of Spaces would, before the next one starts.
  end();
  const late = heldAnswer();
  services.answer(PROFILE, () => late.promise);
  load(spaces('s2', 's3'), USER);
  await settle();
  // s2 belongs to both loads, so its old profile stays visible until the new answer is there.
  // Afterwards s1 is gone and s3 has joined.
  expect(shown()).toContain('s2');
  late.give(draft('y'));
  await vi.waitFor(() => expect(shown()).toEqual(['s2', 's3']));
});

test('late answers to an aborted load change nothing', async () => {
  const { load, now } = await openLibrary();
  const late = heldAnswer();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    [PROFILE]: () => late.promise,
  });
  const end = load(spaces('old'), USER);
  await settle();
  end();
  services.answer(PROFILE, draft('new'));
  // Loading without a user asks for no profiles and reports "signed-out" in place of failed
  // Spaces.
  load(spaces('new'), null);
  // The answer to the first load comes only now, after its end, and must not bring back the Space
  // "old".
  late.give(draft('old'));
  await settle();
  expect(now()).toMatchObject({ profiles: [], spaceFailures: ['signed-out'], loading: false });
});

test('the user can go on when the backend never answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { load, now, openSkillDialog } = await openLibrary();
  startServices({ 'GET /skills': () => heldAnswer().promise });
  load([], USER);
  await settle();
  // No dialog opens during loading. After the wait the load counts as failed, and the same call
  // succeeds.
  expect(openSkillDialog('create')).toBe(false);
  vi.advanceTimersByTime(30_000);
  await settle();
  expect(now().hasGlobalFailure).toBe(true);
  expect(openSkillDialog('create')).toBe(true);
});

test('a skill that is being saved can’t be changed, and nothing else can start', async () => {
  const library = await openLibrary();
  const { load, now, saveAll } = library;
  // saveAll returns one result per skill; this takes the one for a single skill.
  const save = async (skill: SkillRecord, change: SkillChange) =>
    (await saveAll([skill], change))[0];
  const services = startServices({ 'GET /skills': { code: 1, text: 'No' } });
  load([], USER);
  expect(library.openSkillDialog('create')).toBe(false);
  // Skipped because the library is still loading.
  expect(await save(SKILLS[0] as SkillRecord, { enabled: false })).toBe('skipped');
  await settle();
  // A refused load still ends, and the skills from storage can then be changed.
  expect(now()).toMatchObject({ loading: false, hasGlobalFailure: true });

  const saving = heldAnswer<{ success: boolean }>();
  // The held answer keeps the first save open while the other actions are tried.
  services.answer('PUT /skills/config/{name}', () => saving.promise);
  const first = save(SKILLS[0] as SkillRecord, { enabled: false });
  // The skill is already pending, so the second change is dropped and not queued.
  expect(await save(SKILLS[0] as SkillRecord, { enabled: true })).toBe('skipped');
  library.setDeleteTarget(SKILLS[1] as SkillRecord);
  library.refresh();
  // Even deleting the other skill and refreshing are ignored until the save is done.
  expect(now()).toMatchObject({ deleteTarget: null, refreshKey: 0 });
  saving.give({ success: true });
  expect(await first).toBe('saved');

  // Accepts the change for skill "a" and refuses it for "b".
  services.answer('PUT /skills/config/{name}', ({ name }) => ({ success: name.endsWith('a') }));
  // Results come in the order of the skills, and one failure doesn't undo or hide the success of
  // the other.
  expect(await saveAll(SKILLS, { enabled: true })).toEqual(['saved', { error: expect.any(Error) }]);
  // A failed save no longer counts as pending, or the dialog would stay blocked.
  expect(library.openSkillDialog('create')).toBe(true);
});
