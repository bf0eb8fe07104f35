// @vitest-environment jsdom

import { expect, test, vi } from 'vitest';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { showComponents } from '#page/testing/components.ts';
import { SpokenMessages } from './spoken-messages.tsx';

/**
 * `isFailure` is what gets this message read out, as it has no `step` of `end`.
 */
const failure = { id: 'f', role: 'agent', content: 'The key is wrong', isFailure: true } as const;
const failed = { status: 'finished', messages: [failure] } as const;

/** A session with a task. The last one changes. */
async function openSession({ isLoading = false } = {}) {
  const { createProject, getActiveChatStore, setHistoryLoadingProject } = getProjectStore();
  const projectId = createProject({ name: 'Report' });
  // Set before the first render: a waiting task seen while nothing loads would at once count as
  // one the user has asked for.
  setHistoryLoadingProject(projectId, isLoading);
  const chat = getActiveChatStore()?.getState();
  const { render, run } = showComponents();
  // Looks up the active task at each call, so after another `begin` it changes the new task and
  // not the first.
  const change = (update: Partial<ChatTask>) =>
    run(() => chat?.updateTask(getActiveChatStore()?.getState().activeTaskId ?? '', update));
  const begin = async () => {
    await run(() => chat?.create());
    await change({ hasMessages: true, isPending: true });
  };
  await begin();
  await render(<SpokenMessages projectId={projectId} />);
  return { begin, change, run, endLoading: () => setHistoryLoadingProject(projectId, false) };
}

test('a plan is read out with its countdown, and so is why a task failed', async () => {
  const { change } = await openSession();
  const plan = { id: 'm', role: 'agent', step: 'to_sub_tasks', content: '', isConfirm: false };
  await change({
    status: 'running',
    messages: [plan as never],
    taskInfo: [{ id: '1', content: 'Write the report', status: '' }],
    autoConfirmDeadline: Date.now() + 30_000,
  });
  expect(document.body.textContent).toMatch(/Write the report\s+Auto-start in 30s/);
  // Finishing the task replaces its messages, so the plan's region must fall silent while the
  // answer's region speaks.
  await change(failed as never);
  expect(document.body.textContent).toContain('The key is wrong');
  expect(document.body.textContent).not.toContain('Write the report');
});

test('tasks that fail at once with the same words are read out, but not those of the past', async () => {
  const { begin, change, run, endLoading } = await openSession({ isLoading: true });
  // The task ends while the history is still loading. When the loading is over it is no longer
  // awaited, so its failure counts as past and stays unspoken.
  await change(failed as never);
  await run(endLoading);
  expect(document.body.textContent).toBe('');
  // The second round has the same words as the first. It is heard only because the new, unfinished
  // task empties the text in between, which makes `Spoken` forget what it has read.
  for (const _ of ['first', 'second']) {
    await begin();
    await change(failed as never);
    expect(document.body.textContent).toContain('The key is wrong');
    // It has been heard.
    await vi.waitFor(() => expect(document.body.textContent).toBe(''), 10_000);
  }
});
