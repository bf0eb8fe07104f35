/*
 * Drives saveTrigger against answers that each test sets up for the service routes, and checks
 * what was sent, what was returned and which failures reached the user. A project is created first
 * in each test, since saveTrigger gives up with null when no project is active. The first test
 * lets requests and answers get lost at different moments, the second lets the stored automation
 * differ from the opened one, and the third lets activation be refused.
 */
import { expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { triggerKeys } from '../trigger-queries.ts';
import { saveTrigger } from './save-trigger.ts';
import { toTriggerFormData } from './trigger-form.ts';

test('an automation isn’t created twice if only the answer was lost', async () => {
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  const failed = vi.spyOn(toast, 'error').mockReturnValue('');
  const services = startServices();
  getProjectStore().createProject({ id: 'p', name: 'Tea', spaceId: 's' });
  const made: CloudTrigger[] = [];
  // While this is false the request is lost before anything is stored; once true, the automation
  // is stored and only the answer is lost. The caller sees the same TypeError both times.
  let isArriving = false;
  services.answer('GET /api/v1/trigger/', () => ({ items: made, total: made.length }));
  services.answer('POST /api/v1/trigger/', ({ body }) => {
    if (isArriving) made.push({ ...(body as unknown as CloudTrigger), id: 7 });
    throw new TypeError('Failed to fetch');
  });
  const form = { ...toTriggerFormData(), name: 'News', prompt: 'Read' };

  expect(await saveTrigger(form, undefined)).toBeNull();
  expect(failed).toHaveBeenCalledTimes(1);
  isArriving = true;
  // The POST stores id 7 and then throws, so the result can only come from the list, where the
  // entry matches what was sent. The toast count staying at 1 shows that this press reported no
  // failure.
  expect(await saveTrigger(form, undefined)).toMatchObject({ id: 7, name: 'News' });
  expect(failed).toHaveBeenCalledTimes(1);

  // The connection stays away until the user presses again, after another look at the form.
  made.length = 0;
  let isAway = false;
  services.answer('GET /api/v1/trigger/', () => {
    if (isAway) throw new TypeError('Failed to fetch');
    return { items: made, total: made.length };
  });
  // The cached list becomes `creation.earlier`. Even an empty one counts as known, and without it
  // the twin with id 9 would be left alone.
  queryClient.setQueryData(triggerKeys.list('p'), []);
  services.answer('POST /api/v1/trigger/', ({ body }) => {
    // The browser itself has sent it twice.
    for (const id of [8, 9]) made.push({ ...(body as unknown as CloudTrigger), id });
    // From here the list fails too, so the search for what was created can't finish and the first
    // press ends with null.
    isAway = true;
    throw new TypeError('Failed to fetch');
  });
  // Removes all from index 1 on, which leaves only id 8.
  services.answer('DELETE /api/v1/trigger/9', () => made.splice(1));
  services.answer('GET /api/v1/trigger/8', () => made[0]);
  services.answer('PUT /api/v1/trigger/8', ({ body }) => ({ ...made[0], ...body }) as CloudTrigger);
  // Both presses must share this object: it remembers what was sent, so the second press searches
  // for "News" although the form now says "Latest news", and then updates id 8.
  const creation = {};
  expect(await saveTrigger(form, undefined, undefined, creation)).toBeNull();
  isAway = false;
  const changed = { ...form, name: 'Latest news' };
  expect(await saveTrigger(changed, undefined, undefined, creation)).toMatchObject({
    id: 8,
    name: 'Latest news',
  });
  expect(made).toHaveLength(1);
});

test('changing an automation keeps what another tab has changed', async () => {
  getProjectStore().createProject({ id: 'p', name: 'Tea', spaceId: 's' });
  const opened = { id: 7, name: 'News', task_prompt: 'Read', trigger_type: 'schedule' };
  const stored = { ...opened, task_prompt: 'Read aloud', custom_cron_expression: '0 9 * * 1' };
  const services = startServices({
    'GET /api/v1/trigger/7': stored,
    'PUT /api/v1/trigger/7': stored,
  });
  const trigger = opened as CloudTrigger;
  // Only the name differs from what was opened, so the prompt and the times must come from the
  // stored automation.
  await saveTrigger({ ...toTriggerFormData(trigger), name: 'Latest news' }, undefined, trigger);
  expect(services.requestsTo('PUT /api/v1/trigger/7')).toMatchObject([
    {
      body: {
        name: 'Latest news',
        task_prompt: 'Read aloud',
        custom_cron_expression: '0 9 * * 1',
      },
    },
  ]);
});

test('a new automation that the cloud leaves off says why', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const failed = vi.spyOn(toast, 'error').mockReturnValue('');
  getProjectStore().createProject({ id: 'p', name: 'Tea', spaceId: 's' });
  const detail = 'This cloud service is not connected to Slack.';
  startServices({
    'POST /api/v1/trigger/': { id: 8, name: 'Chat', status: 'inactive' },
    'POST /api/v1/trigger/8/activate': () => refusal(detail, 400),
  });
  const form = { ...toTriggerFormData(), name: 'Chat', prompt: 'Answer' };
  // A refused activation doesn't undo the creation, so the automation is still returned.
  expect(await saveTrigger(form, undefined)).toMatchObject({ id: 8 });
  expect(failed.mock.lastCall?.[1]).toEqual({ description: detail });
});
