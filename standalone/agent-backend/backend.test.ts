/*
 * Starts a backend on a temporary folder for each test and talks to it over HTTP with the page's
 * headers. `send` makes one JSON exchange, while `open` keeps an event stream and reads it message
 * by message, so that a test can act between two steps of a run. Some tests script the run's steps
 * through /__control/run, which must happen before the chat is opened; the others let commands
 * quoted in the question drive it. Closing the backend and calling `start` again on the same
 * folder plays a restart, after which only what was stored on disk can be found.
 */
import { existsSync } from 'node:fs';
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ChatRunRequest, FollowUpRequest } from '#api/backend.ts';
import type { ChatStep, RunEvent } from '#api/run-stream.ts';
import { pack } from '#documents/testing.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import type { StoredRun } from './runs/run-store.ts';
import { type BackendInProcess, startBackend } from './trial-tasks/backend-in-process.ts';
import { PAGE_HEADERS } from './trial-tasks/backend-process.ts';
import { plainRequest } from './trial-tasks/plain-request.ts';

/**
 * The helpers read both variables at each call, so they follow a restart, and the clean-up follows
 * a test that moves the folder.
 */
let folder: string;
let backend: BackendInProcess;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-backend-'));
  await start();
});
afterEach(async () => {
  backend.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function start(): Promise<void> {
  backend = await startBackend(folder, { isControlled: true });
}

/**
 * An answer with status 204 has no body to parse and yields an empty object. Any other answer must
 * be JSON, even a refusal, or the call rejects.
 */
async function send(method: string, path: string, body?: unknown, headers?: object) {
  const response = await fetch(backend.address + path, {
    method,
    headers: { ...PAGE_HEADERS, ...headers },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  return { status: response.status, body: response.status === 204 ? {} : await response.json() };
}

/**
 * `next` and `until` consume the same stream: what one has returned, the other doesn't see again.
 * After `until('end')`, for example, the next read gives whatever followed `end`.
 */
interface Opened {
  status: number;
  /** Returns the next message's step and data. */
  next(): Promise<{ event: string; data: ChatStep & RunEvent }>;
  /** Reads up to this step, and returns everything before it, too. */
  until(step: string): Promise<ChatStep[]>;
  /**
   * Drops the connection only. The run goes on in the backend, which is what lets a page reconnect
   * to it.
   */
  close(): void;
}

/**
 * A body makes it a POST that starts or joins a chat. The promise resolves when the headers have
 * arrived, so a test can check the status of a refusal without reading any step.
 */
async function open(path: string, body?: unknown, headers?: object): Promise<Opened> {
  const closing = new AbortController();
  const response = await fetch(backend.address + path, {
    method: body ? 'POST' : 'GET',
    headers: { ...PAGE_HEADERS, ...headers },
    body: body ? JSON.stringify(body) : undefined,
    signal: closing.signal,
  });
  // The decoder stream keeps a character whole when its bytes arrive in two chunks.
  const reader = response.body?.pipeThrough(new TextDecoderStream()).getReader();
  // Holds what was received but not yet read. It outlives each call because one chunk can carry
  // several messages, or only part of one.
  let text = '';
  async function next() {
    for (;;) {
      const message = await nextMessage();
      // Comments have no data.
      if (message.data) return { ...message, data: JSON.parse(message.data) };
    }
  }
  async function nextMessage() {
    while (!text.includes('\n\n')) {
      const { value, done } = (await reader?.read()) ?? { done: true };
      // Tests that expect a stream to be ended by the backend match the word "ended" in this
      // message.
      if (done) throw new Error('The stream has ended');
      text += value;
    }
    const end = text.indexOf('\n\n');
    const fields = text
      .slice(0, end)
      .split('\n')
      .map((line) => {
        // Only the first ': ' separates name and value, and the rest is joined again. `data:
        // {"a":"b: c"}` splits into three parts and still yields the whole JSON text.
        const [name = '', ...rest] = line.split(': ');
        return [name, rest.join(': ')];
      });
    // The 2 skips the blank line that ends a message. Whatever follows it stays for the next call.
    text = text.slice(end + 2);
    return Object.fromEntries(fields);
  }
  return {
    status: response.status,
    next,
    // The awaited step is included as the last element. If the stream ends first, the error from
    // `next` rejects this promise too, and if the step simply doesn't come, the call waits until
    // the test times out.
    async until(step) {
      const steps: ChatStep[] = [];
      for (;;) {
        const { data } = await next();
        steps.push(data);
        if (data.step === step) return steps;
      }
    },
    close: () => closing.abort(),
  };
}

/**
 * The changes win over these defaults, but related ids aren't adjusted: changing only run_id
 * leaves task_id at t1. The two quoted commands give a team one file each to make, tea.txt and
 * coffee.txt.
 */
function request(change: Partial<ChatRunRequest> = {}): ChatRunRequest {
  return plainRequest({
    project_id: 'p1',
    task_id: 't1',
    run_id: 't1',
    question: 'Run `echo tea > tea.txt` and run `echo coffee > coffee.txt`',
    api_key: 'sk-secret',
    ...change,
  });
}

/**
 * Takes the first step of that name. A missing step gives undefined despite the type, so
 * destructuring the result fails the test at that point.
 */
function dataOf<Name extends ChatStep['step']>(steps: ChatStep[], name: Name) {
  return steps.find((one) => one.step === name)?.data as Extract<ChatStep, { step: Name }>['data'];
}

/** Approves the agents' next request. */
async function allow(chat: Opened): Promise<string> {
  // Consumes the stream up to the request. The step itself names the run and the interaction that
  // the decision must be sent to, and its question goes back to the caller, who can check which
  // command was approved.
  const { question, run_id, interaction_id } = dataOf(await chat.until('ask'), 'ask');
  const decision = { decision_request_id: 'd1', decision: { decision: 'approved', scope: 'once' } };
  await send('POST', `/runs/${run_id}/interactions/${interaction_id}/decisions`, decision);
  return question;
}

test('a team carries out the plan that the user approved, and its files are listed', async () => {
  const chat = await open('/chat', request());
  const planned = await chat.until('to_sub_tasks');
  const { sub_tasks } = dataOf(planned, 'to_sub_tasks');
  // Keeps only the last subtask and edits it. Both places in `echo coffee > coffee.txt` must
  // change, giving `echo cocoa > cocoa.txt`, so the later checks can tell the edited plan from the
  // proposed one.
  const changed = sub_tasks
    .slice(-1)
    .map((one) => ({ ...one, content: one.content.replaceAll('coffee', 'cocoa') }));
  await send('PUT', '/task/p1', { task: changed });
  await send('POST', '/task/p1/start', {});
  expect(await allow(chat)).toContain('echo cocoa > cocoa.txt');

  const worked = await chat.until('end');
  // One subtask was left in the approved plan, so one state is reported. Two would mean that the
  // dropped subtask had run as well.
  expect(worked.filter(({ step }) => step === 'task_state')).toHaveLength(1);
  const { artifacts } = dataOf(worked, 'artifact_manifest');
  expect(artifacts).toMatchObject([{ filename: 'cocoa.txt', changeType: 'generated' }]);
  expect(JSON.stringify(dataOf(worked, 'end'))).toContain('No model was used');
  const user = 'project_id=p1&email=ann@example.test';
  expect((await send('GET', `/files?${user}`)).body).toMatchObject([{ size: artifacts[0]?.size }]);

  // The next message has its own request. Its steps arrive in the open stream.
  await send('POST', '/chat/p1', { question: 'Which one?', task_id: 't2', attaches: [] });
  // These must be the very first steps after `end`; anything sent between them would shift the
  // pair and fail the comparison.
  const [switched, confirmed] = await chat.until('confirmed');
  expect([switched?.step, confirmed?.data]).toEqual(['new_task_state', { question: 'Which one?' }]);
  chat.close();
  // The key isn't stored anywhere.
  for (const file of ['records', 'runs/t1.jsonl']) {
    expect(await readFile(join(folder, 'home/backend', file), 'utf8')).not.toContain('sk-secret');
  }
});

test("a page that reconnects gets all steps from the first, and the run isn't started again", async () => {
  // The pause before the second notice gives the page time to leave while the run is still at
  // work, so the second connection has to combine steps already sent with steps still to come.
  const steps = [
    { step: 'confirmed', data: { question: 'q' } },
    { step: 'notice', data: { process_task_id: '', notice: 'one' } },
    { step: 'notice', data: { process_task_id: '', notice: 'two' }, afterMs: 50 },
    { step: 'end', data: { message: 'done' } },
  ];
  await send('POST', '/__control/run', { steps });
  const first = await open('/chat', request());
  await first.until('confirmed');
  first.close();
  const again = await open('/chat', request());
  // `afterMs` belongs to the script and isn't part of what the page receives, so it is left out of
  // the comparison.
  expect(await again.until('end')).toEqual(steps.map(({ step, data }) => ({ step, data })));
  again.close();
  // Both chats named run t1. A second entry would mean that reconnecting had started another run.
  expect((await send('GET', '/runs?project_id=p1')).body.runs).toHaveLength(1);
});

test('an interrupted run is listed as such and can be resumed', async () => {
  const end = { steps: [{ step: 'end', data: { message: 'done' } }] };
  await send('POST', '/__control/run', end);
  await (await open('/chat', request())).until('end');
  // The run waits for a skip that isn't sent, so it is certain to be unfinished when the backend
  // closes.
  await send('POST', '/__control/run', { steps: [{ waitFor: 'skip' }] });
  const cut = await open('/chat', request({ run_id: 't9', project_id: 'p9' }));
  backend.close();
  cut.close();
  await start();

  // The status parameter is repeated to ask for either state. The run must come back as one entry
  // still at its first attempt, since a restart alone doesn't begin another.
  const listed = await send('GET', '/runs?project_id=p9&status=interrupted&status=running');
  expect(listed.body.runs).toMatchObject([{ run_id: 't9', latest_attempt: { attempt_number: 1 } }]);
  expect(await send('GET', '/runs?project_id=p1')).toMatchObject({
    body: { runs: [{ status: 'completed' }] },
  });
  const body = request({ run_id: 't9', project_id: 'p9', session_mode: 'single-agent' });
  // Opening the chat again isn't enough to continue an interrupted run. It is refused with 409
  // until a resume has been requested and the chat names that request, here `r`.
  expect((await open('/chat', body)).status).toBe(409);
  await send('POST', '/runs/t9/resume', { request_id: 'r', reason: 'explicit_resume' });
  // The new script replaces the one that waits, so the second attempt can reach its end.
  await send('POST', '/__control/run', end);
  const resumed = await open('/chat', { ...body, resume_request_id: 'r' });
  await resumed.until('end');
  resumed.close();
  expect((await send('GET', '/runs?project_id=p9')).body.runs).toMatchObject([
    { status: 'completed', latest_attempt: { attempt_number: 2 } },
  ]);
  await send('DELETE', '/chat/p9');
  // The resume request that worked before is refused once its session has been deleted, so a late
  // page can't bring the run back.
  expect((await open('/chat', { ...body, resume_request_id: 'r' })).status).toBe(409);
});

test("an account's agents stop when it leaves, and only they; they go on when it returns", async () => {
  // The first command writes its file at once and then sleeps for a minute, so there is ample time
  // to interrupt it after it has taken visible effect but before it has finished.
  const question = 'Run `echo tea > tea.txt; sleep 60` and run `echo tea`';
  const space_root_path = await mkdtemp(join(folder, 'work-'));
  // The body carries the account as the number 1 and the header as the string '1'. Both must lead
  // to the same account, because ids are compared as strings.
  const anns = request({ user_id: 1, session_mode: 'single-agent', question, space_root_path });
  const chat = await open('/chat', anns);
  await allow(chat);
  await open('/chat', request({ user_id: 2, project_id: 'p2', run_id: 't2' }));
  const listed = async (account: string) => {
    const { runs } = (await send('GET', '/runs', undefined, { 'X-User-ID': account })).body;
    return runs.map(({ run_id, status }: StoredRun) => [run_id, status]);
  };
  // The file proves that the command is under way. Interrupting earlier could stop the run before
  // the command had started.
  await expect.poll(() => readdir(space_root_path)).toEqual(['tea.txt']);
  await send('POST', '/runs/interrupt', undefined, { 'X-User-ID': '1' });
  await expect.poll(() => listed('1')).toEqual([['t1', 'interrupted']]);
  // The other account's run must still be at work, or the interruption has reached too far.
  expect(await listed('2')).toEqual([['t2', 'running']]);

  await send('POST', '/runs/t1/resume', { request_id: 'r', reason: 'explicit_resume' });
  // Nobody approves anything after this, so the run could not end if the interrupted command were
  // put to the user a second time.
  const resumed = await open('/chat', { ...anns, resume_request_id: 'r' });
  const ended = await resumed.until('end');
  // The file was written during the first attempt, yet the manifest of the second one still has to
  // list it.
  expect(dataOf(ended, 'artifact_manifest').artifacts).toMatchObject([{ filename: 'tea.txt' }]);
  const end = JSON.stringify(dataOf(ended, 'end'));
  // The agent is told that the outcome of the cut command is unknown, and the run then goes on to
  // the second command, whose output is `tea`.
  expect(end).toContain('Interrupted: it may or may not have taken effect');
  expect(end).toContain('tea');

  await send('POST', '/runs/interrupt', undefined, { 'X-User-ID': '2' });
  await expect.poll(() => listed('2')).toEqual([['t2', 'interrupted']]);
  // An interrupted run isn't final: it can still be cancelled instead of resumed.
  await send('POST', '/runs/t2/cancel');
  expect(await listed('2')).toEqual([['t2', 'cancelled']]);
});

test.runIf(process.platform === 'linux')(
  'what finished tasks have left running ends when their user logs out',
  async () => {
    // Sending its output elsewhere keeps the background process from holding the command's pipes
    // open, so the command can finish while the sleep goes on. `$!` is the id of that process.
    const question = 'Run `sleep 300 > /dev/null 2>&1 & echo $! > id.txt`';
    const space_root_path = await mkdtemp(join(folder, 'work-'));
    const anns = { user_id: 1, session_mode: 'single-agent', question, space_root_path } as const;
    const chat = await open('/chat', request(anns));
    await allow(chat);
    await chat.until('end');
    const id = (await readFile(join(space_root_path, 'id.txt'), 'utf8')).trim();
    // A process that has ended but hasn't been collected by its parent keeps its entry in /proc,
    // but its `cwd` link no longer resolves. Checking the link therefore counts such a process as
    // gone.
    const isRunning = () => existsSync(`/proc/${id}/cwd`);
    // The end of the task alone must not end the process. Without this check, the last one would
    // also pass for a process that had died early.
    expect(isRunning()).toBe(true);
    await send('POST', '/runs/interrupt', undefined, { 'X-User-ID': '1' });
    await expect.poll(isRunning).toBe(false);
  },
);

test("a run whose result the user has seen isn't repeated after a crash", async () => {
  // The wait after `end` holds the run in the gap between showing its result and being recorded as
  // complete, which is where the backend is then closed.
  const steps = [{ step: 'end', data: { message: 'done' } }, { waitFor: 'skip' }];
  await send('POST', '/__control/run', { steps });
  const chat = await open('/chat', request());
  await chat.until('end');
  backend.close();
  chat.close();
  await start();
  expect((await send('GET', '/runs')).body.runs).toMatchObject([{ status: 'completed' }]);
  const { events } = (await send('GET', '/runs/t1/events')).body;
  // The restart also has to close the journal, so that its last event agrees with the listed
  // status.
  expect(events.at(-1)).toMatchObject({ event_type: 'run.completed' });
});

test("a question takes one answer, which the run's recording tells", async () => {
  const ask = { agent: 'a', run_id: 't1', interaction_id: 'i', question: 'Which tea?', version: 1 };
  await send('POST', '/__control/run', {
    steps: [{ step: 'ask', data: ask }, { waitFor: 'human-reply' }, { step: 'end', data: 'done' }],
  });
  let recording: { steps: ChatStep[] } | undefined;
  // Plays the server that receives the recording. It answers every request with an empty object
  // and keeps the latest body sent to /chat/steps.
  const cloud = createServer(async (sent, response) => {
    const body = await json(sent);
    if (sent.url === '/chat/steps') recording = body as typeof recording;
    response.end('{}');
  });
  onTestFinished(() => void cloud.close());
  const server_url = `http://127.0.0.1:${await listenOnLoopback(cloud)}`;
  const chat = await open('/chat', request({ server_url }), { Authorization: 'Bearer ann' });
  await chat.until('ask');
  // Each answer carries the same request id, so the id alone can't decide. 'Green' sent twice
  // counts as a repetition and succeeds, while 'Black' under that id is turned down.
  const answer = (reply: string) =>
    send('POST', '/chat/p1/human-reply', {
      agent: 'a',
      reply,
      interaction_id: 'i',
      decision_request_id: 'desktop-reply:i',
    });
  expect((await answer('Green')).body).toEqual({ code: 0 });
  // The same request, repeated by the browser, and another tab's.
  expect((await answer('Green')).body).toEqual({ code: 0 });
  expect((await answer('Black')).body).toMatchObject({
    code: 1,
    text: 'This question was answered elsewhere.',
  });
  await chat.until('end');
  chat.close();
  // The recording arrives in a request of its own, so it is polled for. The array must have
  // exactly these three steps, with the single accepted reply between the question and the end.
  await expect
    .poll(() => recording?.steps)
    .toMatchObject([
      { step: 'ask', data: { question: 'Which tea?' } },
      { step: 'human_reply', data: { interaction_id: 'i', reply: 'Green' } },
      { step: 'end' },
    ]);
});

test('the user answers and stops the task at work, although another message waits behind it', async () => {
  const ask = { agent: 'a', run_id: 't1', interaction_id: 'i', question: 'Which tea?', version: 1 };
  // After the reply the script waits again, so the task is still at work when it is told to stop.
  const steps = [{ step: 'ask', data: ask }, { waitFor: 'human-reply' }, { waitFor: 'skip' }];
  await send('POST', '/__control/run', { steps });
  const chat = await open('/chat', request());
  await chat.until('ask');
  // Two browsers may send their next messages at the same moment.
  await send('POST', '/chat/p1', { question: 'And then?', task_id: 't2' });
  const answer = { agent: 'a', reply: 'Green', interaction_id: 'i', decision_request_id: 'r' };
  expect((await send('POST', '/chat/p1/human-reply', answer)).body).toEqual({ code: 0 });
  await send('POST', '/chat/p1/skip-task', { task_id: 't1' });
  // This step shows that the stopped task has made way for the waiting message.
  await chat.until('new_task_state');
  chat.close();
  // Repeating the accepted answer still succeeds after its task is over, so a late retry doesn't
  // show the user an error.
  expect((await send('POST', '/chat/p1/human-reply', answer)).body).toEqual({ code: 0 });
});

test('a script that is always allowed runs unasked in the Space, until it or the approval mode changes', async () => {
  const root = join(folder, 'work');
  await mkdir(root);
  const script = join(root, 'count.sh');
  // Each run appends to times.txt, which the command also names. The approval must survive that
  // change, and lapse only when the script itself is different.
  await writeFile(script, 'date +%N >> times.txt');
  let tasks = 0;
  /** Returns whether the user is asked. They always say the same. */
  async function asks(change: Partial<ChatRunRequest> = {}): Promise<boolean> {
    // A new id for each call makes it a run of its own. With a used one, the chat would join the
    // earlier run and replay its steps.
    const id = `t${++tasks}`;
    const chat = await open(
      '/chat',
      request({
        ...{ project_id: id, task_id: id, run_id: id, session_mode: 'single-agent' },
        ...{ question: 'Run `sh count.sh times.txt`', space_id: 's1', space_root_path: root },
        ...change,
      }),
    );
    // Turns the end of the run into `false`, so that the loop below can tell it from the `true` of
    // its timer.
    const ended = chat.until('end').then(() => false);
    for (;;) {
      // Whether a question will come isn't known beforehand, and waiting for an `ask` step would
      // hang when none does. So pending interactions are polled until one appears or the run ends.
      const { interactions } = (await send('GET', `/runs/${id}/interactions?status=pending`)).body;
      const [ask] = interactions ?? [];
      if (ask) {
        const decision = { decision: 'approved', scope: 'space' };
        const path = `/runs/${id}/interactions/${ask.interaction_id}/decisions`;
        await send('POST', path, { decision_request_id: 'd', decision });
        await ended;
        return true;
      }
      // Waits for at most 20 ms. If the timer wins, the race gives `true` and the loop looks
      // again; only the end of the run gives `false`.
      if ((await Promise.race([ended, sleep(20, true)])) === false) return false;
    }
  }
  expect(await asks()).toBe(true);
  expect(await asks()).toBe(false);
  // The approval belongs to one Space and one user: the same script is asked about again in
  // another Space, and for another email address in the same Space.
  expect(await asks({ space_id: 's2' })).toBe(true);
  expect(await asks({ email: 'bob@example.test' })).toBe(true);
  backend.close();
  await start();
  // The approval has to be read back from disk here, as the backend that received it is gone.
  expect(await asks()).toBe(false);
  // The path and the command stay the same and only the content differs, which must be enough to
  // ask again. The new content is then approved in its turn.
  await writeFile(script, 'date');
  expect(await asks()).toBe(true);
  expect(await asks()).toBe(false);
  // The script was approved just before, so the question after this change can only come from the
  // new mode. The expected revision is 0 because the Space's profile hasn't been changed yet.
  const mode = { profile_name: 'auto_reviewer', expected_revision: 0 };
  expect((await send('PUT', '/spaces/s1/permission-profile', mode)).status).toBe(200);
  expect(await asks()).toBe(true);
});

test('agents ask before they run a command, and each answer counts once', async () => {
  const question = 'Please run `echo hello > made.txt` in there';
  const space_root_path = join(folder, 'work');
  await mkdir(space_root_path);
  // The file exists beforehand, so the manifest must call it modified and not generated.
  await writeFile(join(space_root_path, 'made.txt'), 'HELLO\n');
  const chat = await open(
    '/chat',
    request({ session_mode: 'single-agent', question, space_root_path }),
  );
  const ask = dataOf(await chat.until('ask'), 'ask');
  const path = `/runs/t1/interactions/${ask.interaction_id}/decisions`;
  const decision = { decision_request_id: 'd1', decision: { decision: 'approved', scope: 'once' } };
  expect(
    (await send('GET', '/runs/t1/interactions?status=pending')).body.interactions,
  ).toHaveLength(1);
  const unknown = path.replace(`${ask.interaction_id}`, 'unknown');
  expect((await send('POST', unknown, decision)).status).toBe(409);
  // The pause keeps the run from going on once it is approved. Otherwise further events could
  // follow `approval.decided`, and the check of the last event would depend on timing.
  await send('PUT', '/task/p1/take-control', { action: 'pause' });
  expect((await send('POST', path, decision)).status).toBe(204);
  // The same request id is taken as a repetition and succeeds again. The next line sends the same
  // decision under a new id, which counts as a second answer and gets 409.
  expect((await send('POST', path, decision)).status).toBe(204);
  expect((await send('POST', path, { ...decision, decision_request_id: 'd2' })).status).toBe(409);
  const { events } = (await send('GET', '/runs/t1/events')).body;
  expect(events.at(-1).event_type).toBe('approval.decided');
  await send('PUT', '/task/p1/take-control', { action: 'resume' });
  const steps = await chat.until('artifact_manifest');
  const { artifacts } = dataOf(steps, 'artifact_manifest');
  expect(artifacts).toMatchObject([{ filename: 'made.txt', changeType: 'modified' }]);
  // The call id pairs the start of a tool with its end. One command ran, so the first step of each
  // kind belongs to the same call.
  const { tool_call_id } = dataOf(steps, 'activate_toolkit');
  expect(tool_call_id).toBeTruthy();
  expect(dataOf(steps, 'deactivate_toolkit')).toMatchObject({ tool_call_id });
  chat.close();
});

// The second and third questions contain a command that the user only asks about or forbids, so
// finding one in backticks must not be enough to run it.
test.each(['Compare three note apps', 'What does `rm -rf notes` do?', "Don't run `rm -rf notes`"])(
  'without a model "%s" ends with how to choose one, and nothing is done',
  async (question) => {
    const chat = await open('/chat', request({ question, session_mode: 'single-agent' }));
    const steps = await chat.until('error');
    // The list is exact: a request for approval or any tool step between the two would fail it.
    expect(steps.map(({ step }) => step)).toEqual(['confirmed', 'error']);
    expect(dataOf(steps, 'error')).toMatchObject({
      message: expect.stringContaining('needs a model'),
    });
    chat.close();
    await expect.poll(async () => (await send('GET', '/runs')).body.runs[0].status).toBe('failed');
  },
);

test('the user can stop a run at any time, even while it waits', async () => {
  const chat = await open('/chat', request());
  await chat.until('to_sub_tasks');
  // Names a task that isn't at work. The request must have no effect, as a late click could
  // otherwise stop the task that came after.
  await send('POST', '/chat/p1/skip-task', { task_id: 'before' });
  expect((await send('GET', '/chat/p1/status')).body.status).toBe('running');
  await send('POST', '/chat/p1/skip-task', { task_id: 't1' });
  expect(JSON.stringify(dataOf(await chat.until('end'), 'end'))).toContain('Task stopped');
  // Stopping the task leaves the session in place, and its stream stays open too. Only the
  // deletion below ends the stream.
  await expect
    .poll(async () => (await send('GET', '/chat/p1/status')).body)
    .toEqual({ has_lock: true, status: 'done' });
  await send('DELETE', '/chat/p1');
  await expect(chat.next()).rejects.toThrow('ended');
});

test('deleting a session stops its agents', async () => {
  const step = { step: 'notice', data: { notice: 'At work' }, afterMs: 5 };
  // 10,000 notices with 5 ms before each take at least 50 seconds, so the run can't finish by
  // itself while the test looks at it.
  await send('POST', '/__control/run', { steps: [step], repeat: 10_000 });
  const chat = await open('/chat', request());
  await chat.until('notice');
  await send('DELETE', '/chat/p1');
  await expect.poll(async () => (await send('GET', '/runs')).body.runs[0].status).toBe('cancelled');
});

test('deleting a session stops a task even if another one is waiting for it', async () => {
  const step = { step: 'notice', data: { notice: 'At work' }, afterMs: 5 };
  await send('POST', '/__control/run', { steps: [step], repeat: 10_000 });
  const chat = await open('/chat', request());
  await chat.until('notice');
  // The test moves the clock, so the real one has to be put back even if a check fails.
  onTestFinished(() => void vi.useRealTimers());
  for (const request_id of ['t2', 't3', 't4']) {
    await send('POST', '/projects/p1/follow-ups', { request_id, content: 'And then?' });
    // Waiting messages never expire.
    vi.setSystemTime(Date.now() + 30 * 24 * 3_600_000);
  }
  // Moves the last message to the front and leaves the others in their order: t2, t3, t4 becomes
  // t4, t2, t3.
  await send('POST', '/projects/p1/follow-ups/t4/send-now');
  const { items } = (await send('GET', '/projects/p1/follow-ups')).body;
  expect(items.map((one: FollowUpRequest) => one.request_id)).toEqual(['t4', 't2', 't3']);
  await send('POST', '/chat/p1', { question: 'And then?', task_id: 't2', attaches: [] });
  // The message has just been handed to the chat as task t2, so removing it from the waiting list
  // comes too late, and the answer says so.
  expect((await send('DELETE', '/projects/p1/follow-ups/t2')).body.status).toBe('admitted');
  await send('DELETE', '/chat/p1');
  const statuses = async () =>
    (await send('GET', '/runs')).body.runs.map(({ status }: { status: string }) => status);
  // The two runs are t1, which was at work, and t2, which was admitted behind it. The messages
  // that were still waiting have no runs to cancel.
  await expect.poll(statuses).toEqual(['cancelled', 'cancelled']);
});

/**
 * No content type is given because fetch derives it from the form, including the boundary between
 * its parts. The returned id is used by the tests as the path of the stored file.
 */
async function upload(name: string, account?: string): Promise<string> {
  const form = new FormData();
  form.append('file', new File(['Tea'], name));
  const response = await fetch(`${backend.address}/files`, {
    method: 'POST',
    headers: { ...PAGE_HEADERS, ...(account && { 'X-User-ID': account }) },
    body: form,
  });
  return (await response.json()).file_id;
}

test('removed attachments are deleted, unless a message has them or they are elsewhere', async () => {
  const own = join(folder, 'own.txt');
  await writeFile(own, 'Mine');
  const [sent = '', next = '', waiting = '', removed = ''] = await Promise.all(
    ['a', 'b', 'c', 'd'].map((name) => upload(name)),
  );
  // Uploaded by another account, so the request below must not be able to delete it.
  const foreign = await upload('e', '8');
  const chat = await open('/chat', request({ attaches: [sent] }));
  await chat.until('confirmed');
  await send('POST', '/chat/p1', { question: 'Next', task_id: 't3', attaches: [next] });
  const message = { request_id: 't2', content: 'Wait', attachment_paths: [waiting] };
  await send('POST', '/projects/p1/follow-ups', message);

  // One path for each reason to keep a file: the user's own, attached to the running message, to
  // the next one and to a waiting one, and another account's. Only the last two entries may
  // disappear.
  const paths = [own, sent, next, waiting, foreign, dirname(removed), removed];
  // Files that must stay are passed over without an error, so the status doesn't tell what was
  // deleted. The next request finds that out.
  expect((await send('DELETE', '/files', { paths })).status).toBe(204);
  // The folder around the removed upload is gone too, while the other uploads remain, so the
  // folder was not shared with them.
  expect((await send('POST', '/files/missing', { paths })).body).toEqual({
    paths: [dirname(removed), removed],
  });
  chat.close();
});

test('nothing that was said in a deleted Space stays behind', async () => {
  // This run was cut off by an earlier restart and has no agents at work, but deleting the Space
  // must find it as well.
  const interrupted = request({ space_id: 's1', project_id: 'p0', run_id: 't0' });
  await (await open('/chat', interrupted)).until('to_sub_tasks');
  backend.close();
  await start();

  const own = join(folder, 'own.txt');
  await writeFile(own, 'Mine');
  const attaches = [await upload('tea.txt'), own];
  // No disk takes this one.
  await upload('tea'.repeat(100));
  const chat = await open(
    '/chat',
    request({ space_id: 's1', session_mode: 'single-agent', attaches }),
  );
  // The run is now waiting for an approval, so the Space is deleted while one of its tasks is
  // unfinished.
  await chat.until('ask');
  const more = { request_id: 't2', content: 'More tea', attachment_paths: [await upload('more')] };
  await send('POST', '/projects/p1/follow-ups', more);
  for (const scope of ['scope_type=space&scope_id=s1', 'scope_type=project&scope_id=p1']) {
    const note = { content: 'Likes tea', kind: 'fact', request_id: scope };
    await send('POST', `/memory/entries?${scope}`, note);
  }
  const space = { email: 'ann@example.test', space_id: 's1' };
  const { workspace_root } = (await send('POST', '/workspace/scratch', space)).body;
  await writeFile(join(workspace_root, 'tea.md'), '');
  await send('POST', '/spaces/s1/git/bootstrap', { ...space, allow_init: true });
  const { diagnostics } = (await send('GET', `/spaces/s1/git/status?email=${space.email}`)).body;
  // A save point must name the state of the repository that it was based on, so the digest comes
  // from the status just read.
  const saved = await send('POST', '/spaces/s1/git/save-point', {
    ...space,
    operation_request_id: 'r1',
    expected_repo_state_digest: diagnostics.repo_state.digest,
  });
  expect(saved.body.paths).toEqual(['tea.md']);
  await send('DELETE', '/workspace/s1?email=ann@example.test');
  await expect(chat.next()).rejects.toThrow('ended');

  // After a restart, anything that had been kept for later would show up again.
  backend.close();
  await start();
  const home = join(folder, 'home/backend');
  // The listing is recursive, so a single name means that the remaining folder is empty. The same
  // holds for the uploads below.
  expect(await readdir(join(home, 'runs'), { recursive: true })).toEqual(['shared-copies']);
  expect(await readdir(join(home, 'uploads'), { recursive: true })).toEqual(['signed-out']);
  expect(await readFile(own, 'utf8')).toBe('Mine');
  // The word occurs in the file names, the waiting message and both notes, so any of them left in
  // the records would be found.
  expect(await readFile(join(home, 'records'), 'utf8')).not.toContain('tea');
});

test('a run that is deleted while it waits leaves nothing behind', async () => {
  const forgotten = await open('/chat', request());
  await forgotten.until('to_sub_tasks');
  // The reset comes while the run waits for its plan to be approved. The run has to let go of its
  // stream and must not write to its journal afterwards.
  await send('POST', '/__control/reset', {});
  await expect(forgotten.next()).rejects.toThrow('ended');

  await send('POST', '/__control/run', { steps: [{ step: 'end', data: { message: 'done' } }] });
  const chat = await open('/chat', request());
  await chat.until('end');
  chat.close();
  const { events } = (await send('GET', '/runs/t1/events')).body;
  // The second run has the same id, t1. Had anything of the first journal survived, the numbering
  // would not begin again at 1 with the creation of an attempt.
  expect(events[0]).toMatchObject({ sequence: 1, event_type: 'run.attempt_created' });
});

/**
 * Without `replacements` the form has no such field, and skills that already exist are reported as
 * conflicts. The body is returned whatever the status is.
 */
async function importSkills(files: Record<string, string>, replacements?: string) {
  const form = new FormData();
  form.set('file', new File([new Uint8Array(await pack(files))], 'skill.zip'));
  if (replacements !== undefined) form.set('replacements', replacements);
  const response = await fetch(`${backend.address}/skills/import`, {
    method: 'POST',
    headers: PAGE_HEADERS,
    body: form,
  });
  return response.json();
}

// The second name is also a path of its own, /skills/import, so the routes have to keep the skill
// and the import apart.
test.each(['config', 'import'])('a skill called "%s" can be written and read', async (name) => {
  const content = `---\nname: ${name}\ndescription: Some\n---\nDo it`;
  expect((await send('POST', `/skills/${name}`, { content })).status).toBe(200);
  expect((await send('GET', `/skills/${name}`)).body.content).toBe(content);
});

test('importing an archive adds its skills, and replaces only those that the user chose', async () => {
  // The description is quoted because it contains a colon and a space, which unquoted YAML would
  // read as another key.
  const skill = (name: string, text = '') =>
    `---\nname: ${name}\ndescription: "Does: it"\n---\n${text}`;
  const first = { 'a/SKILL.md': skill('A'), 'a/notes/x.txt': 'x', 'b/SKILL.md': skill('B') };
  expect(await importSkills(first)).toEqual({ success: true });
  const next = {
    'a/SKILL.md': skill('A', 'new'),
    'b/SKILL.md': skill('B', 'new'),
    'c/SKILL.md': skill('C'),
  };
  expect(await importSkills(next)).toMatchObject({
    conflicts: [{ folderName: 'a', skillName: 'A' }, { folderName: 'b' }],
  });
  // The choice is made by folder name. Only `a` is named, so `b` keeps its text although the
  // archive holds a new version.
  expect(await importSkills(next, 'a')).toEqual({ success: true });
  expect((await send('GET', '/skills/a')).body.content).toContain('new');
  expect((await send('GET', '/skills/b')).body.content).not.toContain('new');
  // The first archive also had notes/x.txt in this folder. A replaced skill is exchanged as a
  // whole and not merged, so that file must be gone.
  expect((await send('GET', '/skills/a/files')).body.files).toMatchObject([{ path: 'SKILL.md' }]);
  expect((await send('GET', '/skills')).body.skills).toHaveLength(3);
  // The URL parser resolves %2E%2E as a parent folder before sending, so the first request arrives
  // at another path. It leaves %2F alone, so the second reaches the server with its slash still
  // encoded. Hence either status is accepted.
  for (const [method, path] of [
    ['DELETE', '/skills/%2E%2E'],
    ['POST', '/skills/..%2Fbackend'],
    ['GET', '/skills/a/file?path=../b/SKILL.md'],
  ] as const) {
    const { status } = await send(method, path, method === 'GET' ? undefined : { content: 'x' });
    expect([404, 422]).toContain(status);
  }
});

test('each Space has one folder, and only files inside it can be read', async () => {
  const user = { email: 'ann@example.test', user_id: 1 };
  const root = join(folder, 'notes');
  await mkdir(root);
  await writeFile(join(folder, 'outside.txt'), 'secret');
  // The link lies inside the folder but leads out of it, so comparing the path's text with the
  // root isn't enough to refuse it.
  await symlink(join(folder, 'outside.txt'), join(root, 'link.txt'));
  // Binding the same folder to the same Space again must succeed. Only another Space is refused,
  // just below.
  for (const _time of ['first', 'repeated']) {
    const bound = await send('POST', '/workspace/bind', { ...user, space_id: 's1', path: root });
    expect(bound.status).toBe(200);
  }
  const again = await send('POST', '/workspace/bind', { ...user, space_id: 's2', path: root });
  expect([again.status, again.body.detail.code]).toEqual([
    409,
    'folder_already_bound_to_other_space',
  ]);
  const query = 'email=ann@example.test&project_id=p1&space_id=s1';
  // Three ways to the same kind of file outside: a relative path, a link and an absolute path.
  // Each gets 404, as if nothing were there.
  for (const path of ['../outside.txt', 'link.txt', join(folder, 'outside.txt')]) {
    const found = await send('GET', `/files/stream?${query}&path=${encodeURIComponent(path)}`);
    expect(found.status).toBe(404);
  }
  // On disk the ü is written as a u and a separate accent, a form that some systems give to file
  // names. The request must find the file although its own spelling may differ.
  await writeFile(join(root, 'grün.txt'.normalize('NFD')), 'tea');
  const green = await fetch(`${backend.address}/files/stream?${query}&path=grün.txt`, {
    headers: PAGE_HEADERS,
  });
  expect(await green.text()).toBe('tea');
  const bob = { email: 'bob@example.test', space_id: 's3' };
  await send('POST', '/workspace/scratch', bob);
  // The list names neither s1 nor s3. Ann's s1 loses its folder, but s3 belongs to Bob, and one
  // user's list must not affect another's Spaces.
  await send('POST', '/workspace/reconcile', { ...user, active_space_ids: ['s2'] });
  expect((await send('GET', `/workspace/current?${query}`)).body.bound).toBe(false);
  const bobs = await send('GET', `/workspace/current?${new URLSearchParams(bob)}`);
  expect(bobs.body.bound).toBe(true);
});

test("a Space's own folder moves with the user's home, and is made again when it was tidied away", async () => {
  const space = { email: 'ann@example.test', space_id: 's1' };
  const { workspace_root } = (await send('POST', '/workspace/scratch', space)).body;
  await send('POST', '/spaces/s1/git/bootstrap', { ...space, allow_init: true });
  backend.close();
  const home = `${folder}-moved`;
  await rename(folder, home);
  // Both the restart and the clean-up use this variable, so it has to follow the move.
  folder = home;
  await start();

  const query = new URLSearchParams(space);
  expect((await send('GET', `/spaces/s1/git/status?${query}`)).body.enabled).toBe(true);
  const root = (await send('GET', `/workspace/current?${query}`)).body.workspace_root;
  // Replaces everything before the last `/data/` with the new home: /tmp/a/data/x becomes
  // /tmp/a-moved/data/x. The real path is needed because the temporary folder may itself be
  // reached through a link.
  expect(root).toBe(workspace_root.replace(/^.*(?=\/data\/)/, await realpath(home)));

  await rm(join(home, 'data'), { recursive: true });
  const question = 'Run `echo tea > tea.txt`';
  const task = { ...space, session_mode: 'single-agent', question } as const;
  // The page still knows the former place.
  const chat = await open('/chat', request({ ...task, space_root_path: workspace_root }));
  await allow(chat);
  await chat.until('end');
  // The file lies in the folder's present place although the request named the former one. It is
  // alone there because the folder was made anew.
  expect(await readdir(root)).toEqual(['tea.txt']);
});

test('a folder that the user chose is never made again', async () => {
  const space = { email: 'ann@example.test', user_id: 1, space_id: 's1' };
  const path = join(folder, 'disk', 'notes');
  await mkdir(path, { recursive: true });
  await send('POST', '/workspace/bind', { ...space, path });
  // Removes the parent as well, as when a disk is unplugged. Making the folder again would write
  // the user's files to a place they didn't choose.
  await rm(join(folder, 'disk'), { recursive: true });
  const chat = await open('/chat', request({ ...space, space_root_path: path }));
  expect(dataOf(await chat.until('error'), 'error')).toMatchObject({
    message: 'This folder cannot be reached.',
  });
  expect(await readdir(folder)).not.toContain('disk');
});

test("the files of a folder that can't be listed aren't answered as none", async () => {
  const space = { email: 'ann@example.test', user_id: 1, space_id: 's1' };
  const path = join(folder, 'notes');
  await mkdir(path);
  await send('POST', '/workspace/bind', { ...space, path });
  const listed = () =>
    send('GET', `/files?project_id=p1&${new URLSearchParams({ ...space, user_id: '1' })}`);
  // An empty folder is a valid answer with no files, which is why the failures below need a status
  // of their own.
  expect(await listed()).toMatchObject({ status: 200, body: [] });
  await rm(path, { recursive: true });
  expect(await listed()).toMatchObject({ status: 403 });
  // Now a file stands where the folder was: the path exists again, but it still can't be listed.
  await writeFile(path, '');
  expect(await listed()).toMatchObject({ status: 403 });
});

test('the journal of a finished run is sent completely and in order, and then the stream ends', async () => {
  // The text has 5 characters but takes 7 bytes in UTF-8, so positions in the journal that mixed
  // up the two would drift further with each notice.
  const notice = { step: 'notice', data: { process_task_id: '', notice: 'Grüße' } };
  await send('POST', '/__control/run', { steps: [notice], repeat: 10_000 });
  const chat = await open('/chat', request());
  await expect.poll(async () => (await send('GET', '/runs')).body.runs[0].status).toBe('completed');
  chat.close();
  // Reading starts behind the given number: after 4, a limit of 2 gives events 5 and 6.
  // `next_sequence` is the last one sent, ready to be passed as the next `after_sequence`.
  const page = await send('GET', '/runs/t1/events?after_sequence=4&limit=2');
  expect(page.body).toMatchObject({
    has_more: true,
    next_sequence: 6,
    events: [{ sequence: 5 }, {}],
  });

  // `text()` resolves only when the response is complete, so getting past this line already shows
  // that the stream of a finished run ends.
  const replay = await (
    await fetch(`${backend.address}/runs/t1/stream?after_sequence=0`, {
      headers: PAGE_HEADERS,
    })
  ).text();
  const events = replay.split('\n\n').filter((text) => text.startsWith('event: run_event'));
  const sequences = events.map((text) => JSON.parse(text.split('data: ')[1] ?? '').sequence);
  // The 10,000 notices and 5 further events must be numbered from 1 without a gap, a repetition or
  // a change of order.
  expect(sequences).toEqual(Array.from({ length: 10_005 }, (_, index) => index + 1));
  expect(replay.trimEnd().endsWith('event: replay_caught_up\ndata: {}')).toBe(true);
});
