/*
 * Checks how a run is traced back to the message that it came from, using real records in a
 * temporary folder. `runOf` stores a message and builds the run's id from its time, as for an
 * automation.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { NewFollowUp } from '#api/backend.ts';
import { Records } from '#disk/records.ts';
import { executionTaskId } from '#page/run-engine/control/execution-message.ts';
import { FollowUps } from './follow-ups.ts';

test("an automation's task is known as such, also when its message is no longer waiting", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-follow-ups-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const records = new Records(join(folder, 'records'));
  onTestFinished(() => records.close());
  const withdrawn = vi.fn();
  const followUps = new FollowUps(records, withdrawn);
  const runOf = (source: 'local' | 'scheduled') => {
    const message: NewFollowUp = {
      request_id: source,
      content: 'Tea',
      attachment_paths: [],
      source,
      delivery_mode: 'wait',
    };
    const { content, created_at } = followUps.create('session', message);
    const queued = { task_id: source, content, attaches: [], timestamp: created_at * 1000 };
    return { project_id: 'session', run_id: executionTaskId({ ...queued, executionId: 'e:1' }) };
  };
  // The run's id is not the message's id, and a match by time counts only for scheduled messages.
  expect(followUps.messageOf(runOf('local'))).toBeUndefined();
  await new Promise((resolve) => setTimeout(resolve, 5));
  const run = runOf('scheduled');
  expect(followUps.messageOf(run)).toMatchObject({ source: 'scheduled' });
  expect(followUps.messageOf({ ...run, project_id: 'other' })).toBeUndefined();
  followUps.withdraw('session', 'scheduled');
  expect(withdrawn).toHaveBeenCalledOnce();
  // Withdrawing marks the message as cancelled and empties its text, but its record stays, with
  // the time and source that the search needs.
  expect(followUps.messageOf(run)).toMatchObject({ source: 'scheduled' });
});
