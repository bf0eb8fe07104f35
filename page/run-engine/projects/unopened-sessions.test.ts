/*
 * Runs the polling of unopened sessions on a fake clock, from the first look until every run is
 * over. Three sessions without a chat take their state from the listed runs, while a fourth that
 * has a chat must be left alone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startServices } from '#page/testing/services.ts';
import { getProjectStore, projectStore } from './project-store.ts';
import { createUnopenedSessions } from './unopened-sessions.ts';

afterEach(() => void vi.useRealTimers());

test('sessions show how their runs stand until these are over', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const services = startServices();
  const project = { name: 'Notes', description: '', setActive: false };
  for (const id of ['works', 'fails', 'asks', 'open'])
    getProjectStore().createProject({ ...project, id });
  const { projects } = getProjectStore();
  // A chat of null is what marks a session as unopened.
  projectStore.setState({
    projects: Object.fromEntries(
      Object.entries(projects).map(([id, one]) => [
        id,
        id === 'open' ? one : { ...one, chat: null },
      ]),
    ),
  });
  const statuses: Record<string, string> = {
    works: 'running',
    fails: 'running',
    asks: 'waiting_for_user',
  };
  // The 'old' run is completed but has the lower updated_at, so it must not decide. The failed
  // subtask is reported from the start, yet turns 'fails' into an error only once its run
  // completes.
  services.answer('GET /runs', ({ query }) => ({
    runs: [
      {
        run_id: 'new',
        status: statuses[query.project_id ?? ''],
        updated_at: 2,
        has_failed_subtask: query.project_id === 'fails',
      },
      { run_id: 'old', status: 'completed', updated_at: 1 },
    ],
  }));
  const kinds = () => {
    const { works, fails, asks, open } = getProjectStore().navLeadByProjectId;
    return [works, fails, asks, open].map((lead) => lead?.kind);
  };

  createUnopenedSessions(projectStore)(['works', 'fails', 'asks', 'open']);
  await vi.advanceTimersByTimeAsync(100);
  expect(kinds()).toEqual(['running', 'running', 'hitl', undefined]);

  Object.assign(statuses, { works: 'completed', fails: 'completed', asks: 'failed' });
  // Exactly the pause between two looks, so the second one happens now.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(kinds()).toEqual(['finished', 'error', 'error', undefined]);
  const asked = services.requestsTo('GET /runs').length;
  // Time for six more looks; an unchanged count shows that finished sessions are no longer polled.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(services.requestsTo('GET /runs')).toHaveLength(asked);
});
