/*
 * Checks how the form's data is made from a stored automation, validated, and turned back into
 * requests to create or update. The clock and the time zone are fixed for each test, because
 * default times, expiry checks and the conversion between local time and UTC depend on them. Most
 * updates go through a full round, from stored automation to form to request, to show that only
 * what the user changed is different afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import {
  buildTriggerCreateRequest,
  buildTriggerUpdateRequest,
  toTriggerFormData,
  validateTriggerForm,
} from './trigger-form.ts';

const PLACE = { spaceId: 'garden', projectId: 'tea' };

// Singapore is eight hours ahead of UTC all year, so the fixed moment is 14:37 there and 06:37 in
// UTC. The expected cron expressions follow from this.
beforeEach(() => {
  vi.stubEnv('TZ', 'Asia/Singapore');
  vi.useFakeTimers({ now: new Date('2026-12-20T14:37:00+08:00') });
});
// Puts back the real clock and zone, which would otherwise stay replaced for whatever runs next.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * `more` is spread last and replaces whole fields: a given `config` isn't merged with anything.
 */
function stored(more: Partial<CloudTrigger> = {}): CloudTrigger {
  return {
    ...{ id: 1, name: 'News', description: 'Kept', trigger_type: 'schedule', status: 'active' },
    ...{ project_id: 'tea', task_prompt: 'Read', custom_cron_expression: '0 0 * * *' },
    ...{ created_at: '', updated_at: '', execution_count: 0 },
    ...more,
  };
}

test('a new automation runs daily at its creation time, and is checked before it is saved', () => {
  const form = toTriggerFormData();
  expect(validateTriggerForm({ ...form, prompt: 'Read' })).toBe('name');
  expect(validateTriggerForm({ ...form, name: 'News', prompt: ' ' })).toBe('prompt');
  const named = { ...form, name: 'News', prompt: 'Read' };
  expect(validateTriggerForm({ ...named, schedule: { ...form.schedule, hour: '' } })).toBe(
    'schedule',
  );
  expect(validateTriggerForm({ ...named, startsBy: 'app' })).toBe('app');
  const until = (expirationDate: string) =>
    validateTriggerForm({ ...named, schedule: { ...form.schedule, expirationDate } });
  // The first isn't a date at all, the second is the current day and counts as passed, and the
  // third, one day later, is accepted.
  expect(['31/31/2027', '2026-12-20', '2026-12-21'].map(until)).toEqual([
    'schedule',
    'passed',
    null,
  ]);
  const once = { ...form.schedule, frequency: 'one-time' as const };
  // The default time is the current minute, 14:37, which is already too late for a single run. One
  // minute later, 14:38, is enough.
  expect(validateTriggerForm({ ...named, schedule: once })).toBe('passed');
  expect(validateTriggerForm({ ...named, schedule: { ...once, minute: '38' } })).toBeNull();
  expect(validateTriggerForm(named)).toBeNull();
  // The daily time is sent twice: 14:37 as local time and 06:37 as the UTC expression.
  expect(buildTriggerCreateRequest(named, undefined, PLACE)).toEqual({
    ...{ name: 'News', description: '', space_id: 'garden', trigger_type: 'schedule' },
    ...{ custom_cron_expression: '37 6 * * *', listener_type: 'workforce' },
    ...{ webhook_method: 'POST', agent_model: '', task_prompt: 'Read', project_id: 'tea' },
    local_schedule: { time_zone: 'Asia/Singapore', cron_expression: '37 14 * * *' },
    config: { max_failure_count: 5 },
  });
});

const inSingapore = (cron_expression: string) => ({
  time_zone: 'Asia/Singapore',
  cron_expression,
});

// Each row pairs the stored times with the local schedule expected in the update: midnight UTC
// becomes 08:00 in Singapore. Null stands for times the dialog can't show. In the last row, 16:30
// UTC on the 31st is already 00:30 on the 1st in Singapore, so the day of the month doesn't carry
// over.
test.each<[Partial<CloudTrigger>, CloudTrigger['local_schedule']]>([
  // From before local times were kept.
  [{ custom_cron_expression: '0 0 * * *' }, inSingapore('0 8 * * *')],
  [
    { custom_cron_expression: '0 1 5 1 *', config: { date: '2027-01-05' } },
    { ...inSingapore('0 9 5 1 *'), date: '2027-01-05' },
  ],
  // The dialog can't show these.
  [{ custom_cron_expression: '*/5 * * * *' }, null],
  [{ custom_cron_expression: '0 9 1 * 1' }, null],
  [{ custom_cron_expression: '0 9 1,15 3 *' }, null],
  [{ custom_cron_expression: '30 16 31 * *', config: { expirationDate: '2027-01-31' } }, null],
])('a new name leaves the times of %o unchanged', (times, local_schedule) => {
  const trigger = stored(times);
  const form = { ...toTriggerFormData(trigger), name: 'Headlines' };
  // A day passes between opening and saving, so times taken anew from the clock would differ from
  // the stored ones.
  vi.advanceTimersByTime(24 * 3_600_000);
  expect(buildTriggerUpdateRequest(form, undefined, trigger)).toMatchObject({
    name: 'Headlines',
    description: 'Kept',
    ...times,
    local_schedule,
  });
});

test('an automation keeps its time zone until another time is chosen', () => {
  const local_schedule = { time_zone: 'Europe/Berlin', cron_expression: '0 7 * * *' };
  const trigger = stored({ custom_cron_expression: '0 5 * * *', local_schedule });
  const form = toTriggerFormData(trigger);
  expect(form.schedule).toMatchObject({ hour: '07', minute: '00', timeZone: 'Europe/Berlin' });
  expect(buildTriggerUpdateRequest(form, undefined, trigger)).toMatchObject({ local_schedule });
  // Choosing another frequency makes the UTC expression be worked out again. In December 07:00 in
  // Berlin is 06:00 in UTC, so the stored hour 5, which fits summer time, becomes 6.
  const weekly = { ...form.schedule, frequency: 'weekly' as const };
  expect(
    buildTriggerUpdateRequest({ ...form, schedule: weekly }, undefined, trigger),
  ).toMatchObject({
    custom_cron_expression: '0 6 * * 1',
    local_schedule: { ...local_schedule, cron_expression: '0 7 * * 1' },
  });
});

test('fields that the user empties are emptied in the cloud', () => {
  const trigger = stored({
    trigger_type: 'webhook',
    max_executions_per_hour: 3,
    config: { body_contains: 'paid', note: 'only for the form' },
  });
  const form = { ...toTriggerFormData(trigger), maxPerHour: null };
  // A field marked `exclude` is left out of the request even though the stored config contains it.
  const schema = { properties: { note: { exclude: true } } };
  const update = buildTriggerUpdateRequest(form, schema, trigger);
  expect(update).toMatchObject({
    max_executions_per_hour: null,
    config: { body_contains: 'paid' },
  });
  // A limit that was set and then emptied is sent as null, while one that was never set is left
  // out altogether.
  expect(update).not.toHaveProperty('max_executions_per_day');
  expect(update).not.toHaveProperty('config.note');
  expect(update).not.toHaveProperty('project_id');

  const expiring = stored({ config: { expirationDate: '2027-01-31' } });
  const { schedule, ...others } = toTriggerFormData(expiring);
  // Emptying the date has to remove it from the config, not merely leave it unmentioned, or the
  // old expiry would remain.
  const endless = { ...others, schedule: { ...schedule, expirationDate: '' } };
  expect(buildTriggerUpdateRequest(endless, undefined, expiring).config).toEqual({});
});
