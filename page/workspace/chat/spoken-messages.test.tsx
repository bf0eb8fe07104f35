// @vitest-environment jsdom

import { expect, test } from 'vitest';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { SpokenMessages } from './spoken-messages.tsx';

test('a plan is read out with its countdown, and so is why a task failed', async () => {
  const { createProject, getActiveChatStore } = getProjectStore();
  createProject({ name: 'Report' });
  const chat = getActiveChatStore();
  const taskId = chat?.getState().create() ?? '';
  const change = (update: Partial<ChatTask>) => chat?.getState().updateTask(taskId, update);
  const { render, run } = showComponents();
  await render(<SpokenMessages />);
  const plan = { id: 'm', role: 'agent', step: 'to_sub_tasks', content: '', isConfirm: false };
  await run(() =>
    change({
      status: 'running',
      messages: [plan as never],
      taskInfo: [{ id: '1', content: 'Write the report', status: '' }],
      autoConfirmDeadline: Date.now() + 30_000,
    }),
  );
  expect(document.body.textContent).toMatch(/Write the report\s+Auto-start in 30s/);
  const failure = { id: 'f', role: 'agent', content: 'The key is wrong', isFailure: true };
  await run(() => change({ status: 'finished', messages: [failure as never] }));
  expect(document.body.textContent).toContain('The key is wrong');
  expect(document.body.textContent).not.toContain('Write the report');
});
