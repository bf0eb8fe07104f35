/*
 * Runs the real skills store against a storage in memory and scripted backend answers. Each test
 * starts a page with saved skills and a signed-in user, calls the store's actions, and then checks
 * the list and often the requests sent. The cases centre on what happens when saving fails, when
 * two operations overlap, or when the user changes midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import type { NewSkill } from './skills-store.ts';

const scope = { isGlobal: true, selectedAgents: [] };
const settings = { enabled: false, scope, addedAt: 5, isExample: false };
const SKILL: NewSkill = {
  name: 'Notes',
  description: 'Takes notes',
  fileContent: 'Write it down',
  filePath: 'SKILL.md',
  scope,
  enabled: true,
};

async function startPage(skills: unknown = []) {
  // The store is a module-level singleton that reads its storage when it is created. Resetting the
  // modules gives each test a new one, and the imports below must follow the stubs so that it
  // finds the saved skills.
  vi.resetModules();
  const storage = memoryStorage({ 'skills-storage': { state: { skills }, version: 0 } });
  vi.stubGlobal('localStorage', storage);
  vi.stubGlobal('window', globalThis);
  const { authStore } = await import('#page/foundation/account/auth-store.ts');
  authStore.setState({ user_id: 7, email: 'jo+x@example.com' });
  const { setConnectionConfig } = await import('#page/foundation/requests/connection.ts');
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  const { getSkillsStore } = await import('./skills-store.ts');
  return { store: getSkillsStore, authStore, saved: () => storage.read('skills-storage') };
}

/**
 * A skill as the backend lists it, without isExample, which the store then takes as false.
 */
const onDisk = (name: string) => ({ name, description: '', path: name, skillDirName: name });

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('a new skill gets a name and a folder of its own', async () => {
  // The null stands for a damaged saved record, which must be dropped when the storage is read.
  const { store, saved } = await startPage([{ ...SKILL, id: 'old', skillDirName: 'Notes' }, null]);
  const services = startServices({
    'GET /skills': { success: true, skills: [onDisk('Notes'), onDisk('notes-2')] },
    'POST /skills/{folder}': { success: true },
    'PUT /skills/config/{name}': { success: true },
  });
  const header = 'license: MIT\ndescription: Takes notes\n';
  await store().addSkill({ ...SKILL, fileContent: `---\nname: Notes\n${header}---\nWrite` });
  // Notes is taken, and Notes 2 would need the folder Notes-2, which equals notes-2 once case is
  // ignored. So the next free name is Notes 3. The saved Notes stays because its folder is a
  // different one.
  expect(store().skills.map(({ name }) => name)).toEqual(['Notes 3', 'Notes']);
  expect(store().skills[0]).toMatchObject({ filePath: 'Notes-3/SKILL.md', isExample: false });
  const [written] = services.requestsTo('POST /skills/{folder}');
  // Only the name line changes; the rest of the header and the text must survive the renaming.
  expect(written?.body).toEqual({ content: `---\nname: Notes 3\n${header}---\nWrite` });
  // hasBeenRead isn't saved, so a new page doesn't take its stored list for one the backend has
  // confirmed.
  expect(Object.keys(saved().state)).toEqual(['skills']);
});

test.each([
  ['is deleted again', undefined, 'DELETE /skills/Notes'],
  ['leaves what was in its folder', 'earlier', 'POST /skills/Notes'],
])('a skill whose settings can’t be saved %s', async (_, earlier, undone) => {
  const { store } = await startPage();
  const services = startServices({
    'GET /skills': { success: true, skills: [] },
    'GET /skills/Notes': { success: true, content: earlier },
    'POST /skills/Notes': { success: true },
    'DELETE /skills/Notes': { success: true },
    'PUT /skills/config/Notes': { success: false },
  });
  await expect(store().addSkill(SKILL)).rejects.toThrow('Failed to save skill settings');
  // The undo is the last request: a folder that held content gets it written back, and otherwise
  // the folder is deleted.
  expect(services.names.at(-1)).toBe(undone);
  // Without earlier content this looks for an empty string, which any text contains, so it only
  // tests the second case.
  expect(services.requestsTo('POST /skills/Notes').at(-1)?.body?.content).toContain(earlier ?? '');
  expect(store().skills).toEqual([]);
});

test.each<[string, { success: boolean }, number | null, string | null]>([
  ['is kept', { success: true }, 7, null],
  ['is taken back when it can’t be saved', { success: false }, 7, 'Error'],
  ['needs a user', { success: true }, null, 'SkillSignInRequiredError'],
])('a changed setting %s', async (_, answer, user_id, failure) => {
  const { store, authStore } = await startPage([{ ...SKILL, id: 'a' }]);
  authStore.setState({ user_id });
  startServices({ 'PUT /skills/config/Notes': answer });
  const change = store().updateSkill('a', { enabled: false });
  // Shown before it is saved.
  expect(store().skills[0]?.enabled).toBe(user_id === null);
  // A failure turns into the error's name, and a success gives undefined.
  expect(await change.catch(({ name }) => name)).toBe(failure ?? undefined);
  expect(store().skills[0]?.enabled).toBe(failure !== null);
});

test('a setting that is saved while the list is read again stays changed', async () => {
  // The id has the form that syncing gives, so the update still finds its skill after the list is
  // replaced.
  const { store } = await startPage([{ ...SKILL, id: 'disk-Notes', skillDirName: 'Notes' }]);
  const answer = heldAnswer<{ success: true }>();
  startServices({
    'PUT /skills/config/Notes': () => answer.promise,
    'GET /skills': { success: true, skills: [onDisk('Notes')] },
    'POST /skills/config/init': {},
    'GET /skills/config': {
      success: true,
      config: { skills: { Notes: { ...settings, enabled: true } } },
    },
  });
  const change = store().updateSkill('disk-Notes', { enabled: false });
  // The backend still answers with enabled: true, as the change is held back. The pending choice
  // must win over it, both in the new list and after the save.
  await store().syncFromDisk();
  answer.give({ success: true });
  await change;
  expect(store().skills).toMatchObject([{ enabled: false }]);
});

test.each([
  ['an example', { isExample: true }, { success: true }, 1],
  ['one that the backend keeps', {}, { success: false }, 1],
  ['another', {}, { success: true }, 0],
])('deleting %s', async (_, more, answer, left) => {
  const { store } = await startPage([{ ...SKILL, id: 'a', skillDirName: 'Notes', ...more }]);
  startServices({ 'DELETE /skills/Notes': answer });
  // The rejection is swallowed because only the remaining list matters: an example returns early
  // without an error, while a refusal by the backend throws before the skill is removed.
  await store()
    .deleteSkill('a')
    .catch(() => {});
  expect(store().skills).toHaveLength(left);
});

test('syncing replaces the list by the skills on disk, with the user’s settings', async () => {
  const { store } = await startPage([{ ...SKILL, id: 'gone', skillDirName: 'gone' }]);
  const { names: asked } = startServices({
    'GET /skills': { success: true, skills: [onDisk('b'), onDisk('a')] },
    'POST /skills/config/init': {},
    'GET /skills/config': { success: true, config: { skills: { b: settings } } },
  });
  expect(store().hasBeenRead).toBe(false);
  await store().syncFromDisk();
  expect(store().hasBeenRead).toBe(true);
  // The list is sorted by name, although b came first. Having no settings yet, a is registered as
  // on, while b keeps its saved false.
  expect(store().skills.map(({ id, enabled }) => [id, enabled])).toEqual([
    ['disk-a', true],
    ['disk-b', false],
  ]);
  expect(asked).toContain('PUT /skills/config/a');
});

test('the list stays when the backend refuses, or another user comes meanwhile', async () => {
  const { store, authStore } = await startPage([{ ...SKILL, id: 'a' }]);
  startServices({ 'GET /skills': { code: 1, text: 'No' } });
  await expect(store().syncFromDisk()).rejects.toThrow('No');
  startServices({
    'GET /skills': { success: true, skills: [] },
    'POST /skills/config/init': {},
    'GET /skills/config': () => {
      // The user changes while the settings are loading, so the sync must notice this after the
      // await and drop its result, which belongs to user 7.
      authStore.setState({ user_id: 8 });
      return { success: true, config: { skills: {} } };
    },
  });
  await store().syncFromDisk();
  // An empty list from the backend would have cleared this one, so the remaining skill shows that
  // neither sync was applied.
  expect(store().skills).toHaveLength(1);
});
