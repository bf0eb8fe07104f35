/*
 * Checks the page-wide sending of waiting messages against simulated services: finding them after
 * sign-in, holding back after a refusal, and queueing a message whose session turns out to be
 * busy. The tests share one page start, so subscriptions to the stores carry over from test to
 * test, while `services` is started anew in each and stopped after it.
 */
import { afterEach, expect, test } from 'vitest';
import { SESSION_BUSY } from '#api/backend.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal, settle } from '#page/testing/services.ts';
import { agentMessage } from '../chat/task/task.ts';
import { getProjectStore, startProjects } from '../projects/project-store.ts';
import { sendMessage } from './send-message.ts';
import { startSending } from './start-sending.ts';

let services: RunServices;
afterEach(() => services.stop());

/**
 * `startSending` returns nothing that would end its subscriptions, so a second call would leave
 * two sets of senders working on the same queues.
 */
let isStarted = false;
function startPage(): void {
  if (isStarted) return;
  isStarted = true;
  startProjects();
  startSending();
}

test('messages that wait in sessions nobody has opened are found after each sign-in', async () => {
  services = startRunServices();
  services.answer('GET /follow-ups/pending', ({ query }) => ({
    items: query.source === 'local' ? [{ project_id: 'unopened' }] : [],
  }));
  startPage();
  await settle();

  for (const count of [1, 2]) {
    // Inactive and with an empty queue, the session gets no sender, so its request has to come
    // from the search through the listed sessions. The count reaches 2 because the new token at
    // the end of the first pass starts that search again.
    getProjectStore().createProject({ id: 'unopened', name: 'Notes', setActive: false });
    await settle();
    expect(services.requestsTo('GET /projects/unopened/follow-ups')).toHaveLength(count);
    getAuthStore().logout();
    getAuthStore().setAuth({ token: 't', username: 'u', email: 'u@example.test', user_id: 7 });
    await settle();
  }
});

test('a refused message of a session that nobody looks at is not tried again without a pause', async () => {
  services = startRunServices();
  services.answer('GET /chat/{projectId}/status', { has_lock: true, status: 'done' });
  services.answer('POST /chat/{projectId}', () => refusal('Too busy', 503));
  startPage();
  const { activeTaskId = '', updateTask } = services.chat.getState();
  // Finished with an `end` step, the task isn't busy and `canContinue` accepts it, so the message
  // may go out at once.
  updateTask(activeTaskId ?? '', {
    status: 'finished',
    messages: [agentMessage('Done', { step: 'end' })],
  });
  getProjectStore().createProject({ id: 'other', name: 'Other' });
  const message = { task_id: 'q', content: 'One', timestamp: Date.now(), attaches: [] };
  getProjectStore().addQueuedMessage(PROJECT, message);
  await settle();
  // A second round gives an immediate retry the chance to show up in the counts below.
  await settle();
  expect(services.requestsTo('POST /chat/{projectId}')).toHaveLength(1);
  expect(services.notices).toEqual(['Too busy']);
});

test('of two pages that begin a task at once, the slower one lets its message wait', async () => {
  services = startRunServices();
  services.answer('GET /chat/{projectId}/status', { has_lock: true, status: 'running' });
  startPage();
  await services.loseSessionStream();
  let isBusy = true;
  // Once accepted, the task gets a stream that neither sends nor closes, which is why it is still
  // `pending` at the end.
  services.answer('POST /chat', () =>
    isBusy
      ? refusal({ code: SESSION_BUSY, message: 'Busy' }, 409)
      : new Response(new ReadableStream(), { headers: { 'Content-Type': 'text/event-stream' } }),
  );
  const message = { projectId: PROJECT, text: 'Two', attaches: [], reviewHandoffIds: ['h1'] };
  await sendMessage(message);
  await settle();
  const queued = () => getProjectStore().projects[PROJECT]?.queuedMessages ?? [];
  expect(queued()).toMatchObject([{ content: 'Two', reviewHandoffIds: ['h1'] }]);
  expect([services.notices, services.errors]).toEqual([[], []]);

  isBusy = false;
  // Nothing here sends the message again: the queue has to empty by itself, so the store is read
  // anew until it has.
  await expect.poll(queued).toEqual([]);
  expect(services.task()).toMatchObject({ messages: [{ content: 'Two' }], status: 'pending' });
  expect([services.notices, services.errors]).toEqual([[], []]);
});
