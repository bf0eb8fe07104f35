/*
 * Follows interrupted runs from the backend's list to being offered, resumed or cancelled. A test
 * puts runs into `runs`, which the faked backend returns on the next refresh, and then looks at
 * what is offered, at the requests sent and at the state of the task. Refusals and lost
 * connections are played by replacing the answer of a path.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StoredHistory } from '#api/cloud.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { findRecorded } from '../chat/task/recorded-tasks.ts';
import { runProjectionStore } from '../events/index.ts';
import { onRunReport } from '../reports.ts';
import { deleteTask } from './delete-task.ts';
import { cancelRun, findInterruptedRun, refreshRuns, resumeRun } from './interrupted-run.ts';
import { isTaskBusy } from './task-state.ts';

let services: RunServices;
let runs: object[];

function interrupted(run_id: string, more = {}) {
  return {
    run_id,
    project_id: PROJECT,
    status: 'interrupted',
    version: 1,
    updated_at: 1000,
    latest_attempt: { attempt_number: 1, status: 'interrupted' },
    ...more,
  };
}

beforeEach(() => {
  services = startRunServices();
  // Request ids are kept here. If storage failed, each call would make a fresh id, and a repeated
  // cancel would no longer be the same request.
  vi.stubGlobal('sessionStorage', memoryStorage());
  // Reads the variable at each request, so a test can change the backend's state by assigning to
  // it.
  services.answer('GET /runs', () => ({ runs }));
});

afterEach(() => services.stop());

async function offered() {
  await refreshRuns(PROJECT);
  const run = findInterruptedRun(PROJECT);
  if (!run) throw new Error('No run is offered');
  return run;
}

test('the latest run that was cut off is offered, unless it belongs elsewhere', async () => {
  runs = [interrupted('old'), interrupted('new', { updated_at: 2000 })];
  expect((await offered()).runId).toBe('new');
  // The origin is checked after the latest run has been picked, so a restored run gives null
  // instead of making way for an older one.
  runs = [interrupted('cloud', { updated_at: 3000, origin: 'cloud_restore' })];
  await refreshRuns(PROJECT);
  expect(findInterruptedRun(PROJECT)).toBeNull();
});

test('a run whose task was deleted is not offered', async () => {
  await services.begin();
  const taskId = services.chat.getState().activeTaskId ?? '';
  runs = [interrupted(taskId, { updated_at: 3500 })];
  expect((await offered()).runId).toBe(taskId);
  const told = vi.fn();
  // The deletion has to notify the project's listeners by itself, because no refresh follows
  // before the check.
  const stop = runProjectionStore.subscribeProject(PROJECT, told);
  await deleteTask({ task_id: taskId, project_id: PROJECT } as StoredHistory);
  stop();
  expect(told).toHaveBeenCalled();
  expect(findInterruptedRun(PROJECT)?.runId).not.toBe(taskId);
  // As after a reload, when only the record of the deletion is left.
  runs = [interrupted(taskId, { updated_at: 3500, version: 9 })];
  // The backend still reports the run as interrupted, so the deletion record has to keep it from
  // being offered.
  await refreshRuns(PROJECT);
  expect(findInterruptedRun(PROJECT)?.runId).not.toBe(taskId);
});

test('a run is resumed in its own task, and offered again when that fails', async () => {
  const start = { projectId: PROJECT, question: 'Go', preserveTaskId: true };
  await services.chat.getState().startTask('r1', start);
  runs = [interrupted('r1', { updated_at: 4000 })];
  const wish = 'POST /runs/r1/resume';
  services.answer(wish, () => refusal('No', 500));
  await expect(resumeRun(PROJECT, await offered())).rejects.toThrow('No');
  expect(findInterruptedRun(PROJECT)?.runId).toBe('r1');

  services.answer(wish, () => ({}));
  // Marks the shown task as cut off too, so that the next attempt starts from an interrupted one.
  findRecorded('r1')?.transcript.takeLive('attempt:ended', { status: 'interrupted' });
  // Not awaited yet: `resumeRun` expects the status 'running' before its first wait, so the offer
  // must be gone while the request is still under way.
  const resuming = resumeRun(PROJECT, await offered());
  expect(findInterruptedRun(PROJECT)?.runId).not.toBe('r1');
  // Otherwise, the next message would end it at once.
  expect(isTaskBusy(services.task('r1'))).toBe(true);
  await resuming;
  // A resume forgets its request id even when it fails, so the second try is a new request. A
  // cancel keeps its id until it succeeds.
  const [first, second] = services.requestsTo(wish).map(({ body }) => body?.request_id);
  expect(second).not.toBe(first);
  expect(services.requestsTo('POST /chat').at(-1)?.body).toMatchObject({
    run_id: 'r1',
    resume_request_id: second,
  });
});

test('a run is offered again when its stream is refused after all', async () => {
  runs = [interrupted('r4', { updated_at: 4200 })];
  const run = await offered();
  // The resume is accepted, and from then on the backend reports a pending second attempt. The run
  // must be offered again although the refreshes no longer call it interrupted.
  services.answer('POST /runs/r4/resume', () => {
    const latest_attempt = { attempt_number: 2, status: 'pending' };
    runs = [interrupted('r4', { updated_at: 4300, status: 'pending', latest_attempt })];
    return {};
  });
  services.answer('POST /chat', () => refusal('No'));
  await expect(resumeRun(PROJECT, run)).rejects.toThrow('No');
  expect((await offered()).runId).toBe('r4');
});

test('a resumed run whose stream was lost at the start is requested again', async () => {
  runs = [interrupted('r3', { updated_at: 4500 })];
  const run = await offered();
  services.answer('POST /runs/r3/resume', () => {
    runs = [interrupted('r3', { status: 'pending' })];
    return {};
  });
  services.answer('POST /chat', () => {
    // As after an earlier interruption, of which the journal has told.
    findRecorded('r3')?.transcript.takeLive('end', { message: '' });
    // The request being answered is already counted, so the first one fails like a lost connection
    // and the second one gets the refusal below.
    if (services.requestsTo('POST /chat').length === 1) throw new TypeError('Failed to fetch');
    return refusal('Asked again');
  });
  // Only the second answer has this text, so it proves that the stream was requested twice.
  await expect(resumeRun(PROJECT, run)).rejects.toThrow('Asked again');
});

test('a repeated cancel is the same request, ends the task and tells its automation', async () => {
  runs = [interrupted('r2', { updated_at: 5000 })];
  const told: string[] = [];
  const stopHearing = onRunReport(
    'executionChanged',
    ({ change }) => void told.push(change.status),
  );
  // The execution id goes into the task's record, without which `cancelRun` has no automation to
  // tell.
  const start = { projectId: PROJECT, question: 'Go', preserveTaskId: true, executionId: 'e' };
  await services.chat.getState().startTask('r2', start);
  const wish = 'POST /runs/r2/cancel';
  services.answer(wish, () => refusal('No', 500));
  await expect(cancelRun(PROJECT, await offered())).rejects.toThrow('No');
  // A refused cancel throws before anything is changed here: the task stays pending and the
  // automation hears nothing.
  expect(services.task('r2').isPending).toBe(true);
  expect(told).toEqual([]);

  services.answer(wish, () => ({}));
  await cancelRun(PROJECT, await offered());
  // `cancelRun` doesn't wait for the record change or the report it sets off.
  await settle();
  const [first, second] = services.requestsTo(wish).map(({ body }) => body?.request_id);
  // The id is cleared only after success, so the retry carries the one stored by the failed try.
  expect(second).toBe(first);
  expect(services.task('r2')).toMatchObject({ isPending: false, status: 'finished' });
  expect(findInterruptedRun(PROJECT)?.runId).not.toBe('r2');
  expect(told).toEqual(['cancelled']);
  stopHearing();
});
