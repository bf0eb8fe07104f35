/*
 * Checks that updates of one execution merge into a single log entry and that the log drops its
 * oldest entries. The store is shared, so it is cleared before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startServices } from '#page/testing/services.ts';
import { getActivityLogStore } from '../activity-log.ts';
import { updateExecutionStatus } from './executions.ts';

beforeEach(() => getActivityLogStore().clearLogs());
afterEach(() => vi.unstubAllGlobals());

test('an execution has one entry, which tells how it stands', async () => {
  startServices({ 'PUT /api/v1/execution/e1': {} });
  await updateExecutionStatus('e1', { status: 'running', tokens_used: 5 }, { projectId: 'p' });
  // Brings neither a project nor tokens, so both must survive from the first update. The duration
  // of 0 must be kept as a value.
  await updateExecutionStatus('e1', { status: 'failed', duration_seconds: 0 });
  expect(getActivityLogStore().logs).toMatchObject([
    {
      type: 'execution_failed',
      message: 'Execution e1 failed',
      projectId: 'p',
      metadata: { tokens_used: 5, duration_seconds: 0 },
    },
  ]);
});

test('the log keeps the newest hundred', () => {
  const { addLog, getLogsForProject, getRecentLogs } = getActivityLogStore();
  // One more than the log holds, so entry 1 drops out and 3 becomes the oldest odd one.
  for (let n = 1; n <= 101; n++) {
    addLog({ type: 'task_completed', message: `${n}`, projectId: n % 2 ? 'odd' : 'even' });
  }
  expect(getActivityLogStore().logs).toHaveLength(100);
  expect(getRecentLogs(1)[0]?.message).toBe('101');
  expect(getLogsForProject('odd').at(-1)?.message).toBe('3');
});
