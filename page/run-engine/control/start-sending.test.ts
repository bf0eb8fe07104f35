import { afterEach, expect, test } from 'vitest';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { type RunServices, startRunServices } from '#page/testing/runs.ts';
import { settle } from '#page/testing/services.ts';
import { getProjectStore, startProjects } from '../projects/project-store.ts';
import { startSending } from './start-sending.ts';

let services: RunServices;
afterEach(() => services.stop());

test('messages that wait in sessions nobody has opened are found after each sign-in', async () => {
  services = startRunServices();
  services.answer('GET /follow-ups/pending', ({ query }) => ({
    items: query.source === 'local' ? [{ project_id: 'unopened' }] : [],
  }));
  startProjects();
  startSending();
  await settle();

  for (const count of [1, 2]) {
    getProjectStore().createProject({ id: 'unopened', name: 'Notes', setActive: false });
    await settle();
    expect(services.requestsTo('GET /projects/unopened/follow-ups')).toHaveLength(count);
    getAuthStore().logout();
    getAuthStore().setAuth({ token: 't', username: 'u', email: 'u@example.test', user_id: 7 });
    await settle();
  }
});
