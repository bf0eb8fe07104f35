/*
 * Runs the real cloud service on a local port, with a new temporary folder for each test, and
 * checks it from outside over HTTP and WebSockets. `send` makes a plain request, and `signUp`
 * returns a function that does the same with one user's token. The hooks and tests share `folder`
 * and `cloud`: a test that restarts the service closes it, changes the files in `folder` if it
 * needs to, and calls `start`, which reads the same folder again. What a test stores is checked
 * through later answers or by listing the folder.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { appendFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { JOURNALS_PATH } from '#api/session-journals.ts';
import { startCloud } from './server.ts';

/**
 * The one origin that the service is told to accept. Requests that name no origin are answered
 * too, which is why `send` adds none by itself.
 */
const PAGE = 'https://page.test';
const ALICE = { email: 'alice@example.test', password: 'correct horse' };
const BOB = { email: 'bob@example.test', password: 'battery staple' };

let folder: string;
/**
 * A test that restarts the service has to replace this through `start`, because `afterEach` closes
 * whatever is here.
 */
let cloud: Awaited<ReturnType<typeof startCloud>>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-cloud-'));
  await start();
});
afterEach(async () => {
  cloud.close();
  // Without `force` this fails if the folder is missing, so a test that deletes the folder must
  // start the service again, which makes it anew.
  await rm(folder, { recursive: true });
});

async function start(): Promise<void> {
  // Port 0 lets the system choose a free port. It can be another one after a restart, so addresses
  // have to be built from `cloud.port` when they are used.
  cloud = await startCloud({ folder, port: 0, origins: [PAGE], controlled: true });
}

/**
 * Reads the port at each call, so a function from `signUp` still works after a restart. A form is
 * passed on as it is, because `fetch` must write its content type with the boundary itself; other
 * bodies are sent as JSON, and `undefined` sends none.
 */
async function send(method: string, path: string, body?: unknown, headers = {}) {
  const response = await fetch(`http://127.0.0.1:${cloud.port}${path}`, {
    method,
    body: body instanceof FormData ? body : body && JSON.stringify(body),
    headers,
  } as RequestInit);
  // An empty answer, as after some deletions, would make `response.json()` throw, so it is read as
  // text and becomes `{}`. Event streams stay text, since they aren't one JSON value.
  const text = await response.text();
  return {
    status: response.status,
    body:
      response.headers.get('content-type') === 'text/event-stream'
        ? text
        : JSON.parse(text || '{}'),
  };
}

/**
 * Needs an email address that has no account in the current folder: a second sign-up is refused
 * with 409 and brings no token. The returned function puts `/api/v1` before each path.
 */
async function signUp(user = ALICE) {
  const { body } = await send('POST', '/api/v1/user/sign-up', user);
  const headers = { Authorization: `Bearer ${body.token}` };
  return (method: string, path: string, data?: unknown) =>
    send(method, `/api/v1${path}`, data, headers);
}

test('only registered users with the right password can sign in', async () => {
  await signUp();
  // The username comes from the part of the address before the @, here `alice`.
  expect(await send('POST', '/api/v1/user/sign-in', ALICE)).toMatchObject({
    status: 200,
    body: {
      ...{ email: ALICE.email, username: 'alice', token: expect.any(String) },
      user_id: expect.any(Number),
    },
  });
  // Each row has one thing wrong: the password, an address that differs from Alice's only in upper
  // case, a password of five characters, and an invite code beside an acceptable password.
  for (const [path, body, status] of [
    ['sign-in', { ...ALICE, password: 'wrong horse' }, 401],
    ['sign-up', { ...ALICE, email: 'Alice@Example.test' }, 409],
    ['sign-up', { email: 'bob@example.test', password: 'short' }, 422],
    ['sign-up', { email: 'bob@example.test', password: 'long enough', invite_code: 'x' }, 422],
  ] as const) {
    expect(await send('POST', `/api/v1/user/${path}`, body)).toMatchObject({
      status,
      body: { detail: expect.any(String) },
    });
  }
  // Has the three parts of a signed token and names account 1, but the part for the signature is
  // empty. It must count no more than having no token at all.
  const forged = `${btoa('{}')}.${btoa('{"id":1}')}.`;
  for (const headers of [{}, { Authorization: `Bearer ${forged}` }]) {
    expect((await send('GET', '/api/v1/spaces', undefined, headers)).status).toBe(401);
  }
});

test('foreign pages and host names are refused', async () => {
  // This path needs no token, so the origin alone decides between 403 and 200.
  expect((await send('GET', '/health', undefined, { Origin: 'https://evil.test' })).status).toBe(
    403,
  );
  expect((await send('GET', '/health', undefined, { Origin: PAGE })).status).toBe(200);
});

test('a Space and its sessions survive a crash, and only their owner can access them', async () => {
  const alice = await signUp();
  const space = await alice('POST', '/spaces', { id: 's1', name: 'Alpha', source_type: 'blank' });
  await alice('POST', '/spaces/s1/projects', { id: 'p1', name: 'First', metadata: { a: 1, b: 2 } });
  // Metadata is merged key by key: `a` stays 1 although the change doesn't mention it, and `c` is
  // added. Replacing the whole object would lose `a`.
  await alice('PATCH', '/spaces/s1/projects/p1', {
    metadata: { b: null, c: 3 },
    status: 'archived',
  });
  // Leaves the file as a killed program would, with an incomplete last line.
  cloud.close();
  // The line has neither an end nor a line break. The service must still start, keep the complete
  // lines before it and not make a Space `s2` of it.
  await appendFile(join(folder, 'records'), '["spaces","s2",{"id":"s');
  await start();

  // Compares with the answer given at creation, so each field has to come back unchanged. Alice's
  // token from before the restart has to be valid as well.
  expect((await alice('GET', '/spaces')).body).toEqual([space.body]);
  expect((await alice('GET', '/spaces/s1/projects')).body).toMatchObject([
    { id: 'p1', name: 'First', status: 'archived', metadata: { a: 1, c: 3 } },
  ]);
  const bob = await signUp(BOB);
  expect((await bob('GET', '/spaces')).body).toEqual([]);
  // With 404 instead of 403, the status doesn't tell Bob that somebody has a Space of this id.
  expect((await bob('DELETE', '/spaces/s1')).status).toBe(404);
});

test("a user's models are nobody else's, and only one is preferred", async () => {
  const [alice, bob] = [await signUp(), await signUp(BOB)];
  for (const provider_name of ['openai', 'ollama']) {
    // Ids are given in the order of creation, so `openai` gets 1 and `ollama` gets 2. The requests
    // below rely on this.
    await alice('POST', '/provider', { provider_name, api_key: 'sk-secret' });
  }
  await alice('POST', '/provider/prefer', { provider_id: 2 });
  expect((await alice('GET', '/providers?prefer=true')).body.items).toMatchObject([{ id: 2 }]);
  expect((await bob('GET', '/providers')).body.items).toEqual([]);
  expect((await bob('PUT', '/provider/1', {})).status).toBe(404);
});

test('a deleted Space takes its sessions with it, and all that they stored', async () => {
  const alice = await signUp();
  // Both Spaces get the same things: a session, a task with the session's id and a daily trigger.
  // `s2` is there to show that deleting `s1` leaves others alone.
  for (const [space, project_id] of [
    ['s1', 'p1'],
    ['s2', 'p2'],
  ]) {
    await alice('POST', '/spaces', { id: space, name: space });
    await alice('POST', `/spaces/${space}/projects`, { id: project_id, name: 'News' });
    await alice('POST', '/chat/history', { project_id, task_id: project_id, question: 'News?' });
    const daily = { trigger_type: 'schedule', custom_cron_expression: '0 9 * * *' };
    await alice('POST', '/trigger/', { ...daily, name: 'Daily', project_id, task_prompt: 'News' });
  }
  // The cloud was never told of this session, only of its task.
  const unlisted = { space_id: 's1', project_id: 'p3', task_id: 'p3', question: 'News?' };
  await alice('POST', '/chat/history', unlisted);
  // Both uploads carry the same `client_request_id`, so together they leave one file. With the
  // picture below that makes the two files expected in the folder, not three.
  for (const text of ['Rain', 'Rain and sun']) {
    const upload = new FormData();
    upload.append('file', new File([text], 'news.txt'));
    upload.append('task_id', 'p1');
    upload.append('client_request_id', 'news');
    await alice('POST', '/chat/files/upload', upload);
  }
  const another = { project_id: 'p1', task_id: 't2', question: 'And tomorrow?' };
  // This task is deleted while its session still exists. The same request is sent again after the
  // Space is gone, and then has to be refused.
  const { body: deleted } = await alice('POST', '/chat/history', another);
  await alice('DELETE', `/chat/history/${deleted.id}`);
  const picture = { api_task_id: 'p1', image_base64: btoa('A page') };
  await alice('POST', '/chat/snapshots', picture);
  expect(await readdir(join(folder, 'files'))).toHaveLength(2);

  const steps = [{ step: 'confirmed', data: { question: 'News?' } }];
  await alice('POST', '/chat/steps', { task_id: 'p1', steps });

  await alice('DELETE', '/spaces/s1');
  // A page that doesn't know it yet asks before it begins a task.
  expect((await alice('POST', '/chat/history', another)).status).toBe(410);
  // The task was stopped for it, and only now reports its end.
  await alice('POST', '/chat/steps', { task_id: 'p1', steps });
  // `s2` stored no files or steps, so anything left here would belong to `s1`. An empty `steps`
  // folder also shows that the late report wasn't written.
  expect(await readdir(join(folder, 'files'))).toEqual([]);
  expect(await readdir(join(folder, 'steps'))).toEqual([]);
  for (const list of ['/chat/histories', '/trigger/']) {
    // An array must match in length too, so `p3` has to be gone as well. Its task named `s1` as
    // its Space, which is the only link between them.
    expect((await alice('GET', list)).body.items).toMatchObject([{ project_id: 'p2' }]);
  }

  // Automations need somebody who sees what they do.
  await alice('PATCH', '/spaces/s2/projects/p2', { status: 'archived' });
  expect((await alice('GET', '/trigger/')).body.items).toEqual([]);
});

test('a service that begins anew gives nobody the number of an earlier account', async () => {
  // Signs up the same address each time, which works only because the folder is deleted between
  // the two calls.
  const numberOf = async () => (await (await signUp())('GET', '/user/me')).body.user_id;
  const first = await numberOf();
  cloud.close();
  await rm(folder, { recursive: true });
  await start();
  // Nothing on the disk tells the new service which numbers were used. If it simply counted from
  // 1, both accounts would get the same number.
  expect(await numberOf()).not.toBe(first);
});

test('the history is grouped by session, and anyone with the link can play a session back', async () => {
  const alice = await signUp();
  const run = {
    project_id: 'p1',
    task_id: 't1',
    question: 'Compare apps with the password tulips',
    status: 1,
    tokens: 0,
  };
  const { body: history } = await alice('POST', '/chat/history', run);
  await alice('PUT', `/chat/history/${history.id}`, {
    status: 2,
    tokens: 40,
    project_name: 'Apps',
    ended_with_failure: true,
  });
  const steps = [{ step: 'confirmed', data: { question: 'Compare apps' } }];
  await alice('POST', '/chat/steps', { task_id: 't1', steps });
  const other = { ...run, project_id: 'p2', task_id: 't2' };
  const { body: failed } = await alice('POST', '/chat/history', other);
  await alice('PUT', `/chat/history/${failed.id}`, { status: 2, ended_with_failure: true });
  // Makes `t3` the latest task of `p1`, still with status 1, after `t1` has failed.
  await alice('POST', '/chat/history', { ...run, task_id: 't3', question: 'And prices?' });

  // For `p1`, the prompt and `latest_task_failed` come from `t3`, the newest task, so the failure
  // of `t1` no longer counts there. The totals cover both tasks: 40 + 0 tokens, and one completed
  // task, since `t1` has status 2 even though it failed. Tasks are listed from newest to oldest.
  expect((await alice('GET', '/chat/histories/grouped?include_tasks=true')).body).toMatchObject({
    projects: [
      {
        project_id: 'p1',
        project_name: 'Apps',
        last_prompt: 'And prices?',
        total_tokens: 40,
        total_completed_tasks: 1,
        latest_task_failed: false,
        tasks: [{ task_id: 't3' }, { task_id: 't1', id: history.id }],
      },
      { project_id: 'p2', latest_task_failed: true },
    ],
  });
  const { body: mistake } = await alice('POST', '/chat/history', { ...run, task_id: 't4' });
  await alice('DELETE', `/chat/history/${mistake.id}`);
  // A deleted task leaves the list, but its id is still reported.
  expect((await alice('GET', '/chat/histories/grouped/p1')).body).toMatchObject({
    tasks: [{ task_id: 't3' }, { task_id: 't1' }],
    deleted_task_ids: ['t4'],
  });
  const bob = await signUp(BOB);
  expect((await bob('GET', '/chat/histories')).body.items).toEqual([]);
  expect((await bob('POST', '/chat/share', { task_id: 't1' })).status).toBe(404);
  const { body: share } = await alice('POST', '/chat/share', { task_id: 't1' });
  const shared = `/api/v1/chat/share`;
  // Asked without a token. The word after "password" is masked in what others see, so `tulips`
  // becomes three dots.
  expect((await send('GET', `${shared}/info/${share.share_token}`)).body.question).toBe(
    'Compare apps with the password •••',
  );
  // In an event stream, each step is a `data:` line followed by an empty line.
  expect((await send('GET', `${shared}/playback/${share.share_token}`)).body).toContain(
    `data: ${JSON.stringify(steps[0])}\n\n`,
  );
});

test("knowing a task's id gives nobody its recording", async () => {
  const [alice, bob] = [await signUp(), await signUp(BOB)];
  const run = { project_id: 'p1', task_id: 't1', question: 'Compare apps' };
  // Sends the steps before the history entry, so they arrive when the user may not have a task of
  // this id yet. They must be kept for that user all the same.
  const record = async (user: typeof alice, answer: string) => {
    await user('POST', '/chat/steps', { task_id: 't1', steps: [{ step: 'end', data: answer }] });
    return (await user('POST', '/chat/history', run)).body;
  };
  const playBack = async (user: typeof alice) =>
    (await user('GET', '/chat/steps/playback/t1')).body;
  await record(alice, 'The first is better');
  // Bob claims the id of Alice's task. He gets an entry of his own, which he can share, but there
  // are no steps of his behind it yet.
  const { body: copy } = await bob('POST', '/chat/history', run);
  const { body: share } = await bob('POST', '/chat/share', run);
  const stolen = await bob('GET', `/chat/share/playback/${share.share_token}`);
  expect(stolen.body).not.toContain('The first');
  // Bob already has an entry for this task, so sending it again returns the same one instead of
  // adding another.
  expect(await record(bob, 'Neither')).toEqual(copy);
  expect(await playBack(bob)).toContain('Neither');
  // Two recordings exist for `t1` now. Deleting Bob's entry must remove his and leave Alice's.
  await bob('DELETE', `/chat/history/${copy.id}`);
  expect(await playBack(bob)).not.toContain('Neither');
  expect(await playBack(alice)).toContain('The first is better');
});

test('a damaged recording is replayed as a missing one, with the reason', async () => {
  const alice = await signUp();
  await alice('POST', '/chat/history', { project_id: 'p', task_id: 't', question: 'News?' });
  const { share_token } = (await alice('POST', '/chat/share', { task_id: 't' })).body;
  await alice('POST', '/chat/steps', { task_id: 't', steps: [{ step: 'end', data: 'New' }] });
  // One task was recorded, so there is one file, and the test needn't know how its name is made.
  const [name = ''] = await readdir(join(folder, 'steps'));
  // An empty file, and one that breaks off and goes on with null characters. Neither can be parsed
  // as JSON.
  for (const damaged of ['', '[{"step":\0\0\0']) {
    await writeFile(join(folder, 'steps', name), damaged);
    for (const path of ['/chat/steps/playback/t', `/chat/share/playback/${share_token}`]) {
      const { status, body } = await alice('GET', path);
      // The status stays 200 because the reason is told within the replay. Comparing both values
      // at once shows the text too when the status is wrong.
      expect([status, body]).toEqual([200, expect.stringContaining('not on this service')]);
    }
  }
});

test('a recording of an earlier version is played, replaced and deleted', async () => {
  const alice = await signUp();
  const { body: history } = await alice('POST', '/chat/history', { project_id: 'p', task_id: 't' });
  const { body: me } = await alice('GET', '/user/me');
  cloud.close();
  // In the earlier layout the file is named after the hash of the task id alone, and a line in
  // `records` says whose it is. Both are written while the service is stopped, because it reads
  // the records when it starts.
  const file = join(folder, 'steps', createHash('sha256').update('t').digest('hex'));
  await mkdir(join(folder, 'steps'), { recursive: true });
  await writeFile(file, '[{"step":"end","data":"Old"}]');
  await appendFile(join(folder, 'records'), `["steps","t",${me.user_id}]\n`);
  await start();
  const playBack = async () => (await alice('GET', '/chat/steps/playback/t')).body;
  expect(await playBack()).toContain('Old');
  await alice('POST', '/chat/steps', { task_id: 't', steps: [{ step: 'end', data: 'New' }] });
  expect(await playBack()).toContain('New');
  await alice('DELETE', `/chat/history/${history.id}`);
  // The folder must be empty, so the new recording can't just have been stored beside the old
  // file.
  expect(await readdir(join(folder, 'steps'))).toEqual([]);
});

test('an uploaded file can be fetched without a token', async () => {
  const alice = await signUp();
  const form = new FormData();
  form.set('file', new File(['hello world'], 'größe.txt', { type: 'text/plain' }));
  const { body: file } = await alice('POST', '/chat/files/upload', form);
  const { body } = await alice('GET', `/chat/files/${file.chat_file_id}/download`);

  // Uses plain `fetch` without Alice's headers. Counting from 0, byte 6 of `hello world` is the
  // `w`, so the rest is `world`, and 206 marks it as a part.
  const response = await fetch(body.download_url, { headers: { Range: 'bytes=6-' } });
  expect([response.status, await response.text()]).toEqual([206, 'world']);
  expect((await fetch(`${body.download_url}x`)).status).toBe(404);
});

// Browsers ignore the case of a type, and XSL can carry scripts as HTML does, so a check for
// exactly `text/html` would miss both.
test.each(['TEXT/HTML', 'text/xsl'])(
  "an uploaded page of type %s can't act for the service",
  async (type) => {
    const alice = await signUp();
    const image_base64 = `data:${type};base64,${btoa('<script>')}`;
    const { body } = await alice('POST', '/chat/snapshots', { api_task_id: 't1', image_base64 });
    const { headers } = await fetch(body.image_url);
    // Without `allow-same-origin` the page gets an origin of its own: its scripts run, but not
    // with the rights of the service's address.
    expect(headers.get('content-security-policy')).toBe('sandbox allow-scripts');
  },
);

test('tests can change the answers and push messages to the page', async () => {
  const alice = await signUp();
  await send('POST', '/__control/faults', {
    path: '/api/*/spaces',
    status: 503,
    body: { detail: 'Busy' },
  });
  // Each fault is used up by one request, in the order they were added. So the first request gets
  // 503, the second loses its connection, which makes `fetch` reject, and the third is answered
  // normally.
  await send('POST', '/__control/faults', { path: '/api/v1/spaces', drop: true });
  expect(await alice('GET', '/spaces')).toEqual({ status: 503, body: { detail: 'Busy' } });
  await expect(alice('GET', '/spaces')).rejects.toThrow();
  expect((await alice('GET', '/spaces')).status).toBe(200);
  // Skips the first request, which was the sign-up. The three that remain include the dropped one,
  // and the requests to `/__control` aren't among them.
  const { body: seen } = await send('GET', '/__control/requests?after=1');
  expect(seen.map((request: { path: string }) => request.path)).toEqual(
    Array(3).fill('/api/v1/spaces'),
  );

  const socket = new WebSocket(`ws://127.0.0.1:${cloud.port}/api/v1/execution/subscribe`);
  const received: unknown[] = [];
  socket.on('message', (data) => received.push(JSON.parse(data.toString())));
  await new Promise((resolve) => socket.once('open', resolve));
  const { body: user } = await send('POST', '/api/v1/user/sign-in', ALICE);
  socket.send(JSON.stringify({ type: 'subscribe', session_id: 'x', auth_token: user.token }));
  // The subscription has to be confirmed before the push, or the message could be sent while
  // nobody is subscribed.
  await expect.poll(() => received).toHaveLength(1);
  await send('POST', '/__control/push', { socket: 'execution', message: { type: 'heartbeat' } });
  await expect
    .poll(() => received)
    .toEqual([{ type: 'connected', session_id: 'x' }, { type: 'heartbeat' }]);
  socket.close();
});

test('the service survives a client that disconnects while being refused, and one that sends nonsense', async () => {
  // The reset can raise an error on this side too, and an `error` event without a listener would
  // end the test run.
  const rude = connect(Number(cloud.port), '127.0.0.1').on('error', () => {});
  await once(rude, 'connect');
  rude.write('GET /none HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  // Resets the connection instead of closing it in order, so the service may fail when it writes
  // its refusal. The sign-up that follows shows that it is still running.
  rude.resetAndDestroy();

  await signUp();
  const { body: user } = await send('POST', '/api/v1/user/sign-in', ALICE);
  // Hides one expected error message. Further ones are printed as usual.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const socket = new WebSocket(`ws://127.0.0.1:${cloud.port}${JOURNALS_PATH}`);
  await once(socket, 'open');
  socket.send(JSON.stringify({ type: 'subscribe', auth_token: user.token }));
  // An event without any content, from a user who is properly signed in. The service closes this
  // one socket with 1011, the code for an internal error, and goes on answering others.
  socket.send(JSON.stringify({ type: 'event' }));
  expect((await once(socket, 'close'))[0]).toBe(1011);
  expect((await send('GET', '/health')).status).toBe(200);
});
