/*
 * Checks against a stubbed backend that restoring messages and listing pending commands yield only
 * what belongs to the signed-in user.
 */
import { expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { getProjectStore, startProjects } from '#page/run-engine/projects/index.ts';
import { startServices } from '#page/testing/services.ts';
import { backendInbox } from './command-inbox.ts';
import { restoreMessages } from './restore-messages.ts';

test('messages and commands of the computer’s other users are left alone', async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  const message = (id: string, project_id: string) => ({
    ...{ request_id: id, project_id, content: id, status: 'pending', created_at: 1 },
    ...{ source: 'remote_control', source_command_id: `command of ${id}` },
  });
  // Both messages wait in the backend, but the space lists only the project bobs. The message in
  // anns therefore has no project to be queued in.
  const waiting = [message('own', 'bobs'), message('foreign', 'anns')];
  const now = new Date().toISOString();
  const dates = { created_at: now, updated_at: now };
  startServices({
    'GET /follow-ups/pending': { items: waiting },
    'GET /projects/{projectId}/follow-ups': ({ path }) => ({
      items: waiting.filter(({ project_id }) => path.includes(project_id)),
    }),
    'GET /api/v1/spaces': [{ id: 's', user_id: 2, name: 'Garden', status: 'active', ...dates }],
    'GET /api/v1/spaces/{spaceId}/projects': [
      { id: 'bobs', space_id: 's', name: 'Tea', status: 'active', ...dates },
    ],
    'GET /remote-control/commands/inbox/pending': {
      items: [
        { payload: { id: 'own', type: 'stop', user_id: 2 } },
        { payload: { id: 'foreign', type: 'stop', user_id: 1 } },
      ],
    },
  });
  // User 2 owns the space and the first of the two commands; the other one carries user 1 and is
  // filtered out by the inbox.
  authStore.setState({ token: 't', user_id: 2 });
  startProjects();
  // As anns isn't among the listed projects, this also goes through the sync of all spaces before
  // it queues anything.
  await restoreMessages();
  const { projects } = getProjectStore();
  expect(Object.keys(projects)).toEqual(['bobs']);
  expect(projects.bobs?.queuedMessages.map(({ task_id }) => task_id)).toEqual(['own']);
  expect((await backendInbox.pending()).map(({ id }) => id)).toEqual(['own']);
});
