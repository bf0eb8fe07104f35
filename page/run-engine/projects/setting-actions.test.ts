/*
 * Follows a project's settings from the choice on the page to the PATCH request and back, with
 * answers that each test gives or refuses by hand. A choice is shown before it is saved, so the
 * tests check what is shown and what was sent separately. They also send in lists from the server,
 * whose timestamps decide whether they may replace a choice. The table at the end covers how
 * written efforts are normalized.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CloudProject } from '#api/cloud.ts';
import { heldAnswer, type Services, settle, startServices } from '#page/testing/services.ts';
import { connectRuns } from '../chat/neighbours.ts';
import type { ModelSelection } from '../models/model-selection.ts';
import { normalizeThinkingEffort } from '../models/thinking-effort.ts';
import { getProjectStore } from './project-store.ts';
import { forgetRecentChoices } from './save-setting.ts';

const SAVE = 'PATCH /api/v1/spaces/s/projects/p';

let services: Services;
/**
 * Handed to the run code as its error notice, so a test can read what the user would be told.
 */
const error = vi.fn();

/**
 * Gives undefined when the project has no effort of its own, also after a choice of null.
 */
const shown = () => getProjectStore().getProjectThinkingEffortOverride('p');
const sentEfforts = () =>
  services
    .requestsTo(SAVE)
    .map(({ body }) => (body?.metadata as CloudProject['metadata'] | undefined)?.thinkingEffort);

/** Each save is answered by the test, in the order in which they arrive. */
function holdSaves() {
  const saves = [heldAnswer(), heldAnswer(), heldAnswer()] as const;
  let count = 0;
  // Each request takes the next held answer; a fourth would get undefined.
  services.answer(SAVE, () => saves[count++]?.promise);
  return saves;
}

/**
 * The updated_at is what matters here: it is compared with the time at which a choice was saved.
 */
function record(thinkingEffort: string | undefined, updated_at: string): CloudProject {
  const project = {
    id: 'p',
    space_id: 's',
    name: 'Notes',
    status: 'active',
    created_at: updated_at,
  };
  return { ...project, updated_at, metadata: { thinkingEffort } } as unknown as CloudProject;
}

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  services = startServices();
  connectRuns({ notices: { error, warning: vi.fn() } });
  // The tests share the project id 'p', so a choice remembered from one would affect the next.
  forgetRecentChoices();
  getProjectStore().createProject({
    id: 'p',
    name: 'Notes',
    spaceId: 's',
    metadata: { thinkingEffort: 'low' },
  });
});

test('choices are shown at once and saved one after another, in their order', async () => {
  const [first, second] = holdSaves();
  const { setProjectThinkingEffort } = getProjectStore();
  setProjectThinkingEffort('p', 'high');
  await vi.waitFor(() => expect(sentEfforts()).toEqual(['high']));
  setProjectThinkingEffort('p', 'max');
  expect(shown()).toBe('max');
  // Gives a second request the chance to go out, so that the next check proves it is waiting for
  // the first.
  await settle();
  expect(sentEfforts()).toEqual(['high']);
  // The refusal neither blocks the queue nor brings back an old value, because 'max' has been
  // chosen since.
  first.refuse();
  await vi.waitFor(() => expect(sentEfforts()).toEqual(['high', 'max']));
  second.give({ updated_at: '2026-01-01T00:00:10Z' });
  await settle();
  expect(shown()).toBe('max');
});

test('the last choice goes back to what the cloud holds when it can not be saved, and says so', async () => {
  const [first, second] = holdSaves();
  const { setProjectThinkingEffort } = getProjectStore();
  setProjectThinkingEffort('p', 'high');
  await vi.waitFor(() => expect(sentEfforts()).toEqual(['high']));
  setProjectThinkingEffort('p', null);
  expect(shown()).toBeUndefined();
  first.give({ updated_at: '2026-01-01T00:00:10Z' });
  second.refuse();
  // Goes back to 'high', which the first save stored, and not to the initial 'low'.
  await vi.waitFor(() => expect(shown()).toBe('high'));
  expect(error).toHaveBeenCalledExactlyOnceWith('Failed to save');
});

test('a list that is older than a choice does not undo it; a newer one does', async () => {
  const [save] = holdSaves();
  const { setProjectThinkingEffort, upsertProjectsFromServer } = getProjectStore();
  setProjectThinkingEffort('p', 'high');
  // The save has no answer yet, so the choice stands whatever this list says.
  upsertProjectsFromServer([record('low', '2026-01-01T00:00:05Z')]);
  expect(shown()).toBe('high');
  save.give({ updated_at: '2026-01-01T00:00:10Z' });
  await settle();
  // One second older than the save's answer at :10, so it is ignored; the list at :11 below wins.
  upsertProjectsFromServer([record('low', '2026-01-01T00:00:09Z')]);
  expect(shown()).toBe('high');
  upsertProjectsFromServer([record('max', '2026-01-01T00:00:11Z')]);
  expect(shown()).toBe('max');
});

test('a session that comes back keeps the choice that is still being saved', async () => {
  const [save] = holdSaves();
  const { setProjectThinkingEffort, removeProject, createProject } = getProjectStore();
  setProjectThinkingEffort('p', 'max');
  removeProject('p');
  expect(shown()).toBeUndefined();
  // Brings no effort along, so the 'max' shown next can only come from the choice still being
  // saved.
  createProject({ id: 'p', name: 'Notes', spaceId: 's' });
  expect(shown()).toBe('max');
  save.give({});
});

test('the same model again sends nothing, and neither a list nor a failed save undoes the choice', async () => {
  const model: ModelSelection = {
    modelType: 'custom',
    provider_id: 3,
    model_platform: 'openai',
    model_type: 'gpt',
  };
  const { setProjectModel, getProjectModel, upsertProjectsFromServer } = getProjectStore();
  const [save] = holdSaves();
  setProjectModel('p', model);
  // A copy with equal fields, so the check for the same model can't rely on object identity.
  setProjectModel('p', { ...model });
  const modelSelection = { ...model, model_type: 'older' };
  upsertProjectsFromServer([{ ...record('low', '2026-01-01'), metadata: { modelSelection } }]);
  save.refuse();
  await settle();
  expect(services.requestsTo(SAVE)).toHaveLength(1);
  // Unlike a refused effort, a refused model stays as chosen.
  expect(getProjectModel('p')).toEqual(model);
});

// Unknown words and values that aren't strings become 'medium'. 'toString' is included because
// every plain object inherits that name, so a careless table lookup would find a function.
test.each([
  ['ultra', 'max'],
  ['light', 'low'],
  ['extra_high', 'xhigh'],
  ['high', 'high'],
  ['toString', 'medium'],
  [3, 'medium'],
  [null, 'medium'],
])('an effort written as %s is %s', (written, effort) => {
  expect(normalizeThinkingEffort(written)).toBe(effort);
});
