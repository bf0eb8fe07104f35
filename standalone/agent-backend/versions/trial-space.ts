/*
 * Sets up a temporary Space with a real folder, a backend and an HTTP app in the test process, and
 * offers helpers that act as the user, as agents or as another Git user. The exported variables
 * are set anew before each test, so they must be read inside a test and not while its module
 * loads. Requests go through the app's routes, while `run` and `lastChange` call the stores and
 * versions directly, in the order that a run needs.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Hono } from 'hono';
import { afterEach, beforeEach, vi } from 'vitest';
import type { ChatRunRequest } from '#api/backend.ts';
import { Records } from '#disk/records.ts';
import { addRoutes, Refused } from '../../http/routes.ts';
import { findAccount } from '../account.ts';
import { findLastReview } from '../changes/last-review.ts';
import { changeRoutes } from '../changes/routes.ts';
import { WatchedFolders } from '../changes/watched-folders.ts';
import { RunStore } from '../runs/run-store.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { versionRoutes } from './routes.ts';
import { Versions } from './versions.ts';

export const USER = { email: 'ada@example.test', user_id: 7 };
export const SPACE = '/spaces/s1/git';

export let place: string;
export let folder: string;
export let records: Records;
export let versions: Versions;
export let app: Hono;
let runs: RunStore;
let watched: WatchedFolders;

/** Gives each test a Space with its own folder, and a backend that keeps its versions. */
export function prepareTrialSpace(): void {
  beforeEach(async () => {
    // The temporary folder can lie behind a symbolic link, as on macOS. Git reports resolved
    // paths, which would then differ from the ones compared here.
    place = await realpath(await mkdtemp(join(tmpdir(), 'quelix-versions-test-')));
    folder = join(place, 'Räume');
    await mkdir(folder);
    // Keeps the developer's own settings and repositories out of the tests.
    vi.stubEnv('GIT_CONFIG_GLOBAL', join(place, 'gitconfig'));
    // The environment must be set before anything starts Git, because child processes inherit it.
    // System-wide settings are off too.
    vi.stubEnv('GIT_CONFIG_NOSYSTEM', '1');
    start();
  });

  afterEach(async () => {
    vi.unstubAllEnvs();
    // The records must be closed first, since Windows doesn't delete files that are open.
    records.close();
    await rm(place, { recursive: true, force: true, maxRetries: 10 });
  });
}

/**
 * Can be called again within a test after closing the records. It then continues with the same
 * files on disk, like a restarted backend.
 */
export function start(): void {
  records = new Records(join(place, 'records'));
  versions = new Versions(records, {
    // Reads `folder` at each call, so moveSpace takes effect without a restart. `placeOf` returns
    // the old path unchanged, so a move looks like a different folder.
    rootOf: (id, { email }) => (id === 's1' && email === USER.email ? folder : null),
    placeOf: (path) => path,
  });
  runs = new RunStore(records, join(place, 'runs'));
  watched = new WatchedFolders(join(place, 'copies'));
  app = new Hono();
  addRoutes(app, findAccount, {
    ...versionRoutes(versions, () => {}),
    ...changeRoutes(runs, watched),
  });
  // Refusals become answers with a status. Other errors are thrown on, so the test's request
  // rejects with the original error.
  app.onError((error, context) => {
    if (!(error instanceof Refused)) throw error;
    return context.json({ detail: error.detail }, error.status as 400);
  });
}

/**
 * Commits made this way carry another name than the user's. A failing command throws, which tests
 * use to expect conflicts.
 */
export const git = (...argv: string[]) =>
  execFileSync('git', ['-c', 'user.name=Bo', '-c', 'user.email=bo@example.test', ...argv], {
    cwd: folder,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
  });

/**
 * Creates missing parent folders and overwrites what exists, even inside .git.
 */
export async function write(files: Record<string, string | Buffer>): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }
}

export async function get(
  path: string,
  query: Record<string, string> = {},
  account = USER.user_id,
) {
  const search = new URLSearchParams({ email: USER.email, ...query });
  const headers = { 'X-User-ID': String(account) };
  const response = await app.request(`${path}?${search}`, { headers });
  return { status: response.status, body: await response.json() };
}

/**
 * The user is identified in the body here, whereas `get` uses the query and a header. A 204 has no
 * body to parse, so an empty object stands in.
 */
export async function post(path: string, body: object) {
  const response = await app.request(path, {
    method: 'POST',
    body: JSON.stringify({ ...USER, ...body }),
  });
  return { status: response.status, body: response.status === 204 ? {} : await response.json() };
}

export const turnOn = (allow_init = true) =>
  post(`${SPACE}/bootstrap`, { allow_init, quelix_owned_space: false });

/**
 * Looks up the current digest first, as a user's page would. Pass `state` to save from an outdated
 * view, and a new request id for each further save in a test.
 */
export async function save(request = 'r1', state?: string, message = 'Save progress') {
  const { body } = await get(`${SPACE}/status`);
  return post(`${SPACE}/save-point`, {
    operation_request_id: request,
    expected_repo_state_digest: state ?? body.diagnostics.repo_state.digest,
    actor_id: '7',
    message,
  });
}

export function aRun(run_id: string, question = 'Write the report') {
  return { ...USER, run_id, project_id: 'p1', space_id: 's1', question };
}

type Call = () => Promise<void>;

/** Carries out a run with these calls, and with what the user does in between. */
export async function run(run_id: string, ...calls: (Call | { user: Call })[]): Promise<void> {
  const request = plainRequest({ ...aRun(run_id), task_id: run_id });
  runs.begin(request);
  await versions.beforeRun(request, folder);
  const changes = watched.begin(run_id, folder, runs.changesOf(run_id));
  for (const call of calls) {
    // The user's calls stay outside `during`, so that they aren't taken for the run's own changes.
    if ('user' in call) await call.user();
    else await changes.during(call);
    await changes.manifest();
  }
  changes.end();
  await versions.afterRun({ run_id });
}

/** Prepares what the next run's agents learn about this one. */
export function keepChange(run_id: string): Promise<void> {
  return versions.runs.keepChange(run_id, runs.changesOf(run_id));
}

/** Begins another run, and returns what its agents learn about the last change. */
export async function lastChange(run_id: string, more: Partial<ChatRunRequest> = {}) {
  const request = plainRequest({ ...aRun(run_id), ...more });
  runs.begin(request);
  await versions.beforeRun(request, folder);
  const last = await findLastReview(request, folder, { runs, watched });
  return last && versions.runs.changeOf(last, request, folder);
}

/**
 * Files stay where they are. Importing modules can't assign `folder` themselves, hence the
 * function.
 */
export function moveSpace(to: string): void {
  folder = to;
}

/**
 * Goes through preview and confirmation like a user. Without confirmation the action digest is
 * null, and `state` can replace the current digest with an outdated one. The request id comes from
 * the arguments, so repeating a command repeats its id.
 */
export async function command(argv: string[], confirmed = true, state?: string) {
  const operation_request_id = argv.join(' ');
  const preview = await post(`${SPACE}/operations:preview`, { operation_request_id, argv });
  const { repo_state_digest } = (await get(`${SPACE}/history`)).body;
  return post(`${SPACE}/operations`, {
    operation_request_id,
    argv,
    expected_repo_state_digest: state ?? repo_state_digest,
    confirmed_action_digest: confirmed ? preview.body.action_digest : null,
    actor_id: '7',
  });
}
