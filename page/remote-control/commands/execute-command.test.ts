/*
 * Tests how commands of another device are carried out, from `executeCommand` down to the requests
 * that reach a simulated backend. Each test prepares answers and the shown task, runs a command,
 * and then checks its result or error together with the requests that were made. Services are
 * started afresh for each test, while the counter for ids runs on through all of them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { RemoteCommand } from '#api/remote-control.ts';
import type { ChatTask } from '#page/run-engine/chat/index.ts';
import { agentMessage, userMessage } from '#page/run-engine/chat/task/task.ts';
import { refreshRuns, startSending } from '#page/run-engine/control/index.ts';
import { forgetFollowUps } from '#page/run-engine/follow-up-requests.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { refusal } from '#page/testing/services.ts';
import { executeCommand } from './execute-command.ts';

/**
 * A task at its end, which leaves the chat free for the next message.
 */
const FINISHED: Partial<ChatTask> = {
  status: 'finished',
  messages: [userMessage('Write a report'), agentMessage('Done', { step: 'end' })],
};

let services: RunServices;
/**
 * Not reset between tests, so that no command is taken for a repetition of an earlier one.
 */
let nextId = 0;

beforeEach(() => {
  services = startRunServices();
  forgetFollowUps();
  // The lock stands for an open stream, without which commands that steer a chat are refused. The
  // last test overrides this.
  services.answer('GET /chat/{projectId}/status', { has_lock: true, status: 'done' });
  // Returns the request's own id and content, so a kept message can be recognised by what was
  // sent.
  services.answer('POST /projects/{projectId}/follow-ups', ({ body }) => ({
    request_id: String(body?.request_id),
    content: String(body?.content),
  }));
  startSending();
});
afterEach(() => services.stop());

function command(type: RemoteCommand['type'], payload = {}): RemoteCommand {
  nextId += 1;
  const id = `command-${nextId}`;
  // The two ids differ in their prefix, which shows in the results which of them was used: the
  // task's for the request, the command's for its source.
  return { id, type, payload, target_project_id: PROJECT, next_task_id: `task-${nextId}` };
}

/**
 * Changes the task that the chat shows at the moment, to bring it into the state that a test
 * starts from.
 */
function changeShown(change: Partial<ChatTask>) {
  const { activeTaskId, updateTask } = services.chat.getState();
  updateTask(activeTaskId ?? '', change);
}

/**
 * The questions that were sent to the chat so far, in order. A function, so that it can be polled.
 */
const sent = () => services.requestsTo(`POST /chat/${PROJECT}`).map(({ body }) => body?.question);

test('a message is sent once when it is its turn, by the same sender as all others', async () => {
  changeShown(FINISHED);
  const first = command('user_message', { content: 'One' });
  expect(await executeCommand(first)).toEqual({
    follow_up_request_id: first.next_task_id,
    queued: false,
  });
  const [kept] = services.requestsTo(`POST /projects/${PROJECT}/follow-ups`);
  expect(kept?.body).toMatchObject({ source: 'remote_control', source_command_id: first.id });

  // Its task is at work now.
  const second = command('user_message', { content: 'Two', target: 'writer' });
  // The first message has made its task the working one, so this one is kept and must not be sent
  // yet.
  expect(await executeCommand(second)).toMatchObject({ queued: true });
  expect(sent()).toEqual(['One']);
  services.chat.getState().updateTask(first.next_task_id ?? '', FINISHED);
  // Finishing the first task releases the second message, but not within the same call, hence the
  // polling.
  await expect.poll(sent).toEqual(['One', 'Two']);
  expect(services.requestsTo(`POST /chat/${PROJECT}`)[1]?.body).toMatchObject({ target: 'writer' });
  expect(getProjectStore().projects[PROJECT]?.queuedMessages).toEqual([]);
});

test('a message of another device lets a session go on that was cut off before', async () => {
  const latest_attempt = { attempt_number: 1, status: 'interrupted' };
  const run = { run_id: 'r1', project_id: PROJECT, status: 'interrupted', version: 1 };
  services.answer('GET /runs', { runs: [{ ...run, latest_attempt, updated_at: 1 }] });
  changeShown(FINISHED);
  await refreshRuns(PROJECT);
  // A message that was waiting when the session was cut off. The command's message must go out by
  // itself, without this one before it.
  getProjectStore().addQueuedMessage(PROJECT, {
    ...{ task_id: 'before', content: 'Written before', timestamp: Date.now(), attaches: [] },
  });
  const message = command('user_message', { content: 'Go on' });
  expect(await executeCommand(message)).toMatchObject({ queued: false });
  expect(sent()).toEqual(['Go on']);
});

test('a message that needs other words fails with the reason', async () => {
  const detail = {
    interaction_type: 'continuation_clarification',
    code: 'continuation_outcome_unknown',
    message: 'Say whether the mail was sent.',
  };
  // Status 409 is neither an expired sign-in nor a lost connection, so the error passes through
  // both translations with its own message.
  services.answer(`POST /chat/${PROJECT}`, () => refusal(detail, 409));
  changeShown(FINISHED);
  const message = command('user_message', { content: 'One' });
  await expect(executeCommand(message)).rejects.toThrow(detail.message);
});

test('a late answer is refused, and not taken for given', async () => {
  const text = 'The task no longer waits for this answer.';
  // The refusal lies in the body's `code` and not in a failed request, so it has to be looked for
  // in the answer.
  services.answer('POST /chat/{projectId}/human-reply', { code: 1, text });
  const reply = command('human_reply', { agent: 'a', reply: 'Yes', interaction_id: 'i' });
  await expect(executeCommand(reply)).rejects.toThrow(text);
  // The command's id goes along as the id of the decision.
  expect(services.requestsTo('POST /chat/{projectId}/human-reply')[0]?.body).toEqual({
    ...{ agent: 'a', reply: 'Yes', interaction_id: 'i' },
    decision_request_id: reply.id,
  });
});

test('another device can allow something once or for the task, but not for longer', async () => {
  const path = '/runs/{runId}/interactions/{interactionId}/decisions';
  services.answer(`POST ${path}`, {});
  const allow = (scope?: string) => {
    const decision = { decision: 'approved', scope };
    const payload = { run_id: 'r1', interaction_id: 'i', decision };
    return executeCommand(command('interaction_decision', payload));
  };
  // Refused before any request is made, as the list of decisions below confirms.
  await expect(allow('space')).rejects.toThrow('Command was rejected');
  // A missing scope counts as `once`.
  for (const scope of ['once', 'run', undefined]) await allow(scope);
  const made = services.requestsTo(`POST ${path}`).map(({ body }) => body?.decision);
  // The lengths must match too, so a fourth decision, such as the refused one, would fail the
  // test.
  expect(made).toMatchObject([{ scope: 'once' }, { scope: 'run' }, { decision: 'approved' }]);
});

test('what steers a chat needs one that is open, and says when its answer got lost', async () => {
  // The error that `fetch` throws when no answer arrives. The task may have been added all the
  // same, so it is reported as a timeout.
  services.answer('POST /chat/{projectId}/add-task', () => {
    throw new TypeError('Failed to fetch');
  });
  await expect(executeCommand(command('add_task'))).rejects.toMatchObject({
    code: 'BRIDGE_TIMEOUT',
  });
  services.answer('GET /chat/{projectId}/status', { has_lock: false, status: 'done' });
  await expect(executeCommand(command('stop'))).rejects.toMatchObject({
    code: 'BRIDGE_LOCAL_TASK_OFFLINE',
  });
  // The check for an open chat comes before the action, so nothing was stopped.
  expect(services.requestsTo(`DELETE /chat/${PROJECT}`)).toEqual([]);
});
