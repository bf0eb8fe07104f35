import { asWebUser } from './web/web-user.mjs';

const RUNS = 4000;

/**
 * How fast a session opens in which an automation has run for months.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ env, figure, median }) {
  await asWebUser(env, async ({ page, addresses }) => {
    await fillSession(page, addresses);
    await page.goto(addresses.page);
    let requests = 0;
    page.on('request', (request) => {
      const isForData = ['fetch', 'xhr', 'eventsource'].includes(request.resourceType());
      if (isForData && request.method() !== 'OPTIONS') requests += 1;
    });
    /** @type {number[]} */
    const counts = [];
    const opening = await median(3, async () => {
      // The page opens the session again that was open last.
      await openSession(page, 'Lunch');
      await page.goto(addresses.page);
      await untilQuiet(page);
      requests = 0;
      const startedAt = performance.now();
      await openSession(page, 'Inbox');
      await page.waitForSelector(`[data-task-id="${taskOf(RUNS - 1)}"]`);
      const time = performance.now() - startedAt;
      await untilQuiet(page);
      counts.push(requests);
      return time;
    });
    figure({ name: `session with ${RUNS} runs`, value: opening, unit: 'ms', atMost: 1000 });
    figure({
      name: 'requests for it',
      value: await median(counts.length, () => counts.pop() ?? NaN),
      unit: '',
      atMost: 49,
    });
  });
}

/**
 * @param {import('puppeteer-core').Page} page
 * @param {string} name
 */
async function openSession(page, name) {
  // Its status is a part of what the button says.
  await page.locator(`::-p-xpath(//button[starts-with(normalize-space(.), "${name}")])`).click();
}

/** @param {import('puppeteer-core').Page} page */
async function untilQuiet(page) {
  // Streams stay open.
  await page.waitForNetworkIdle({ idleTime: 1500, concurrency: 5 });
}

/** @param {number} run */
const taskOf = (run) => `letter-${run}`;

/**
 * @param {import('puppeteer-core').Page} page
 * @param {Record<'backend' | 'cloud', string>} addresses
 */
async function fillSession(page, { backend, cloud }) {
  const { capability, user } = await page.evaluate(() => ({
    capability: /** @type {any} */ (globalThis).quelixSettings.localCapability,
    user: JSON.parse(localStorage.getItem('auth-storage') ?? '{}').state,
  }));
  const headers = {
    'Content-Type': 'application/json',
    'X-Quelix-Local-Capability': capability,
    'X-User-ID': String(user.user_id),
    Authorization: `Bearer ${user.token}`,
  };
  /**
   * @param {string} address
   * @param {object} body
   */
  const send = async (address, body) => {
    const response = await fetch(address, { method: 'POST', headers, body: JSON.stringify(body) });
    if (!response.ok) throw new Error(await response.text());
    return response;
  };
  const [known] = await (await fetch(`${cloud}/api/v1/spaces`, { headers })).json();
  const space = known ?? (await (await send(`${cloud}/api/v1/spaces`, { name: 'Office' })).json());
  for (const name of ['Inbox', 'Lunch']) {
    await send(`${cloud}/api/v1/spaces/${space.id}/projects`, { id: name, name });
  }
  const end = { step: 'end', data: { message: 'It is answered.', tokens: 10 } };
  for (let run = 0; run < RUNS; run++) {
    const task = {
      project_id: 'Inbox',
      space_id: space.id,
      run_id: taskOf(run),
      question: `Answer letter ${run}`,
    };
    await send(`${backend}/__control/run`, { steps: [end] });
    const { email, user_id } = user;
    const request = { ...task, email, user_id, session_mode: 'single-agent' };
    const { body } = await send(`${backend}/chat`, request);
    // The session takes its next task once this one has ended.
    for await (const part of body ?? []) if (Buffer.from(part).includes('"end"')) break;
    const history = { ...task, task_id: task.run_id, status: 2, tokens: 10 };
    await send(`${cloud}/api/v1/chat/history`, history);
  }
}
