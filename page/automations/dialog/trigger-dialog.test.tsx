// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { heldAnswer, startServices } from '#page/testing/services.ts';
import { TriggerDialog } from './trigger-dialog.tsx';

/**
 * The two schedules agree in winter: 07:00 in Berlin is 06:00 in UTC.
 */
const trigger: CloudTrigger = {
  ...{ id: 1, name: 'News', description: '', trigger_type: 'schedule', status: 'active' },
  ...{ project_id: 'tea', task_prompt: 'Read', custom_cron_expression: '0 6 * * *' },
  local_schedule: { time_zone: 'Europe/Berlin', cron_expression: '0 7 * * *' },
  ...{ created_at: '', updated_at: '', execution_count: 0 },
};

/**
 * Renders the dialog for an existing automation, with the PUT held back until the test calls
 * `saving.give`. That leaves time to act while a save is under way. `show` renders into the same
 * page again, so a test can close and reopen the dialog.
 */
function editTrigger() {
  vi.spyOn(console, 'log').mockReturnValue();
  getProjectStore().createProject({ id: 'tea', name: 'Tea', spaceId: 's' });
  const saving = heldAnswer();
  const services = startServices({
    'GET /api/v1/trigger/': { items: [], total: 0 },
    'GET /api/v1/trigger/{triggerType}/config': { schema_: { properties: {} } },
    'PUT /api/v1/trigger/{triggerId}': () => saving.promise,
  });
  const onOpenChange = vi.fn();
  const page = showComponents();
  const show = (isOpen: boolean) =>
    page.render(
      <QueryClientProvider client={queryClient}>
        <TriggerDialog
          trigger={trigger}
          isOpen={isOpen}
          onOpenChange={onOpenChange}
          onCreated={() => {}}
        />
      </QueryClientProvider>,
    );
  return { ...page, show, saving, services, onOpenChange };
}

test('an automation that is saved late leaves the dialog open if it was opened again', async () => {
  const { show, press, run, saving, services, onOpenChange } = editTrigger();
  await show(true);
  await press(translate('triggers.update'));
  expect(services.requestsTo('PUT /api/v1/trigger/{triggerId}')).toHaveLength(1);
  // What is typed now would be lost.
  expect(document.querySelector('input')?.closest('[inert]')).not.toBeNull();
  // Closing aborts the signal that the running save took when it began. Reopening gives a new
  // form, which the old save must not close.
  await show(false);
  await show(true);
  await run(() => saving.give(trigger));
  expect(onOpenChange).not.toHaveBeenCalled();
});

test('a time that is changed in another time zone is still one of the time zone that is shown', async () => {
  // The page runs in a zone other than the automation's, so a time wrongly read as local would
  // show up in the request.
  vi.stubEnv('TZ', 'America/New_York');
  const { show, press, type, run, services } = editTrigger();
  await show(true);
  expect(document.body.textContent).toContain('Central European Time');
  // The hour shows "07", so "00" finds the minute field. The default turns a missing match into
  // null.
  const [minute = null] = [...document.querySelectorAll('input')].filter(
    ({ value }) => value === '00',
  );
  await type(minute, '5');
  // React listens for `focusout` to call `onBlur`, and the event has to bubble to reach its
  // listener at the root.
  await run(() => minute?.dispatchEvent(new FocusEvent('focusout', { bubbles: true })));
  await press(translate('triggers.update'));
  const [update] = services.requestsTo('PUT /api/v1/trigger/{triggerId}');
  // Only the minute moves, from "0 7" to "5 7"; hour and zone stay those of Berlin.
  expect(update?.body).toMatchObject({
    local_schedule: { time_zone: 'Europe/Berlin', cron_expression: '5 7 * * *' },
  });
});
