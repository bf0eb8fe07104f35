/*
 * Drives the chat store through whole runs with faked services and checks what the task shows,
 * what is requested from the backend and what reaches the cloud's history. The services are
 * started before a test and stopped after it. Many tests begin a run with start(), send steps into
 * the stream that it returns, and read the result through services.task() or texts(). In the
 * expected requests the session's first task has the history id 1 and its follow-up the id 2;
 * status 2 stands for a completed task and 1 for a stopped one.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import type { CloudProject } from '#api/cloud.ts';
import { reportExecutionsToCloud } from '#page/automations/runs/report-executions.ts';
import { queryClient } from '#page/foundation/query-client.ts';
import { startOutbox } from '#page/foundation/requests/outbox.ts';
import { proxyFetchSpaceProjects } from '#page/foundation/spaces/spaces-api.ts';
import { CAUGHT_UP, journalOf, mirrored, runEventMessage } from '#page/testing/journal.ts';
import { PROJECT, type RunServices, startRunServices } from '#page/testing/runs.ts';
import { heldAnswer, refusal, type SentRequest, settle } from '#page/testing/services.ts';
import {
  answerQuestion,
  findOpenAsk,
  renameSession,
  sendMessage,
  stopTask,
} from '../control/index.ts';
import { providersQuery } from '../models/model-providers.ts';
import { getProjectStore } from '../projects/project-store.ts';
import { onRunReport } from '../reports.ts';
import { reportExecutionStatus } from './reporting/execution-report.ts';
import { isForWantOfSettings } from './start/choose-model.ts';
import { findRecorded } from './task/recorded-tasks.ts';
import { Transcript } from './transcript/transcript.ts';

const QUESTION = 'Compare three note apps';
const MODEL = { model_platform: 'openai', model_type: 'own' };
/**
 * Has the platform and model type of MODEL, so a session that chooses provider_id 3 finds its key
 * here.
 */
const PROVIDER = { id: 3, provider_name: 'openai', model_type: 'own', endpoint_url: 'http://own' };

let services: RunServices;

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) {
    // The code under test logs the failures that the tests provoke; without this they would fill
    // the output.
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  services = startRunServices();
});

afterEach(() => services.stop());

/**
 * Fields in `more` replace the defaults, such as the session mode. The task's id is read from
 * activeTaskId afterwards, not from the first argument. startTask may resolve before the run's
 * request has been dealt with, so settle() comes before the stream is fetched.
 */
async function start(more: object = {}) {
  await services.chat.getState().startTask('any', {
    projectId: PROJECT,
    question: QUESTION,
    sessionMode: 'workforce',
    ...more,
  });
  await settle();
  return services.lastStream();
}

/**
 * Gives one line for each message, such as 'agent: end: Added'. Empty parts are dropped, so a
 * user's message, which has no step, reads 'user: Add prices'.
 */
function texts(taskId?: string): string[] {
  return services
    .task(taskId)
    .messages.map(({ role, step, content }) => [role, step, content].filter(Boolean).join(': '));
}

const BROWSER = { agent_id: 'ag-b', agent_name: 'browser_agent' };
const WRITER = { agent_id: 'ag-d', agent_name: 'document_agent' };

test('a workforce plans, waits for the user, works and hands over its files', async () => {
  const stream = await start();
  // The id is taken out because it differs from run to run; it is compared with the store's active
  // task instead.
  const { task_id: taskId, ...request } = services.requestsTo('POST /chat')[0]?.body ?? {};
  expect(taskId).toBe(services.chat.getState().activeTaskId);
  expect(request).toMatchObject({
    project_id: PROJECT,
    question: QUESTION,
    session_mode: 'workforce',
    api_key: 'key',
    model_platform: 'azure',
  });
  expect(services.task()).toMatchObject({ isPending: true, status: 'pending' });

  await stream.send('confirmed', { question: QUESTION });
  await stream.send('create_agent', { ...BROWSER, tools: ['Browser Toolkit'] });
  await stream.send('create_agent', { ...WRITER, tools: [] });
  await stream.send('create_agent', { agent_id: 'ag-c', agent_name: 'coordinator_agent' });
  await stream.send('to_sub_tasks', {
    summary_task: 'Note apps|Compare them',
    sub_tasks: [
      { id: 's1', content: 'Research' },
      { id: 's2', content: 'Write' },
    ],
  });
  // The card and the plan have no content of their own, so their lines end with the step's name.
  expect(texts()).toEqual([`user: ${QUESTION}`, 'agent: notice_card', 'agent: to_sub_tasks']);
  // The list ends with an entry whose id is empty, besides the two subtasks that the backend sent.
  expect(services.task().taskInfo.map(({ id }) => id)).toEqual(['s1', 's2', '']);
  expect(services.task().autoConfirmDeadline).toBeGreaterThan(Date.now());

  await services.chat.getState().handleConfirmTask(PROJECT, String(taskId));
  const sent = services.asked.filter(({ path }) => path.startsWith('/task/'));
  // The order counts: the plan, which the user may have edited, must reach the backend before the
  // order to start.
  expect(sent.map(({ method, path }) => `${method} ${path}`)).toEqual([
    `PUT /task/${PROJECT}`,
    `POST /task/${PROJECT}/start`,
  ]);
  // toMatchObject also compares the length of an array, so this shows that the entry without an id
  // is not sent.
  expect(sent[0]?.body?.task).toMatchObject([{ id: 's1' }, { id: 's2' }]);
  expect(services.task()).toMatchObject({ status: 'running', autoConfirmDeadline: null });

  // process_task_id ties what an agent or a tool does to a subtask, here to 's1'.
  const research = { ...BROWSER, process_task_id: 's1' };
  const visit = { ...research, toolkit_name: 'Browser Toolkit', method_name: 'visit page' };
  await stream.send('assign_task', { assignee_id: 'ag-b', task_id: 's1', state: 'running' });
  await stream.send('activate_agent', { ...research, message: 'I look' });
  await stream.send('activate_toolkit', { ...visit, message: 'https://example.test' });
  // Names the same tool and method as the activation before it, so its message is added to that
  // entry: the subtask ends up with one toolkit whose text is the address and 'Loaded' on two
  // lines.
  await stream.send('deactivate_toolkit', { ...visit, message: 'Loaded' });
  await stream.send('request_usage', { agent_id: 'ag-b', tokens: 30 });
  // The result mentions the agent by its id. In the report 'ag-b' must be replaced by the readable
  // name, which gives 'Browser agent found three'.
  await stream.send('task_state', { task_id: 's1', state: 'DONE', result: 'ag-b found three' });
  await stream.send('assign_task', { assignee_id: 'ag-d', task_id: 's2', state: 'running' });
  const writing = { ...WRITER, process_task_id: 's2' };
  // The path has backslashes and two dots: the name must be what follows the last backslash, and
  // the type what follows the last dot.
  await stream.send('write_file', { ...writing, file_path: 'C:\\notes\\report.final.pdf' });
  await stream.send('terminal', { ...writing, output: 'written' });

  // The terminal's output may appear a little later than the step that brought it, so the test
  // waits for it before it looks at the agents.
  await vi.waitFor(() =>
    expect(services.task().taskAssigning[1]?.tasks[0]?.terminal).toBeDefined(),
  );
  const [browser, writer] = services.task().taskAssigning;
  expect(browser?.tasks[0]).toMatchObject({
    status: 'completed',
    report: 'Browser agent found three',
    toolkits: [{ message: 'https://example.test\nLoaded', toolkitStatus: 'completed' }],
  });
  expect(browser?.log.map(({ step }) => step)).toEqual([
    'activate_agent',
    'activate_toolkit',
    'deactivate_toolkit',
  ]);
  expect(writer?.tasks[0]).toMatchObject({
    terminal: ['written'],
    fileList: [{ name: 'report.final.pdf', type: 'pdf', agent_id: 'ag-d', task_id: 's2' }],
  });
  // One of two subtasks is done, which makes 50 percent. The 30 tokens come from the request_usage
  // step.
  expect(services.task()).toMatchObject({ progressValue: 50, tokens: 30 });
  expect(services.task().webViewUrls).toEqual([
    { url: 'https://example.test', processTaskId: 's1' },
  ]);

  // A file that is written again counts once.
  await stream.send('write_file', { ...writing, file_path: 'C:\\notes\\report.final.pdf' });
  // The manifest names the written file with forward slashes. The end message must still list it
  // once, now marked as changed.
  await stream.send('artifact_manifest', {
    artifacts: [
      { artifact_id: 'a1', relativePath: 'report.final.pdf', path: 'C:/notes/report.final.pdf' },
    ],
  });
  // The 500 tokens in this step must not replace the 30 that were counted during the run, neither
  // in the task nor in the history.
  await stream.send('end', { message: '<summary>All done</summary>', tokens: 500 });
  expect(services.task()).toMatchObject({
    status: 'finished',
    durableRunStatus: 'completed',
    tokens: 30,
    taskTime: 0,
  });
  expect(services.task().messages.at(-1)).toMatchObject({
    step: 'end',
    content: 'All done',
    fileList: [{ name: 'report.final.pdf', artifactChange: 'changed' }],
  });
  // 's2' was begun but no final state arrived for it, so the end of the run turns it into
  // 'skipped'.
  expect(services.task().taskRunning.map(({ status }) => status)).toEqual(['completed', 'skipped']);
  expect(services.requestsTo('PUT /api/v1/chat/history/1').at(-1)?.body).toMatchObject({
    project_name: 'Note apps',
    status: 2,
    tokens: 30,
  });

  // Late steps of the run no longer change anything except its files.
  await stream.send('task_state', { task_id: 's2', state: 'DONE' });
  // The upload of a file may finish after the run. Its asset_ref still has to reach the manifest
  // entry with the same artifact_id, while the subtask's late state above is ignored.
  await stream.send('artifact_uploaded', { artifact_id: 'a1', asset_ref: { key: 'files/1' } });
  expect(services.task().taskRunning[1]?.status).toBe('skipped');
  expect(services.task().artifactManifestFiles?.[0]?.assetRef?.key).toBe('files/1');
});

// A failed subtask doesn't make the whole run a failure. The record gets the completed status, 2,
// and ended_with_failure tells the rest.
test('the history learns which task ended with a failed subtask', async () => {
  const stream = await start();
  const lastChange = () => services.requestsTo('PUT /api/v1/chat/history/1').at(-1)?.body;
  const subtask = { id: 's1', content: 'Research' };
  await stream.send('confirmed', { question: QUESTION });
  await stream.send('to_sub_tasks', { summary_task: 'Apps|All', sub_tasks: [subtask] });
  await stream.send('task_state', { task_id: 's1', state: 'FAILED', failure_count: 3 });
  // The failure of a subtask sends no update by itself, so the last change is still the one that
  // the plan caused. The flag goes out with the end.
  expect(lastChange()).not.toHaveProperty('ended_with_failure');
  await stream.send('end', 'Without the research');
  expect(lastChange()).toMatchObject({ status: 2, ended_with_failure: true });
});

// Counts how often the transcript's `task` getter is read, as a measure of the work done for the
// screen. 2000 steps must all arrive in the log, yet take fewer than 200 reads.
test('a flood of steps is shown whole, but not once for each step', async () => {
  const stream = await services.begin();
  const shown = vi.spyOn(Transcript.prototype, 'task', 'get');
  // The different tool_call_ids keep the calls apart, so the log must hold 2000 entries.
  const calls = Array.from({ length: 2000 }, (_, index) => ({
    step: 'activate_toolkit',
    data: { agent_name: 'single_agent', tool_call_id: String(index), toolkit_name: 'Terminal' },
  }));
  // Written as a single piece, so that the steps reach the page together and can be handled in
  // groups.
  await stream.write(calls.map((call) => `data: ${JSON.stringify(call)}\n\n`).join(''));
  await vi.waitFor(() => expect(services.task().taskAssigning[0]?.log).toHaveLength(2000));
  expect(shown.mock.calls.length).toBeLessThan(200);
});

// A single agent sends no plan: its to-do entries take the place of subtasks. The task is running
// without a confirmation from the user.
test('a single agent works along its to-do list', async () => {
  const stream = await start({ sessionMode: 'single-agent' });
  await stream.send('confirmed', { question: QUESTION });
  const todo = (status: string) => ({
    agent_id: 'ag-s',
    todos: [{ id: 't1', content: 'List', active_form: 'Listing', status }],
  });
  await stream.send('todo_state', todo('in_progress'));
  const call = { agent_name: 'single_agent', process_task_id: 't1', toolkit_name: 'Terminal' };
  await stream.send('activate_toolkit', { ...call, method_name: 'run', message: 'ls' });
  expect(services.task().status).toBe('running');
  // While an entry is in progress its active_form is shown, 'Listing'. Once it is completed its
  // content comes back, 'List'.
  expect(services.task().taskInfo).toMatchObject([{ content: 'Listing', status: 'running' }]);

  await stream.send('todo_state', todo('completed'));
  // The list is sent anew with each change. The tool call that was made for 't1' must stay with
  // the entry and not be lost with the earlier list.
  expect(services.task().taskAssigning[0]?.tasks).toMatchObject([
    { content: 'List', status: 'completed', toolkits: [{ message: 'ls' }] },
  ]);
});

// nameProject replaces a name as long as it is the one that the agents gave last. 'Notes' gives
// way to 'Note apps' for that reason. 'For Kim' differs from the remembered 'Note apps', so 'Three
// note apps' is turned away.
test('the agents refine the name of a new session until the user renames it', async () => {
  const name = () => getProjectStore().getProjectById(PROJECT)?.name;
  const stream = await start();
  await stream.send('project_metadata', { project_name: 'Notes' });
  await stream.send('project_metadata', { project_name: 'Note apps' });
  expect(name()).toBe('Note apps');
  renameSession(PROJECT, 'For Kim');
  await stream.send('project_metadata', { project_name: 'Three note apps' });
  expect(name()).toBe('For Kim');
  // The history gets the name that nameProject returns, which is the user's and not the one in the
  // step.
  expect(services.requestsTo('PUT /api/v1/chat/history/1').at(-1)?.body).toMatchObject({
    project_name: 'For Kim',
  });

  const taskId = String(services.chat.getState().activeTaskId);
  services.chat.getState().endTask(taskId);
  // Resumes the ended task under its own id, so its earlier names are told once more. The task's
  // record already says that it has been named.
  await services.chat.getState().startTask(taskId, {
    ...{ projectId: PROJECT, preserveTaskId: true },
    ...{ skipHistoryCreate: true, resumeRequestId: 'resume-1' },
  });
  // Repeats the three earlier names and adds a new one. None may win, although 'Note apps' is the
  // name that the agents gave last.
  const told = ['Notes', 'Note apps', 'Three note apps', 'Apps'].map((project_name) => ({
    ...mirrored('project_metadata', { project_name }),
    project_id: PROJECT,
  }));
  const journal = journalOf(taskId, told).map(runEventMessage).join('');
  await services.lastStream(`/runs/${taskId}/stream`).write(CAUGHT_UP + journal);
  expect(name()).toBe('For Kim');
});

// While the new name is still unsent, it has to cover the old one in the list that comes from the
// cloud. Otherwise the next look at the list would undo the user's change.
test('a name that is given while the cloud is away stays, and reaches it later', async () => {
  const save = `PUT /api/v1/chat/project/${PROJECT}/name` as const;
  services.answer(save, () => refusal('Away', 503));
  renameSession(PROJECT, 'For Kim');
  await settle();
  services.answer('GET /api/v1/spaces/s/projects', [{ id: PROJECT, name: 'Project' }]);
  expect(await proxyFetchSpaceProjects('s')).toMatchObject([{ name: 'For Kim' }]);
  services.answer(save, { code: 0 });
  // Sends what is still waiting. The name has then been requested twice: once when it was refused
  // with 503, and once now.
  startOutbox();
  await settle();
  expect(services.requestsTo(save).map(({ query }) => query.new_name)).toEqual([
    'For Kim',
    'For Kim',
  ]);
  // Nothing is waiting any more, so the cloud's own name counts again. The faked list still says
  // 'Project'.
  expect(await proxyFetchSpaceProjects('s')).toMatchObject([{ name: 'Project' }]);
});

// Three tasks share one stream here. The steps must find their own task: the second is announced
// with new_task_state, and a step with a task_id can still reach the first.
test('a follow-up comes in the same stream and is a task of its own', async () => {
  const stream = await start();
  const first = String(services.chat.getState().activeTaskId);
  await stream.send('confirmed', { question: QUESTION });
  await stream.send('project_metadata', { project_name: 'Note apps' });
  // The agent answers at once instead of planning. The task then no longer counts as pending,
  // although the stream stays open for the next message.
  await stream.send('wait_confirm', { question: QUESTION, content: 'I can do that.' });
  expect(services.task()).toMatchObject({ hasWaitConfirm: true, isPending: false });
  expect(texts()).toEqual([`user: ${QUESTION}`, 'agent: wait_confirm: I can do that.']);

  const message = { projectId: PROJECT, text: 'Add prices', attaches: [], reviewHandoffIds: [] };
  await sendMessage(message);
  const second = services.chat.getState().activeTaskId ?? '';
  // Carries the id that the page gave to the follow-up, so the steps after it go to that task and
  // no second one is made for the same message.
  await stream.send('new_task_state', { task_id: second, content: 'Add prices' });
  await stream.send('confirmed', { question: 'Add prices' });
  // The second task has an earlier one in its session, so nameProject returns the known name and
  // leaves the session alone.
  await stream.send('project_metadata', { project_name: 'Prices' });
  await stream.send('end', { message: 'Added' });
  // The user knows the session by the name of its first task.
  expect(getProjectStore().getProjectById(PROJECT)?.name).toBe('Note apps');

  expect(texts(second)).toEqual(['user: Add prices', 'agent: end: Added']);
  // The first task still has its question and its answer, so no step of the follow-up has slipped
  // into it.
  expect(texts(first)).toHaveLength(2);
  expect(services.requestsTo('PUT /api/v1/chat/history/2').at(-1)?.body?.status).toBe(2);

  // The name of the first task may come late.
  await stream.send('project_metadata', { project_name: 'Apps for notes', task_id: first });
  expect(getProjectStore().getProjectById(PROJECT)?.name).toBe('Apps for notes');

  // One that the backend took from its own queue: the page learns of it only now.
  await stream.send('confirmed', { question: 'And dates' });
  await stream.send('end', { message: 'Dated' });
  expect(texts()).toEqual(['user: And dates', 'agent: end: Dated']);
  expect(Object.keys(services.chat.getState().tasks)).toHaveLength(4);
});

// The stream is lost after the follow-up was sent but before any step named it. The journal of the
// follow-up's own run then brings its end, and the history must have both the record and the
// completed status.
test('a follow-up whose stream breaks before its first step is in the history all the same', async () => {
  const stream = await start();
  await stream.send('confirmed', { question: QUESTION });
  await stream.send('end', { message: 'Compared' });
  await sendMessage({ projectId: PROJECT, text: 'Add prices', attaches: [], reviewHandoffIds: [] });
  const second = services.chat.getState().activeTaskId ?? '';
  await stream.lose();
  const [event] = journalOf(second, [
    { ...mirrored('end', { message: 'Added' }), project_id: PROJECT },
  ]);
  await services.lastStream(`/runs/${second}/stream`).write(CAUGHT_UP + runEventMessage(event));
  // Skips the record of the first task; the second one belongs to the follow-up.
  const [, record] = services.requestsTo('POST /api/v1/chat/history');
  expect(record?.body).toMatchObject({ task_id: second, question: 'Add prices' });
  expect(services.requestsTo('PUT /api/v1/chat/history/2').at(-1)?.body?.status).toBe(2);
});

// Two ways in which the answer to a follow-up's request comes too late. In the first the steps
// arrive before the request fails, in the second the user stops the task before the backend has
// taken the message.
test('a follow-up goes on although its answer is lost, and ends if it was stopped on its way', async () => {
  const stream = await start();
  await stream.send('end', { message: 'Compared' });
  const message = { projectId: PROJECT, text: 'Add prices', attaches: [], reviewHandoffIds: [] };
  // Holds the answer back until the test gives it, so that steps or a stop can come in between.
  // The reply is worked out only then, and it may throw as a broken connection does.
  const send = async (reply: () => object) => {
    const answer = heldAnswer();
    services.answer(`POST /chat/${PROJECT}`, () => answer.promise.then(reply));
    const sent = sendMessage(message);
    await settle();
    return { sent, answer, taskId: services.chat.getState().activeTaskId ?? '' };
  };
  const lost = await send(() => {
    throw new TypeError('Failed to fetch');
  });
  // These steps show that the backend has the message. The failure that follows must therefore not
  // end the task or leave an error in it.
  await stream.send('new_task_state', { task_id: lost.taskId, content: 'Add prices' });
  await stream.send('confirmed', { question: 'Add prices' });
  lost.answer.give({});
  await lost.sent;
  await stream.send('end', { message: 'Added' });
  expect(texts(lost.taskId)).toEqual(['user: Add prices', 'agent: end: Added']);

  const stopped = await send(() => ({}));
  await stopTask({ projectId: PROJECT, taskId: stopped.taskId, chat: services.chat });
  // Counted after the stop but before the answer, so that the comparison below sees just the order
  // that the answer sets off.
  const orders = services.requestsTo('POST /chat/{projectId}/skip-task').length;
  stopped.answer.give({});
  await stopped.sent;
  // The backend had nothing to stop before.
  expect(services.requestsTo('POST /chat/{projectId}/skip-task')).toHaveLength(orders + 1);
});

// A follow-up goes to the agents that are there, unless the session's settings have changed. A
// list from the cloud may bring the same settings in another form, and that must not count as a
// change.
test('the agents start afresh with another effort, but not when the cloud lists the session', async () => {
  const { getProjectById, upsertProjectsFromServer, setProjectThinkingEffort } = getProjectStore();
  const stream = await start();
  await stream.send('confirmed', {});
  await stream.send('end', 'Done');
  const { modelSelection = {} } = getProjectById(PROJECT)?.metadata ?? {};
  // Some databases sort the fields.
  const sorted = Object.fromEntries(Object.entries(modelSelection).reverse());
  const times = { created_at: '2026-01-01T00:00:00Z', updated_at: '2026-01-01T00:00:00Z' };
  const settings = { mode: 'workforce', workdir_mode: null, status: 'active', description: null };
  const listed = { id: PROJECT, user_id: 7, space_id: 's', name: 'Notes', ...times, ...settings };
  upsertProjectsFromServer([{ ...listed, metadata: { modelSelection: sorted } } as CloudProject]);

  const message = { projectId: PROJECT, text: 'More', attaches: [], reviewHandoffIds: [] };
  await sendMessage(message);
  // The message went to the chat that was already open, so the agents kept what they knew.
  expect(services.requestsTo(`POST /chat/${PROJECT}`)).toHaveLength(1);
  await stream.send('confirmed', { question: 'More' });
  await stream.send('end', 'Done');
  services.answer(`PATCH /api/v1/spaces/s/projects/${PROJECT}`, {});
  setProjectThinkingEffort(PROJECT, 'high');
  await sendMessage(message);
  // After the change of effort the message begins a new run through POST /chat, and that request
  // carries the new value.
  expect(services.requestsTo('POST /chat').at(-1)?.body?.thinking_effort).toBe('high');
});

// Follows one session through changes of the model's key and of the search settings. When some
// settings can't be read, the last that could be read count. New agents are started only if what
// is known has changed.
test('each message is worked on with the settings of its moment, or the last that could be read', async () => {
  getProjectStore().setProjectModel(PROJECT, { modelType: 'custom', provider_id: 3, ...MODEL });
  const search = { config_group: 'search', config_name: 'QUERIT_ENABLED', config_value: 'true' };
  const key = { ...search, config_name: 'QUERIT_API_KEY' };
  // Sets what the cloud answers from now on: the key of the model's provider and the key of the
  // search service.
  const save = (api_key: string, config_value: string) => {
    services.answer('GET /api/v1/providers', { items: [{ ...PROVIDER, api_key }] });
    services.answer('GET /api/v1/configs', () => Response.json([search, { ...key, config_value }]));
  };
  // Sends a message, lets its run finish and tells how it was sent. A request with an api_key
  // began new agents and gives both keys; one without it went to the present agents and gives
  // 'goes on'.
  const ask = async (text: string) => {
    await sendMessage({ projectId: PROJECT, text, attaches: [], reviewHandoffIds: [] });
    // The history record carries the question too, but for a new run it goes out before the run's
    // own request. Hence the search from the end.
    const sent = services.asked.findLast(({ body }) => body?.question === text);
    const { api_key, search_config }: Partial<ChatRunRequest> = sent?.body ?? {};
    await services.lastStream().send('confirmed', { question: text });
    await services.lastStream().send('end', 'Done');
    return api_key ? [api_key, search_config?.QUERIT_API_KEY] : 'goes on';
  };
  save('first', 'a');
  expect(await ask('Begin')).toEqual(['first', 'a']);
  expect(await ask('The same')).toBe('goes on');
  save('second', 'a');
  // The search key is the same as before. The other model key is enough to start new agents.
  expect(await ask('Another key')).toEqual(['second', 'a']);

  // The search settings can't be read now. This must not look like a search without a key, which
  // would start the agents afresh.
  services.answer('GET /api/v1/configs', () => refusal('Broken'));
  expect(await ask('Unreadable search')).toBe('goes on');
  // The model's key changes while the search is still unreadable. The new run takes the new key,
  // 'third', together with the search key that was read last, 'a'.
  services.answer('GET /api/v1/providers', { items: [{ ...PROVIDER, api_key: 'third' }] });
  expect(await ask('Another key, with the search as it was')).toEqual(['third', 'a']);

  // The user's own model may be there although the cloud is away.
  const lose = vi.fn(() => {
    throw new TypeError('Failed to fetch');
  });
  services.answer('GET /api/v1/providers', lose);
  expect(await ask('Without the cloud')).toBe('goes on');
  // One attempt was enough: the message went on with the settings at hand instead of asking again.
  expect(lose).toHaveBeenCalledTimes(1);

  // An empty list is an answer and not an outage. The earlier model must not be used in its place,
  // so the message fails.
  services.answer('GET /api/v1/providers', { items: [] });
  await expect(ask('All models deleted')).rejects.toThrow('No model provider is configured');
});

// The cloud fails in two ways: with a refusal that has a status, and with an error thrown by the
// request itself. Both must lead to the same result.
test.each<[string, () => Response | Promise<Response>]>([
  ['answers with an error', () => refusal('Busy', 503)],
  [
    'drops connections',
    () => {
      throw new TypeError('Failed to fetch');
    },
  ],
])('only the chosen model gets a follow-up when the cloud %s', async (_, fail) => {
  const choose = (provider_id: number) =>
    getProjectStore().setProjectModel(PROJECT, { modelType: 'custom', provider_id, ...MODEL });
  const providers = [3, 4].map((id) => ({ ...PROVIDER, id, api_key: `key ${id}` }));
  // The key under which the page keeps its list of providers. The test fills that entry by hand
  // further down.
  const shown = providersQuery('u@example.test').queryKey;
  // The query client is shared with the other tests, which must not find these providers in it.
  onTestFinished(() => queryClient.clear());
  const send = () =>
    sendMessage({ projectId: PROJECT, text: 'More', attaches: [], reviewHandoffIds: [] });
  const keys = () => services.requestsTo('POST /chat').map(({ body }) => body?.api_key);

  services.answer('GET /api/v1/providers', { items: providers });
  choose(3);
  const stream = await start();
  await stream.send('end', 'Done');
  choose(4);
  services.answer('GET /api/v1/providers', fail);
  // Provider 4 is chosen but its key can't be read. The message has to fail, because going on
  // would send it to provider 3, which the user has just left.
  await expect(send()).rejects.toSatisfy(isForWantOfSettings);
  expect(keys()).toEqual(['key 3']);
  // Now the page itself knows the providers. That list is enough to send the message with 'key 4',
  // although the cloud still fails.
  queryClient.setQueryData(shown, providers);
  await send();
  expect(keys()).toEqual(['key 3', 'key 4']);
  // The caller learns of the failure from the rejected promise, so no notice is shown in addition.
  expect(services.notices).toEqual([]);
});

// The request for the providers is held back, so the start is still under way when the user
// chooses provider 4.
test('what is chosen while a message is on its way counts for the next one', async () => {
  const choice = { modelType: 'custom', ...MODEL } as const;
  const { setProjectModel, getProjectModel } = getProjectStore();
  setProjectModel(PROJECT, { ...choice, provider_id: 3 });
  const answer = heldAnswer();
  services.answer('GET /api/v1/providers', () => answer.promise);
  const sent = start();
  await settle();
  setProjectModel(PROJECT, { ...choice, provider_id: 4 });
  answer.give({ items: [{ ...PROVIDER, id: 3, api_key: 'key 3' }] });
  await sent;
  // The run keeps the choice of the moment in which it was sent, and the start must not write
  // provider 3 back over the newer choice.
  expect(services.requestsTo('POST /chat').at(-1)?.body?.api_key).toBe('key 3');
  expect(getProjectModel(PROJECT)?.provider_id).toBe(4);
});

// One question is open at a time and the others wait in askList. Questions and replies may be
// repeated or arrive out of order, and their interaction_id tells which belong together.
test('questions are asked one by one, and an answer counts once', async () => {
  const stream = await start();
  await stream.send('confirmed', { question: QUESTION });
  const ask = (id: string) => ({
    interaction_id: id,
    interaction_type: 'question',
    agent: `agent-${id}`,
    question: `${id}?`,
  });
  await stream.send('ask', ask('a'));
  await stream.send('ask', ask('b'));
  await stream.send('ask', ask('b'));
  await stream.send('ask', ask('c'));
  expect(services.task().activeAsk).toBe('agent-a');
  // 'a' is open, so 'b' and 'c' wait. The repeated 'b' is not added again.
  expect(services.task().askList).toHaveLength(2);

  // Answered on another device, before the page has shown it.
  await stream.send('human_reply', { interaction_id: 'c', reply: 'early' });
  expect(services.task().activeAsk).toBe('agent-a');

  await stream.send('human_reply', { interaction_id: 'a', reply: 'yes' });
  // The repeated reply must neither add a second 'yes' nor close 'b', which has moved up in the
  // meantime.
  await stream.send('human_reply', { interaction_id: 'a', reply: 'yes' });
  // 'a' has been answered already, so asking it again must not put it back in the queue.
  await stream.send('ask', ask('a'));
  expect(services.task().activeAsk).toBe('agent-b');
  // The lines stand in the order in which the questions were shown or answered. 'c' comes first
  // because its early reply brought the question along.
  expect(texts()).toEqual([
    `user: ${QUESTION}`,
    'agent: ask: c?',
    'user: early',
    'agent: ask: a?',
    'user: yes',
    'agent: ask: b?',
  ]);

  // Answered here: the backend tells it once more.
  const open = findOpenAsk(services.task());
  if (!open) throw new Error('No question is open');
  const taskId = services.chat.getState().activeTaskId ?? '';
  await answerQuestion(PROJECT, taskId, open, 'no');
  await stream.send('human_reply', { interaction_id: 'b', reply: 'no' });
  // The answer was shown when the user gave it. The backend's reply for the same question adds no
  // second 'no'.
  expect(texts().slice(-2)).toEqual(['agent: ask: b?', 'user: no']);
});

// No reply comes for these questions. Without the event the first would stay open, and the second
// would never be shown.
test.each(['approval.expired_rejected', 'approval.canceled', 'interaction.canceled'])(
  'a question that was closed by "%s" makes room for the next one',
  async (event_type) => {
    const stream = await start();
    await stream.send('confirmed', { question: QUESTION });
    await stream.send('ask', { interaction_id: 'a', interaction_type: 'approval', agent: 'one' });
    await stream.send('ask', { interaction_id: 'b', interaction_type: 'question', agent: 'two' });
    const runId = services.chat.getState().activeTaskId ?? '';
    const payload = { interaction_id: 'a' };
    const [event] = journalOf(runId, [{ project_id: PROJECT, event_type, payload }]);
    // The event comes through the journal of the run and not through the stream of the chat, so
    // the page must heed both.
    await services.lastStream(`/runs/${runId}/stream`).write(runEventMessage(event));
    expect(services.task().activeAsk).toBe('two');
  },
);

test('a run that fails can be left at once', async () => {
  // This listener's promise stays open for good. If the end of a failed run waited for the report,
  // the request to delete the chat would not be made. The executionId below is what causes the
  // report.
  const stopHearing = onRunReport('executionChanged', () => new Promise(() => {}));
  const stream = await start({ executionId: 'exec-1' });
  await stream.send('confirmed', { question: QUESTION });
  await stream.send('error', { message: 'The model rejected it.' });
  expect(services.task()).toMatchObject({
    status: 'finished',
    isPending: false,
    durableRunStatus: 'failed',
  });
  expect(services.task().messages.at(-1)).toMatchObject({
    content: '❌ **Error**: The model rejected it.',
    isFailure: true,
  });
  // Later it would end the session's next task.
  expect(services.requestsTo(`DELETE /chat/${PROJECT}`)).toHaveLength(1);
  stopHearing();
});

// The message has an `error` but no `step`, so it can't be treated like the other messages. Its
// text must still become the reason that the user reads.
test('a stream that reports a failure in place of steps ends the task with it', async () => {
  const stream = await start();
  await stream.write('data: {"error":"Out of memory"}\n\n');
  expect(services.task()).toMatchObject({ status: 'finished', isPending: false });
  expect(services.task().messages.at(-1)).toMatchObject({
    content: '❌ **Error**: Out of memory',
    isFailure: true,
  });
});

test('a busy backend keeps the chat of its other run', async () => {
  const stream = await start();
  // The data is a plain text instead of an object. It must equal the known message exactly for
  // afterFailure to skip the deletion.
  await stream.send('error', 'Single Agent is already processing a task.');
  expect(services.requestsTo(`DELETE /chat/${PROJECT}`)).toHaveLength(0);
});

// The end step looks the same for a completed and a stopped run; the text in its summary makes the
// difference. That text is shown and the words after it are left out.
test('a run that the backend stopped is shown as stopped', async () => {
  const stream = await start();
  await stream.send('confirmed', { question: QUESTION });
  await stream.send('end', { message: '<summary>Task stopped</summary>By the user.' });
  // An agent may notice it late. The cloud must still know that the task was stopped.
  await stream.send('deactivate_agent', { agent_id: 'a', state: 'completed' });
  expect(services.task().durableRunStatus).toBe('stopped');
  expect(services.task().messages.at(-1)?.content).toBe('Task stopped');
  expect(services.requestsTo('PUT /api/v1/chat/history/1').at(-1)?.body?.status).toBe(1);
});

// Elsewhere an end message opens with a summary tag, and the text within it is what is shown. Here
// the tag belongs to a folded part in the middle, so nothing may be cut out or left off.
test('an answer with folded parts is shown whole', async () => {
  const stream = await start();
  const answer = 'Tea.\n\n<details open>\n<summary>More</summary>\n\nGreen.\n\n</details>';
  await stream.send('end', { message: answer });
  expect(services.task().messages.at(-1)?.content).toBe(answer);
});

test('a task stopped on this page ignores later steps of its run', async () => {
  const stream = await start({ sessionMode: 'single-agent' });
  const id = String(services.chat.getState().activeTaskId);
  const todo = { id: 't', content: 'Look', active_form: 'Looking', status: 'in_progress' };
  await stream.send('todo_state', { agent_id: 'w', todos: [todo] });
  expect(services.task().taskRunning).toMatchObject([{ status: 'running' }]);
  services.chat.getState().endTask(id);
  // The page closes the stream itself and doesn't wait for the backend to confirm. The run counts
  // as stopped, and the entry that was in progress becomes 'skipped'.
  expect(stream.signal?.aborted).toBe(true);
  expect(services.task()).toMatchObject({
    status: 'finished',
    durableRunStatus: 'stopped',
    taskRunning: [{ status: 'skipped' }],
  });
});

// The reason may be a plain text, an object with a code, or absent. The missing input is a request
// to the user and so is not marked as a failure. Without a reason the HTTP status is named.
test.each([
  ['a text', 409, { detail: 'Busy' }, '❌ **Error**: Busy', true],
  [
    'an input that is missing',
    409,
    { detail: { code: 'continuation_resume_required', message: 'Resume it first' } },
    'Input required: Resume it first',
    undefined,
  ],
  [
    'nothing',
    500,
    {},
    '❌ **Error**: Run admission did not return an event stream: HTTP 500',
    true,
  ],
])('a run refused with %s ends with the reason', async (_name, status, body, told, isFailure) => {
  services.answer('POST /chat', () => Response.json(body, { status }));
  await services.chat.getState().startTask('any', { projectId: PROJECT, question: QUESTION });
  await settle();
  expect(services.task()).toMatchObject({ status: 'finished', isPending: false });
  const { content, isFailure: isMarked } = services.task().messages.at(-1) ?? {};
  expect([content, isMarked]).toEqual([told, isFailure]);

  // With awaitAdmission the caller gets the refusal as a rejection that carries the status.
  // Without it, as above, startTask resolves and the reason stands in the task alone.
  const awaited = { projectId: PROJECT, question: QUESTION, awaitAdmission: true };
  await expect(services.chat.getState().startTask('any', awaited)).rejects.toMatchObject({
    status,
  });
  expect(services.task().status).toBe('finished');
});

// The record must be accepted before the run is requested. If it is refused, startTask rejects, no
// stream is opened, and the task is finished so that it doesn't look as if it were still about to
// begin.
test('no run begins when the history refuses its record, and the task is not left waiting', async () => {
  services.answer('POST /api/v1/chat/history', () => refusal('Full', 507));
  const started = services.chat.getState().startTask('any', { projectId: PROJECT, question: 'Hi' });
  await expect(started).rejects.toThrow('Full');
  expect(services.task()).toMatchObject({ status: 'finished', isPending: false });
  expect(services.streams).toHaveLength(0);
});

// The first request for the user's key fails like a broken connection and the second succeeds. One
// second must be enough for the new attempt, and the run must be requested once.
test('a task begins although the cloud was away for a moment', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let hasBeenAway = false;
  services.answer('GET /api/v1/user/key', () => {
    if (hasBeenAway) return { value: 'key' };
    hasBeenAway = true;
    throw new TypeError('Failed to fetch');
  });
  try {
    const started = services.chat
      .getState()
      .startTask('any', { projectId: PROJECT, question: 'Hi' });
    // Lets the first attempt fail before the clock is moved, so that the timer for the next
    // attempt exists by then.
    await settle();
    await vi.advanceTimersByTimeAsync(1000);
    await started;
  } finally {
    vi.useRealTimers();
  }
  await settle();
  expect(services.streams.filter(({ path }) => path === '/chat')).toHaveLength(1);
});

// The start waits for the user's key when the task is ended. Once the key arrives, the start has
// to notice the end and stop before it opens a stream.
test('a task that was ended while it was starting is not sent', async () => {
  const key = heldAnswer();
  services.answer('GET /api/v1/user/key', () => key.promise);
  const started = services.chat.getState().startTask('any', { projectId: PROJECT, question: 'Hi' });
  await settle();
  services.chat.getState().endTask(String(services.chat.getState().activeTaskId));
  key.give({ value: 'key' });
  await started;
  expect(services.streams).toHaveLength(0);
});

// A broken connection and a proper close mean different things: after the first the page asks
// again, after the second there is nothing more to come, and a task without an answer has failed.
test('a lost stream is opened again, and one that closes without an answer ends the task', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const stream = await start();
    await stream.lose();
    // Still just the user's question: the loss itself adds no message, because the page is going
    // to try again.
    expect(services.task().messages).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1000);
    await settle();
    expect(services.streams.filter(({ path }) => path === '/chat')).toHaveLength(2);
  } finally {
    vi.useRealTimers();
  }
  await services.lastStream().close();
  expect(services.task()).toMatchObject({ status: 'finished', isPending: false });
  expect(services.task().messages.at(-1)?.isFailure).toBe(true);
});

// After the loss the page has to learn whether the backend knows the run. The first question
// fails, so it is not yet known, and a new POST /chat at this point could begin the run twice.
test('a run that the backend has already begun is not requested again after an outage', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const stream = await start();
    services.answer('GET /runs', () => {
      if (services.requestsTo('GET /runs').length === 1) throw new TypeError('Failed to fetch');
      return { runs: [{ run_id: services.chat.getState().activeTaskId ?? '', status: 'running' }] };
    });
    await stream.lose();
    // Moves the clock in three steps and lets the requests finish in between, because a later
    // timer may be set only after an answer.
    for (let second = 0; second < 3; second += 1) {
      await vi.advanceTimersByTimeAsync(1000);
      await settle();
    }
  } finally {
    vi.useRealTimers();
  }
  expect(services.requestsTo('POST /chat')).toHaveLength(1);
  expect(services.task().status).not.toBe('finished');
});

// Without the session or the task the page can no longer look up that the run had finished. The
// lost stream must still not be taken for one that has to be opened again, however it was removed.
test.each([
  ['session', () => getProjectStore().removeProject(PROJECT)],
  ['task', () => services.chat.getState().removeTask(services.chat.getState().activeTaskId ?? '')],
])('after its %s was removed, a finished task is not requested again', async (_, remove) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const stream = await start();
    await stream.send('end', 'Done');
    remove();
    await stream.lose();
    await vi.advanceTimersByTimeAsync(3000);
    await settle();
  } finally {
    vi.useRealTimers();
  }
  expect(services.requestsTo('POST /chat')).toHaveLength(1);
});

// At first the task stays pending, since the backend may still come back. Within 62 seconds the
// page has to give up and end it as a failure.
test('a backend that stays away does not keep a task that never began', async () => {
  services.answer('POST /chat', () => Promise.reject(new TypeError('Failed to fetch')));
  // The date is faked too, so that a limit measured by the clock passes together with the timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    const { startTask } = services.chat.getState();
    await startTask('any', { projectId: PROJECT, question: QUESTION });
    await settle();
    expect(services.task().isPending).toBe(true);
    await vi.advanceTimersByTimeAsync(62_000);
  } finally {
    vi.useRealTimers();
  }
  expect(services.task()).toMatchObject({ status: 'finished', isPending: false });
  expect(services.task().messages.at(-1)?.isFailure).toBe(true);
});

// Here the backend did answer, with 502, and just the text speaks of a connection. If the words
// decided, the page would go on trying and the user would not see the reason.
test('a refusal that mentions a failed connection is shown, and the run is not requested again', async () => {
  services.answer('POST /chat', () => refusal('connect ECONNREFUSED 10.0.0.1:443', 502));
  await services.chat.getState().startTask('any', { projectId: PROJECT, question: QUESTION });
  await settle();
  expect(services.task().status).toBe('finished');
  expect(texts().at(-1)).toContain('ECONNREFUSED');
});

// The run had begun when its stream broke. The new request is refused because the user has to
// resume the run first, so the task ends with that request instead of asking again and again.
test('a run that the backend lost waits for the user to resume it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const stream = await start({ sessionMode: 'single-agent' });
    await stream.send('todo_state', { todos: [] });
    const detail = { code: 'continuation_resume_required', message: 'Resume it' };
    services.answer('POST /chat', () => refusal(detail, 409));
    await stream.lose();
    await vi.advanceTimersByTimeAsync(1000);
    await settle();
  } finally {
    vi.useRealTimers();
  }
  expect(services.task().status).toBe('finished');
  expect(texts().at(-1)).toBe('agent: Input required: Resume it');
});

// Mixes messages that have the wrong shape, can't be parsed or name an unknown step with those of
// a normal run. The run must reach its end through the one stream that it opened.
test('foreign and broken messages leave the run alone', async () => {
  const stream = await start();
  const id = String(services.chat.getState().activeTaskId);
  await stream.send('confirmed', { question: QUESTION });
  await stream.write('data: [1, null]\n\n');
  await stream.send('to_sub_tasks', { sub_tasks: 'none' });
  await stream.send('todo_state', null);
  // An unknown step whose name is also a property of every object. A careless lookup would find a
  // function there; the step must be shown with its content instead.
  await stream.send('constructor', { content: 'New kind of step' });
  await stream.write('data: {broken\n\n');
  await stream.send('end', null);
  expect(services.streams.filter(({ path }) => path === '/chat')).toHaveLength(1);
  expect(services.task().messages[0]?.content).toMatch(/^\*\*System error\*\*/);
  expect(texts(id)).toContain('agent: constructor: New kind of step');
  expect(services.task(id).status).toBe('finished');
});

// The second start brings neither a question nor files, so both have to come from the task itself.
test('an interrupted run goes on in its own task, with its first message', async () => {
  const chat = services.chat.getState();
  const attaches = [{ fileName: 'a.txt', filePath: '/a.txt' }];
  const run = { projectId: PROJECT, preserveTaskId: true };
  await chat.startTask('run-1', { ...run, question: 'Old question', attaches });
  await settle();
  chat.endTask('run-1');
  await chat.startTask('run-1', { ...run, skipHistoryCreate: true, resumeRequestId: 'resume-1' });
  // The same resume id goes to the request that resumes the run and to the one that opens the
  // chat.
  expect(services.requestsTo('POST /runs/run-1/resume')[0]?.body?.request_id).toBe('resume-1');
  expect(services.requestsTo('POST /chat')[1]?.body).toMatchObject({
    task_id: 'run-1',
    question: 'Old question',
    attaches: ['/a.txt'],
    resume_request_id: 'resume-1',
  });
  // skipHistoryCreate keeps the resumed task from getting a second record.
  expect(services.requestsTo('POST /api/v1/chat/history')).toHaveLength(1);
});

// A run can give several reasons to report that it has begun or ended. The automation must hear of
// each once, even if the cloud is away when the first outcome is reported.
test('an automation is told once that its run has begun, and once that it has ended', async () => {
  reportExecutionsToCloud();
  const told: unknown[] = [];
  // Notes a status when the cloud accepts it. While the refusal below is in place nothing is
  // noted, so `told` shows what has really arrived.
  const take = ({ body }: SentRequest) => {
    told.push(body?.status);
    return {};
  };
  services.answer('PUT /api/v1/execution/exec-1', take);
  const stream = await start({ executionId: 'exec-1' });
  const id = String(services.chat.getState().activeTaskId);
  await reportExecutionStatus(taskWith(id), 'running');
  services.answer('PUT /api/v1/execution/exec-1', () => refusal('Away', 503));
  await stream.send('wait_confirm', { content: 'Done' });
  services.answer('PUT /api/v1/execution/exec-1', take);
  await stream.send('end', { message: 'Done' });
  // The run has already been reported as completed. A later 'failed' must not replace that, not
  // even when the outbox sends what is left.
  await reportExecutionStatus(taskWith(id), 'failed');
  startOutbox();
  await settle();
  expect(told).toEqual(['running', 'completed']);
});

// afterEnd recognises the stopped run by its summary and reports 'cancelled' instead of
// 'completed'. The last status is checked, because the start of the run may have been reported
// before it.
test('an automation is told when the user has stopped its run', async () => {
  const told: string[] = [];
  const stopHearing = onRunReport(
    'executionChanged',
    ({ change }) => void told.push(change.status),
  );
  const stream = await start({ executionId: 'exec-2' });
  await stream.send('end', { message: '<summary>Task stopped</summary>The task was stopped.' });
  await settle();
  expect(told.at(-1)).toBe('cancelled');
  stopHearing();
});

/**
 * Fails with the missing id, so that the reports in the test above get a recorded task and not
 * undefined.
 */
function taskWith(id: string) {
  const task = findRecorded(id);
  if (!task) throw new Error(`No task ${id}`);
  return task;
}
