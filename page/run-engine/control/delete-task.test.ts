/*
 * Checks deleteTask against fake services with one running task: it stops the work, deletes the
 * cloud's record and then takes the task off the page. If either request fails, the task must stay
 * in the chat store.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { StoredHistory } from '#api/cloud.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import type { ChatTask } from '../chat/task/task-types.ts';
import { deleteTask } from './delete-task.ts';

const RECORD = 'DELETE /api/v1/chat/history/{historyId}';
const STOP = `PUT /task/${PROJECT}/take-control`;
let services: RunServices;
let task: StoredHistory;

beforeEach(async () => {
  services = startRunServices();
  await services.begin();
  const taskId = services.chat.getState().activeTaskId ?? '';
  // Keeps just the running task, so the pending one expected after the deletion must be new.
  services.chat.setState(({ tasks }) => ({ tasks: { [taskId]: tasks[taskId] as ChatTask } }));
  task = { id: 9, task_id: taskId, project_id: PROJECT } as StoredHistory;
  // Makes the task count as at work; otherwise deleteTask would skip the stop request.
  services.answer('GET /runs', { runs: [{ run_id: taskId, status: 'running' }] });
});
afterEach(() => services.stop());

test('a running task is stopped before it is deleted, and leaves the session ready for another', async () => {
  services.answer(RECORD, {});
  await deleteTask(task);
  expect(services.names.slice(-3)).toEqual(['GET /runs', STOP, 'DELETE /api/v1/chat/history/9']);
  const { tasks, activeTaskId } = services.chat.getState();
  expect(tasks[task.task_id]).toBeUndefined();
  expect(tasks[activeTaskId ?? '']?.status).toBe('pending');
});

test.each([
  ['the cloud keeps its record', RECORD, { code: 1, text: 'Not now' }],
  ['it can not be stopped', STOP, Response.json({}, { status: 500 })],
] as const)('a task stays when %s', async (_, request, refusal) => {
  // When stopping fails, the record could still be deleted, so the task stays only because
  // deleteTask gives up before that.
  services.answer(RECORD, {});
  services.answer(request, refusal);
  await expect(deleteTask(task)).rejects.toThrow();
  expect(services.chat.getState().tasks[task.task_id]).toBeDefined();
});
