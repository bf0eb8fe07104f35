/*
 * Measures the time from a chat request to the backend until a model server in this process
 * receives the resulting question. Each sample starts fresh services, asks two questions in the
 * same session and stops the services again. One figure uses the first question in an empty
 * folder, the other the second question in a large Git folder. The model server's `question` event
 * connects both sides: the request handler emits it, and `timeToQuestion` waits for it.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startServices } from '../services.mjs';

const ORIGIN = 'http://page.test';
const USER = { email: 'ann@example.test', user_id: 1 };
/** As long as somebody takes to write a short message. */
const WRITING_MS = 4000;
const FOLDERS = 200;
const FILES_IN_EACH = 100;
const ANSWER = { index: 0, delta: { role: 'assistant', content: 'Hello' }, finish_reason: 'stop' };

/**
 * How long it takes from a user's message until the model is asked.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ figure, median }) {
  const place = await mkdtemp(join(tmpdir(), 'quelix-bench-'));
  const model = await openModel();
  /** @param {string} folder */
  const timesIn = async (folder) => {
    const user = await startUser(place, model);
    try {
      // The order matters: the first question meets services that have just started, the second a
      // session that already exists. Each waits four seconds before its clock starts, so one
      // sample takes at least eight.
      const first = await user.timeToQuestion(folder);
      return { first, next: await user.timeToQuestion(folder) };
    } finally {
      await user.leave();
    }
  };
  try {
    const small = join(place, 'small');
    await mkdir(small);
    figure({
      name: 'First question to a model after the start',
      value: await median(5, async () => (await timesIn(small)).first),
      unit: 'ms',
      atMost: 350,
    });
    const large = join(place, 'large');
    await fill(large);
    figure({
      name: `Next question, ${FOLDERS * FILES_IN_EACH} files in Git`,
      value: await median(3, async () => (await timesIn(large)).next),
      unit: 'ms',
      atMost: 1000,
    });
  } finally {
    model.server.close();
    // This also removes the folders of all services started here. The retries help while something
    // still holds or writes files there.
    await rm(place, { recursive: true, maxRetries: 10 });
  }
}

/** @param {string} folder */
async function fill(folder) {
  for (let number = 0; number < FOLDERS; number++) {
    const inner = join(folder, String(number));
    await mkdir(inner, { recursive: true });
    for (let file = 0; file < FILES_IN_EACH; file++) {
      // Each file has its own text, such as `3 7`, so Git stores 20,000 different objects.
      await writeFile(join(inner, `${file}.txt`), `${number} ${file}`);
    }
  }
  for (const argv of [
    ['init', '--quiet'],
    ['add', '.'],
  ])
    execFileSync('git', argv, { cwd: folder });
}

/** Answers each question with a greeting. */
async function openModel() {
  const server = createServer(async (request, response) => {
    request.resume();
    if (!request.url?.endsWith('/chat/completions')) return response.writeHead(404).end();
    // Emitted before the answer is written, so the measured time doesn't depend on the answer.
    server.emit('question');
    const chunk = { id: '1', object: 'chat.completion.chunk', created: 1, choices: [ANSWER] };
    response.setHeader('Content-Type', 'text/event-stream');
    response.end(`data: ${JSON.stringify(chunk)}\n\ndata: [DONE]\n\n`);
  });
  // Port 0 lets the system choose a free port, which is known only after `listening`.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address());
  return { server, address: `http://127.0.0.1:${port}/v1` };
}

/**
 * Starts the services for a user who has signed in.
 * @param {string} place
 * @param {Awaited<ReturnType<typeof openModel>>} model
 */
async function startUser(place, model) {
  const folder = await mkdtemp(join(place, 'services-'));
  const services = await startServices({ origins: [ORIGIN], firstPort: 0, folder });
  const headers = {
    Origin: ORIGIN,
    'X-Quelix-Local-Capability': services.capability,
    'X-User-ID': String(USER.user_id),
  };
  // Read to its end before the user is returned, so this request isn't part of a measured time.
  await (await fetch(`${services.backend}/skills`, { headers })).arrayBuffer();
  let sent = 0;

  return {
    /** @param {string} space_root_path */
    async timeToQuestion(space_root_path) {
      await sleep(WRITING_MS);
      const id = `task-${++sent}`;
      // Listens before the message is sent, because the question may arrive before the backend's
      // response, and a missed event isn't repeated. Without a question it rejects after a minute.
      const asked = once(model.server, 'question', { signal: AbortSignal.timeout(60_000) });
      const startedAt = performance.now();
      const response = await fetch(`${services.backend}/chat`, {
        method: 'POST',
        headers,
        body: JSON.stringify({
          ...USER,
          project_id: 'session',
          run_id: id,
          question: 'Good morning',
          session_mode: 'single-agent',
          model_platform: 'openai-compatible-model',
          model_type: 'greeter',
          api_url: model.address,
          space_root_path,
        }),
      });
      // Reports a refused message at once instead of waiting for a question.
      if (!response.ok) throw new Error(await response.text());
      await asked;
      return performance.now() - startedAt;
    },
    leave: () => services.end(),
  };
}
