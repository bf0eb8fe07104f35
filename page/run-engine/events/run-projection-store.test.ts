/*
 * Checks which source wins when the run list and a run's journal disagree about its status. Events
 * go through a real ingress into the shared store, so each test uses its own run id to stay
 * independent.
 */
import { expect, test } from 'vitest';
import type { RunRecord } from '#api/backend.ts';
import { normalizeLocalRunEvent } from './run-event.ts';
import { RunEventIngress } from './run-event-ingress.ts';
import { runProjectionStore } from './run-projection-store.ts';

const PROJECT = 'p';

/** Lets a run tell its journal, the first event first. */
function tellerOf(run_id: string) {
  const ingress = new RunEventIngress(PROJECT, run_id);
  // Kept between calls, so a later `tell` continues the journal. It also serves as the run
  // version, which makes listed versions comparable with the number of events told.
  let sequence = 0;
  return (...events: string[]) => {
    for (const event_type of events) {
      sequence += 1;
      const event = { event_id: `${run_id}:${sequence}`, run_id, event_type, sequence };
      const rest = { run_version: sequence, payload: {}, created_at: 1 };
      ingress.ingest(normalizeLocalRunEvent({ ...event, ...rest }, PROJECT));
    }
  };
}

function listAsInterrupted(run_id: string, version: number): void {
  const listed = { run_id, project_id: PROJECT, status: 'interrupted', updated_at: 1, version };
  runProjectionStore.upsertRunSummaries(PROJECT, [listed as RunRecord]);
}

const statusOf = (runId: string) => runProjectionStore.getRun(PROJECT, runId)?.status;

test('a list that was made before a run went on doesn’t bring its interruption back', () => {
  const tell = tellerOf('r');
  tell('run.attempt_created', 'run.interrupted', 'run.attempt_created', 'run.failed');
  // Version 2 is older than the 4 events told, so the list loses. Version 5 below is newer and
  // wins.
  listAsInterrupted('r', 2);
  expect(statusOf('r')).toBe('failed');
  listAsInterrupted('r', 5);
  expect(statusOf('r')).toBe('interrupted');
});

test('a run that the user resumes is not listed as interrupted again, and its journal goes on', () => {
  const tell = tellerOf('resumed');
  tell('run.attempt_created', 'run.interrupted');
  listAsInterrupted('resumed', 2);
  const takeBack = runProjectionStore.expectStatus(PROJECT, 'resumed', 'running');
  // expectStatus raised the version from 2 to 3, so this list is stale and changes nothing. The
  // store still holds the expected object, which lets `takeBack` restore the old one.
  listAsInterrupted('resumed', 2);
  expect(statusOf('resumed')).toBe('running');
  takeBack();
  expect(statusOf('resumed')).toBe('interrupted');

  const takeBackLate = runProjectionStore.expectStatus(PROJECT, 'resumed', 'running');
  // The expectation raised the version but not the last sequence, so event 3 still applies. It
  // replaces the expected object, and `takeBackLate` then does nothing.
  tell('run.attempt_created', 'run.attempt_started', 'run.completed');
  listAsInterrupted('resumed', 2);
  takeBackLate();
  expect(statusOf('resumed')).toBe('completed');
});
