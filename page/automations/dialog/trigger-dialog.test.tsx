// @vitest-environment jsdom
import { QueryClientProvider } from '@tanstack/react-query';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { CloudTrigger } from '#api/automations.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { heldAnswer, settle, startServices } from '#page/testing/services.ts';
import { TriggerDialog } from './trigger-dialog.tsx';

test('an automation that is saved late leaves the dialog open that was opened since', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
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
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (isOpen: boolean) =>
    act(async () => {
      root.render(
        <QueryClientProvider client={queryClient}>
          <TriggerDialog {...{ trigger, isOpen, onOpenChange }} onCreated={() => {}} />
        </QueryClientProvider>,
      );
      await settle();
    });
  await show(true);
  await act(async () => {
    const update = translate('triggers.update');
    [...document.querySelectorAll('button')].find((one) => one.textContent === update)?.click();
    await settle();
  });
  expect(services.requestsTo('PUT /api/v1/trigger/{triggerId}')).toHaveLength(1);
  await show(false);
  await show(true);
  await act(async () => {
    saving.give(trigger);
    await settle();
  });
  expect(onOpenChange).not.toHaveBeenCalled();
  await act(() => root.unmount());
});
