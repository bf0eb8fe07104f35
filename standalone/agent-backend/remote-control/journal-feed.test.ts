import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../../cloud/server.ts';
import { type BackendInProcess, startBackend } from '../trial-tasks/backend-in-process.ts';
import { PAGE_HEADERS, PAGE_ORIGIN } from '../trial-tasks/backend-process.ts';
import { startModelServer } from '../trial-tasks/model/model-server.ts';
import { call, say } from '../trial-tasks/model/recording.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';

let folder: string;
let cloud: Awaited<ReturnType<typeof startCloud>>;
let backend: BackendInProcess;
let api: string;
let token: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-feed-'));
  const options = { port: 0, origins: [PAGE_ORIGIN], controlled: false };
  cloud = await startCloud({ folder: join(folder, 'cloud'), ...options });
  backend = await startBackend(folder, { serverUrl: `http://127.0.0.1:${cloud.port}` });
  api = `http://127.0.0.1:${cloud.port}/api/v1`;
  token = '';
  const user = { email: 'ann@example.test', password: 'long enough' };
  ({ token } = await (await send('POST', `${api}/user/sign-up`, user)).json());
  await send('POST', `${api}/spaces`, { id: 's1', name: 'Tea' });
});
afterEach(async () => {
  backend.close();
  cloud.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

async function send(method: string, address: string, body?: object) {
  const response = await fetch(address, {
    method,
    headers: { ...PAGE_HEADERS, Authorization: `Bearer ${token}` },
    body: body && JSON.stringify(body),
  });
  expect(response.ok).toBe(true);
  return response;
}

test('a session that was deleted on the cloud is forgotten with its runs and notes', async () => {
  for (const id of ['p1', 'p2']) {
    await send('POST', `${api}/spaces/s1/projects`, { id, name: id });
    const request = plainRequest({ project_id: id, task_id: id, run_id: id, question: 'Tea?' });
    await send('POST', `${backend.address}/chat`, request);
    const note = { content: `Tea of ${id}`, kind: 'fact', request_id: id };
    await send('POST', notesOf(id), note);
  }

  const task = { project_id: 'p1', task_id: 'p1', question: 'Tea?' };
  const { id: historyId } = await (await send('POST', `${api}/chat/history`, task)).json();
  await send('PATCH', `${api}/spaces/s1/projects/p1`, { status: 'archived' });
  await send('DELETE', `${api}/chat/history/${historyId}`);
  const kept = async () => {
    const { runs } = await (await send('GET', `${backend.address}/runs`)).json();
    const notes = await Promise.all(
      ['p1', 'p2'].map(async (id) => (await send('GET', notesOf(id))).text()),
    );
    return [runs.map((run: { run_id: string }) => run.run_id), notes.join().match(/Tea of p\d/g)];
  };
  await expect.poll(kept).toEqual([['p2'], ['Tea of p2']]);
  await send('DELETE', `${api}/spaces/s1`);
  await expect.poll(kept).toEqual([[], null]);
});

function notesOf(projectId: string): string {
  return `${backend.address}/memory/entries?scope_type=project&scope_id=${projectId}`;
}

test("nothing of a deleted task or session is found outside the Space's folder", async () => {
  const models = await startModelServer();
  onTestFinished(() => models.close());
  await send('POST', `${api}/spaces/s1/projects`, { id: 'p1', name: 'Penguins' });
  const permissions = { profile_name: 'full_access', expected_revision: 0, request_id: '1' };
  await send('PUT', `${backend.address}/spaces/s1/permission-profile`, permissions);
  const animals = ['walrus', 'penguin'];
  const recording = animals.flatMap((animal) => [
    call('write_file', { path: `${animal}.txt`, content: `A ${animal}` }),
    say(`The ${animal} swims.`),
  ]);
  const model = {
    api_url: models.play('zoo', recording),
    ...{ model_platform: 'openai-compatible-model', model_type: 'recorded' },
  } as const;
  const histories = [];
  for (const [index, animal] of animals.entries()) {
    const id = `t${index}`;
    const task = { project_id: 'p1', task_id: id, question: `Describe the ${animal}` };
    histories.push((await (await send('POST', `${api}/chat/history`, task)).json()).id);
    const place = { run_id: id, space_id: 's1', session_mode: 'single-agent' } as const;
    const request = plainRequest({ ...task, ...place, ...model });
    await send('POST', `${backend.address}/chat`, request);
    const state = () => send('GET', `${backend.address}/chat/p1/status`).then((one) => one.json());
    await expect.poll(state).toMatchObject({ status: 'done' });
  }
  // Among them is the copy for the review.
  expect((await placesOf('walrus')).join()).toContain('.gz');
  await send('DELETE', `${api}/chat/history/${histories[0]}`);
  await expect.poll(() => placesOf('walrus')).toEqual([]);
  expect(await placesOf('penguin')).not.toEqual([]);

  await send('PATCH', `${api}/spaces/s1/projects/p1`, { status: 'archived' });
  await send('DELETE', `${api}/chat/history/${histories[1]}`);
  await expect.poll(() => placesOf('penguin')).toEqual([]);
});

/** The files that contain the word, except for the user's own. */
async function placesOf(word: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => !path.startsWith(join(folder, 'data')));
  const found = await Promise.all(
    paths.map(async (path) => {
      const bytes = await readFile(path).catch(() => Buffer.alloc(0));
      const text = path.endsWith('.gz') ? gunzipSync(bytes) : bytes;
      return new RegExp(word, 'i').test(text.toString()) ? path : [];
    }),
  );
  return found.flat();
}
