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

test('an automation that is saved late leaves the dialog open if it was opened again', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  getProjectStore().createProject({ id: 'tea', name: 'Tea', spaceId: 's' });
  const trigger: CloudTrigger = {
    ...{ id: 1, name: 'News', description: '', trigger_type: 'schedule', status: 'active' },
    ...{ project_id: 'tea', task_prompt: 'Read', custom_cron_expression: '0 0 * * *' },
    ...{ created_at: '', updated_at: '', execution_count: 0 },
  };
  const saving = heldAnswer();
  const services = startServices({
    'GET /api/v1/trigger/': { items: [], total: 0 },
    'GET /api/v1/trigger/{triggerType}/config': { schema_: { properties: {} } },
    'PUT /api/v1/trigger/{triggerId}': () => saving.promise,
  });
  const onOpenChange = vi.fn();
  const { render, press, run } = showComponents();
  const show = (isOpen: boolean) =>
    render(
      <QueryClientProvider client={queryClient}>
        <TriggerDialog {...{ trigger, isOpen, onOpenChange }} onCreated={() => {}} />
      </QueryClientProvider>,
    );
  await show(true);
  await press(translate('triggers.update'));
  expect(services.requestsTo('PUT /api/v1/trigger/{triggerId}')).toHaveLength(1);
  await show(false);
  await show(true);
  await run(() => saving.give(trigger));
  expect(onOpenChange).not.toHaveBeenCalled();
});
