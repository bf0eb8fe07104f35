import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCloud } from '../../cloud/server.ts';
import { type BackendInProcess, startBackend } from '../trial-tasks/backend-in-process.ts';
import { PAGE_HEADERS, PAGE_ORIGIN } from '../trial-tasks/backend-process.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';

let folder: string;
let cloud: Awaited<ReturnType<typeof startCloud>>;
let backend: BackendInProcess;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-feed-'));
  const options = { port: 0, origins: [PAGE_ORIGIN], controlled: false };
  cloud = await startCloud({ folder: join(folder, 'cloud'), ...options });
  backend = await startBackend(folder, { serverUrl: `http://127.0.0.1:${cloud.port}` });
});
afterEach(async () => {
  backend.close();
  cloud.close();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

test('a session that was deleted on the cloud is forgotten with its runs and notes', async () => {
  const api = `http://127.0.0.1:${cloud.port}/api/v1`;
  let token = '';
  async function send(method: string, address: string, body?: object) {
    const response = await fetch(address, {
      method,
      headers: { ...PAGE_HEADERS, Authorization: `Bearer ${token}` },
      body: body && JSON.stringify(body),
    });
    expect(response.ok).toBe(true);
    return response;
  }
  const user = { email: 'ann@example.test', password: 'long enough' };
  ({ token } = await (await send('POST', `${api}/user/sign-up`, user)).json());
  await send('POST', `${api}/spaces`, { id: 's1', name: 'Tea' });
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
});

function notesOf(projectId: string): string {
  return `${backend.address}/memory/entries?scope_type=project&scope_id=${projectId}`;
}
