/*
 * Starts the backend and cloud services in a temporary folder and measures them over plain HTTP.
 * For each service it signs up a user, opens streams and counts how many requests per second are
 * answered beside them. Afterwards it times how fast the backend replays a long, completed run.
 * The helpers share the mutable `page` headers, which are complete only once the services have
 * started.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startServices } from '../services.mjs';

const CAPABILITY_HEADER = 'X-Quelix-Local-Capability';
const ORIGIN = 'http://page.test';
/** The headers of every request from the page. */
const page = { Origin: ORIGIN, [CAPABILITY_HEADER]: '' };
const STREAMS = 50;
const REQUESTS = 5000;
const AT_ONCE = 20;
const EVENTS = 10_000;

/** @param {import('../bench.mjs').Bench} bench */
export async function measure({ figure, median }) {
  const folder = await mkdtemp(join(tmpdir(), 'quelix-bench-'));
  process.env.QUELIX_TEST_CONTROL = '1';
  const services = await startServices({ origins: [ORIGIN], firstPort: 0, folder });
  // The capability is known only after the start. The helpers read `page` at each call, so no
  // request may go out before this line.
  page[CAPABILITY_HEADER] = services.capability;
  try {
    for (const service of /** @type {const} */ (['backend', 'cloud'])) {
      const token = await signUp(services.cloud);
      const path = service === 'backend' ? '/runs' : '/api/v1/spaces';
      // Run ids contain the service's name, so the second pass doesn't reuse the ids of the first.
      const streams = Array.from({ length: STREAMS }, (_, index) =>
        openStream(services.backend, `stream-${service}-${index}`),
      );
      await Promise.all(streams);
      const rate = await median(3, () => requestsPerSecond(services[service] + path, token));
      figure({
        name: `Requests to the ${service}, ${STREAMS} streams open`,
        value: rate,
        unit: '/s',
        atLeast: 1000,
      });
    }

    const notice = { step: 'notice', data: { process_task_id: '', notice: 'A line of the log' } };
    // The steps have to be set before the run that plays them starts.
    await send(services.backend, '/__control/run', { steps: [notice], repeat: EVENTS });
    await openStream(services.backend, 'long');
    await untilCompleted(services.backend, 'project-long');
    const replay = await median(3, () => replayTime(services.backend));
    figure({ name: `Replay of ${EVENTS} events`, value: replay, unit: 's', atMost: 1 });
  } finally {
    await services.end();
    await rm(folder, { recursive: true });
  }
}

/**
 * @param {string} base
 * @param {string} path
 * @param {object} body
 */
function send(base, path, body) {
  return fetch(base + path, {
    method: 'POST',
    headers: page,
    body: JSON.stringify(body),
  });
}

/** @param {string} cloud */
async function signUp(cloud) {
  const email = `${Math.random()}@example.test`;
  const response = await send(cloud, '/api/v1/user/sign-up', { email, password: 'long enough' });
  return (await response.json()).token;
}

/**
 * Starts a run that waits for the user, and follows its stream.
 * @param {string} backend
 * @param {string} id
 */
async function openStream(backend, id) {
  const response = await send(backend, '/chat', {
    project_id: `project-${id}`,
    run_id: id,
    question: 'Run `true`',
    email: 'ann@example.test',
    session_mode: 'workforce',
  });
  // `fetch` resolves when the headers arrive, so this returns while the stream may still be
  // running. The body is read only on failure.
  if (!response.ok) throw new Error(await response.text());
}

/**
 * @param {string} address
 * @param {string} token
 */
async function requestsPerSecond(address, token) {
  const headers = { ...page, Authorization: `Bearer ${token}` };
  let left = REQUESTS;
  const startedAt = performance.now();
  await Promise.all(
    Array.from({ length: AT_ONCE }, async () => {
      // All 20 workers share this counter. Nothing is awaited between the test and the decrement,
      // so exactly 5,000 requests are sent, although it ends at -20.
      while (left-- > 0) {
        const response = await fetch(address, { headers });
        if (!response.ok) throw new Error(await response.text());
        await response.arrayBuffer();
      }
    }),
  );
  return REQUESTS / ((performance.now() - startedAt) / 1000);
}

/**
 * @param {string} backend
 * @param {string} project
 */
async function untilCompleted(backend, project) {
  for (;;) {
    const response = await fetch(`${backend}/runs?project_id=${project}&status=completed`, {
      headers: page,
    });
    if ((await response.json()).runs.length > 0) return;
  }
}

/** @param {string} backend */
async function replayTime(backend) {
  const startedAt = performance.now();
  const response = await fetch(`${backend}/runs/long/stream?after_sequence=0`, {
    headers: page,
  });
  // Resolves only when the stream ends, hence the wait for the completed run before the first
  // replay.
  const text = await response.text();
  // Splitting gives one piece more than there are events: 10,000 events give 10,001 pieces and
  // pass, 9,999 give 10,000 and throw.
  if (text.split('event: run_event').length <= EVENTS) throw new Error('Events are missing');
  return (performance.now() - startedAt) / 1000;
}
