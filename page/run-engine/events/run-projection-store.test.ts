import { expect, test } from 'vitest';
import type { RunRecord } from '#api/backend.ts';
import { normalizeLocalRunEvent } from './run-event.ts';
import { RunEventIngress } from './run-event-ingress.ts';
import { runProjectionStore } from './run-projection-store.ts';

test('a list that was made before a run went on doesn’t bring its interruption back', () => {
  const ingress = new RunEventIngress('p', 'r');
  const events = ['run.attempt_created', 'run.interrupted', 'run.attempt_created', 'run.failed'];
  for (const [index, event_type] of events.entries()) {
    const sequence = index + 1;
    const event = { event_id: `e${sequence}`, project_id: 'p', run_id: 'r', event_type, sequence };
    ingress.ingest(
      normalizeLocalRunEvent({ ...event, run_version: sequence, payload: {}, created_at: 1 }, 'p'),
    );
  }
  const listed = { run_id: 'r', project_id: 'p', status: 'interrupted', updated_at: 1 };
  runProjectionStore.upsertRunSummaries('p', [{ ...listed, version: 2 } as RunRecord]);
  expect(runProjectionStore.getRun('p', 'r')?.status).toBe('failed');
  runProjectionStore.upsertRunSummaries('p', [{ ...listed, version: 5 } as RunRecord]);
  expect(runProjectionStore.getRun('p', 'r')?.status).toBe('interrupted');
});
