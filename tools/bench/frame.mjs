import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import { asWebUser, USER } from './web/web-user.mjs';

const SPACES = 200;
const SESSIONS = 2000;
const TASKS = 10_000;
/** The Space that was changed last comes first in the list. */
const NEWEST = `Space ${SPACES}`;
/** After this long without a request, the start is complete. */
const QUIET_MS = 1000;

const page = new URL('../../dist/page/', import.meta.url);

/**
 * How long the home page takes for a user with many Spaces, and what it requests and loads.
 * @param {import('../bench.mjs').Bench} bench
 */
export async function measure({ env, figure, median }) {
  figure({
    name: "first screen's own JavaScript, compressed",
    value: (await firstScripts()) / 1024,
    unit: 'KB',
    atMost: 250,
  });

  await asWebUser(env, async ({ page: home, addresses }) => {
    await seedCloud(addresses);
    /** @type {Map<string, number>} */
    const asked = new Map();
    const start = async () => {
      const before = await Promise.all([seen(addresses.backend), seen(addresses.cloud)]);
      const time = await timeToHome(home, addresses.page);
      await new Promise((resolve) => setTimeout(resolve, QUIET_MS));
      const after = await Promise.all([seen(addresses.backend), seen(addresses.cloud)]);
      const requests = after.flatMap((all, index) => all.slice(before[index]?.length));
      for (const [request, times] of countEach(requests)) {
        asked.set(request, Math.max(times, asked.get(request) ?? 0));
      }
      return time / 1000;
    };
    const name = `${SPACES} Spaces, ${SESSIONS} sessions, ${TASKS} tasks`;
    // The first start after seeding, when this computer doesn't know any of the Spaces yet.
    figure({ name: `first home page, ${name}`, value: await start(), unit: 's', atMost: 1.5 });
    figure({ name: `home page, ${name}`, value: await median(5, start), unit: 's', atMost: 1 });
    const repeated = [...asked].filter(([, times]) => times > 1);
    for (const [request, times] of repeated) console.log(`${times} times: ${request}`);
    figure({ name: 'requests sent twice', value: repeated.length, unit: '', atMost: 0 });

    const search = await median(5, () => timeToFind(home, 'Space 57'));
    figure({ name: 'answer to a letter in the search', value: search, unit: 'ms', atMost: 100 });
    const tasks = await median(5, () => timeToTasks(home, addresses.page));
    figure({ name: "a Space's tasks", value: tasks, unit: 's', atMost: 1 });
  });
}

/**
 * Finds the scripts named in the page's document. The others are only loaded when they are needed.
 */
async function firstScripts() {
  const html = await readFile(new URL('index.html', page), 'utf8');
  const places = [...html.matchAll(/(?:src|href)="\/([^"]+\.js)"/g)].map(([, place = '']) => place);
  if (places.length === 0) throw new Error('The page has no scripts');
  const sizes = places.map(async (place) => gzipSync(await readFile(new URL(place, page))).length);
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

/**
 * Fills the new user's account.
 * @param {Record<'page' | 'cloud', string>} addresses
 */
async function seedCloud({ page, cloud }) {
  const origin = new URL(page).origin;
  const signedIn = await fetch(`${cloud}/api/v1/user/sign-in`, {
    method: 'POST',
    headers: { Origin: origin },
    body: JSON.stringify(USER),
  });
  // The page stays signed in to the account with this number.
  const { user_id: id } = await signedIn.json();
  const user = { id, user_id: id, username: 'ann', email: USER.email, password: '' };
  const date = (/** @type {number} */ minutes) => new Date(minutes * 60_000).toISOString();
  const shared = { user_id: user.id, status: 'active', description: null, metadata: {} };
  const spaces = Array.from({ length: SPACES }, (_, index) => ({
    ...shared,
    id: `space-${index + 1}`,
    name: `Space ${index + 1}`,
    source_type: 'blank',
    root_path: null,
    root_fingerprint: null,
    schema_version: 2,
    created_at: date(index),
    updated_at: date(index),
  }));
  const projects = Array.from({ length: SESSIONS }, (_, index) => ({
    ...shared,
    id: `session-${index + 1}`,
    space_id: `space-${(index % SPACES) + 1}`,
    name: `Session ${index + 1}`,
    mode: null,
    workdir_mode: null,
    created_at: date(index),
    updated_at: date(index),
  }));
  const histories = Array.from({ length: TASKS }, (_, index) => ({
    id: index + 1,
    owner: user.id,
    user_id: user.id,
    space_id: `space-${(index % SPACES) + 1}`,
    project_id: `session-${(index % SESSIONS) + 1}`,
    task_id: `task-${index + 1}`,
    run_id: `run-${index + 1}`,
    question: `Compare three note apps (${index + 1})`,
    project_name: null,
    summary: null,
    status: 2,
    tokens: 100,
    created_at: date(index),
    updated_at: date(index),
  }));
  const response = await fetch(`${cloud}/__control/reset`, {
    method: 'POST',
    headers: { Origin: origin },
    body: JSON.stringify({ seed: { users: [user], spaces, projects, histories } }),
  });
  if (!response.ok) throw new Error(await response.text());
}

/**
 * Returns the time until the user can open the Space that was changed last.
 * @param {import('puppeteer-core').Page} home
 * @param {string} address
 */
async function timeToHome(home, address) {
  await home.goto('about:blank');
  await home.goto(`${address}/home`, { waitUntil: 'domcontentloaded' });
  const time = await home.waitForFunction(
    (name) => {
      const choices = [...document.querySelectorAll('main button, main a')];
      const isThere = choices.some((one) => one.textContent?.includes(name));
      return isThere && !document.querySelector('header')?.closest('[inert]') && performance.now();
    },
    { polling: 'raf' },
    NEWEST,
  );
  return Number(await time.jsonValue());
}

/**
 * Returns the time until the list matches the last letter typed, in milliseconds.
 * @param {import('puppeteer-core').Page} home
 * @param {string} name
 */
async function timeToFind(home, name) {
  const field = await home.waitForSelector('main input');
  await field?.click({ count: 3 });
  await home.keyboard.type(name.slice(0, -1));
  await home.evaluate(() => {
    const answer = new Promise((resolve) => {
      /** @param {number} since */
      const look = (since) => {
        const isFound = document.querySelectorAll('main li').length === 1;
        if (isFound) resolve(performance.now() - since);
        else requestAnimationFrame(() => look(since));
      };
      addEventListener('keydown', ({ timeStamp }) => look(timeStamp), { once: true });
    });
    Object.assign(window, { answer });
  });
  await home.keyboard.type(name.slice(-1));
  return Number(await home.evaluate('answer'));
}

/**
 * @param {import('puppeteer-core').Page} home
 * @param {string} address
 */
async function timeToTasks(home, address) {
  await home.goto('about:blank');
  await home.goto(`${address}/home?spaceId=space-57&spaceTab=tasks`);
  const isShown = () => document.querySelector('main td') !== null && performance.now();
  const time = await home.waitForFunction(isShown, { polling: 'raf' });
  return Number(await time.jsonValue()) / 1000;
}

/**
 * @param {string} service
 * @returns {Promise<{ method: string, path: string, query: object }[]>}
 */
async function seen(service) {
  return (await fetch(`${service}/__control/requests`)).json();
}

/** @param {{ method: string, path: string, query: object }[]} requests */
function countEach(requests) {
  const counts = new Map();
  for (const { method, path, query } of requests) {
    const request = `${method} ${path} ${JSON.stringify(query)}`;
    counts.set(request, (counts.get(request) ?? 0) + 1);
  }
  return counts;
}
