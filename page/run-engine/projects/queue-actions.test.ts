/*
 * Runs the store's queue actions against a stubbed backend, together with the follow-up requests
 * whose shared listing reconciling reads. Before each test the services start anew, follow-ups are
 * forgotten and project `p` is created; the tests then answer the listing, reconcile, and look at
 * the resulting queue. Where the order of events matters, held answers decide which response
 * arrives first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { heldAnswer, type Services, startServices } from '#page/testing/services.ts';
import {
  cancelFollowUpRequest,
  createFollowUpRequest,
  forgetFollowUps,
  listProjectFollowUps,
  parseContinuationClarification,
} from '../follow-up-requests.ts';
import { getProjectStore, projectStore } from './project-store.ts';

const LIST = 'GET /projects/p/follow-ups';
const CREATE = 'POST /projects/p/follow-ups';

let services: Services;
/**
 * Counts on across the tests, because the set of sent ids in the queue actions outlives a test,
 * and a reused id could be refused as already sent.
 */
let nextId = 0;
const newId = () => `message-${nextId++}`;

/**
 * `created_at` is in seconds, so the 5 becomes a queue timestamp of 5000. What is given in `more`
 * comes last and wins.
 */
function listed(request_id: string, more: object = {}) {
  const message = { content: 'Go on', created_at: 5, delivery_mode: 'wait', source: 'local' };
  return {
    ...message,
    request_id,
    attachment_paths: ['C:\\work\\a.txt'],
    status: 'pending',
    ...more,
  };
}

/**
 * Timestamp 0 sorts these before listed messages. Without a `source` in `more`, reconciling takes
 * them for messages from this browser's records and keeps them even if unlisted.
 */
const message = (task_id: string, more: object = {}) => ({
  ...{ task_id, content: 'Go on', timestamp: 0, attaches: [] },
  ...more,
});

const queue = () => getProjectStore().projects.p?.queuedMessages ?? [];
const queuedIds = () => queue().map(({ task_id }) => task_id);
const reconcile = () => getProjectStore().reconcileQueuedMessages('p');

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  services = startServices();
  forgetFollowUps();
  // Only the date is faked, so real timers and promises still run, while time stands still for the
  // shared listing until a test advances it.
  vi.useFakeTimers({ toFake: ['Date'] });
  getProjectStore().createProject({ id: 'p', name: 'Notes' });
  return () => vi.useRealTimers();
});

test('the queue follows the backend, and tells nobody when nothing changed', async () => {
  const [kept, gone, onlyHere] = [newId(), newId(), newId()];
  const { addQueuedMessage } = getProjectStore();
  addQueuedMessage('p', message(gone, { source: 'remote_control' }));
  addQueuedMessage('p', message(onlyHere));
  const taken = listed(newId(), { status: 'admitted' });
  services.answer(LIST, () => ({ items: [listed(kept, { delivery_mode: 'send_now' }), taken] }));

  await reconcile();
  // `gone` has a source but isn't listed, so it is dropped. `onlyHere` has no source and stays,
  // first by its timestamp 0 against 5000. The admitted message doesn't enter the queue.
  expect(queuedIds()).toEqual([onlyHere, kept]);
  expect(queue()[1]).toMatchObject({
    task_id: kept,
    timestamp: 5000,
    sendNow: true,
    attaches: [{ fileName: 'a.txt', filePath: 'C:\\work\\a.txt', source: 'local' }],
  });

  // The second pass must end with the very same message objects, because the store compares them
  // by identity. The request count stays at one since the first listing is still shared.
  const observer = vi.fn();
  const stop = projectStore.subscribe(observer);
  await reconcile();
  stop();
  expect(observer).not.toHaveBeenCalled();
  expect(services.requestsTo(LIST)).toHaveLength(1);
});

test('a message that waits since before a reload gets back what only the backend has of it', async () => {
  const [first, second] = [newId(), newId()];
  for (const id of [first, second]) getProjectStore().addQueuedMessage('p', message(id));
  // Listed in reverse on purpose of the check below: both have the same `created_at`, and the
  // stable sort keeps the order of the local queue, not that of the listing.
  const items = [listed(second), listed(first, { review_handoff_ids: ['r'] })];
  services.answer(LIST, () => ({ items }));
  await reconcile();
  expect(queue().map(({ task_id, reviewHandoffIds }) => [task_id, reviewHandoffIds])).toEqual([
    [first, ['r']],
    [second, []],
  ]);
});

test('a message that was sent from here never comes back, however late the listing', async () => {
  const id = newId();
  services.answer(LIST, () => ({ items: [listed(id)] }));
  await reconcile();
  const { markQueuedMessageAsProcessing, removeQueuedMessage, addQueuedMessage } =
    getProjectStore();
  expect(markQueuedMessageAsProcessing('p', id)).toBe(true);
  // The other sender, at the same moment.
  expect(markQueuedMessageAsProcessing('p', id)).toBe(false);

  services.answer(LIST, () => ({ items: [] }));
  // No time passes here, so the first listing would still be within its three seconds. The request
  // has no answer, hence the swallowed rejection.
  await cancelFollowUpRequest('p', 'any').catch(() => {});
  await reconcile();
  // Its sender still needs it, should the start fail.
  expect(queuedIds()).toEqual([id]);

  // The message is claimed at this point, so its removal records the id as sent. That keeps out
  // both the late listing and the direct add that follow.
  removeQueuedMessage('p', id);
  services.answer(LIST, () => ({ items: [listed(id)] }));
  await reconcile();
  addQueuedMessage('p', message(id));
  expect(queue()).toEqual([]);
});

test('a listing that a new message overtook does not hide it', async () => {
  const id = newId();
  const [early, created] = [heldAnswer(), heldAnswer()];
  services.answer(LIST, () => early.promise);
  services.answer(CREATE, () => created.promise);
  const creating = createFollowUpRequest({
    projectId: 'p',
    requestId: id,
    content: 'Go on',
    attachmentPaths: [],
  });
  const reconciled = reconcile();
  created.give(listed(id));
  await creating;
  // With a source and no entry in the empty listing, this message would be dropped if reconciling
  // took that listing for current.
  getProjectStore().addQueuedMessage('p', message(id, { source: 'local' }));
  // Set before the early answer is given, so that a second reading finds the message.
  services.answer(LIST, () => ({ items: [listed(id)] }));
  early.give({ items: [] });
  await reconciled;
  expect(queuedIds()).toEqual([id]);
});

test('listings are shared for three seconds, and a failed one is not', async () => {
  await expect(listProjectFollowUps('p')).rejects.toThrow('Not found');
  services.answer(LIST, () => ({ items: [] }));
  await Promise.all([listProjectFollowUps('p'), listProjectFollowUps('p')]);
  // The failed request counts as the first, and the two simultaneous calls share the second.
  expect(services.requestsTo(LIST)).toHaveLength(2);
  vi.advanceTimersByTime(4000);
  await listProjectFollowUps('p');
  expect(services.requestsTo(LIST)).toHaveLength(3);
});

test('a restored automation keeps its execution, and one that started stays away', async () => {
  const [waiting, started] = [newId(), newId()];
  const { appendInitChatStore, addQueuedMessage } = getProjectStore();
  const task = appendInitChatStore('p', newId());
  // A task in the chat with this execution id is what marks the automation as started.
  task?.chatStore.getState().updateTask(task.taskId, { executionId: started });
  const items = [waiting, started].map((id) => listed(`scheduled:${id}`, { source: 'scheduled' }));
  services.answer(LIST, () => ({ items }));
  await reconcile();
  expect(queue().map(({ task_id, executionId }) => [task_id, executionId])).toEqual([
    [`scheduled:${waiting}`, waiting],
  ]);
  // Another task id but the same execution, so it counts as a duplicate.
  addQueuedMessage('p', message(newId(), { executionId: waiting }));
  expect(queue()).toHaveLength(1);
});

test('one message goes first, and automations keep out of it', () => {
  const { addQueuedMessage, prioritizeQueuedMessage } = getProjectStore();
  const [first, second] = [newId(), newId()];
  addQueuedMessage('p', message(newId(), { executionId: newId() }));
  addQueuedMessage('p', message(first));
  addQueuedMessage('p', message(second));
  prioritizeQueuedMessage('p', first);
  prioritizeQueuedMessage('p', second);
  // Equal timestamps keep the order of adding: the automation is untouched, `first` loses its mark
  // when `second` gets it.
  expect(queue().map(({ sendNow }) => sendNow ?? false)).toEqual([false, false, true]);
});

test('an answer that is no message fails by the name of what was asked', async () => {
  // The slash of the id arrives encoded, so it can't split the path.
  services.answer('DELETE /projects/p/follow-ups/x%2Fy', () => ({ content: 'no id' }));
  await expect(cancelFollowUpRequest('p', 'x/y')).rejects.toThrow(
    'cancelFollowUpRequest returned an invalid follow-up record',
  );
});

test.each<[string, object, string | null]>([
  ['a known code', { code: 'continuation_resume_required', message: 'Say more' }, 'Say more'],
  ['no words', { code: 'continuation_outcome_unknown' }, 'continuation_outcome_unknown'],
  ['another code', { code: 'other' }, null],
])('a refusal with %s', (_, detail, message) => {
  // The known interaction type alone isn't enough: the row with another code still expects null.
  // Without words of its own, a known refusal shows its code.
  const data = { detail: { interaction_type: 'continuation_clarification', ...detail } };
  const error = Object.assign(new Error(), { response: { data } });
  expect(parseContinuationClarification(error)?.message ?? null).toBe(message);
});
