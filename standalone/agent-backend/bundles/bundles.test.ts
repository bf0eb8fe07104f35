import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { InstallProposalView } from '#api/bundle-installs.ts';
import type { BundleAsset, WorkspaceBundle } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { Records } from '#disk/records.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { digestOfRecord } from '../../bundles/manifest.ts';
import { startCloud } from '../../cloud/server.ts';
import { startBackend } from '../trial-tasks/backend-in-process.ts';
import { PAGE_HEADERS, PAGE_ORIGIN } from '../trial-tasks/backend-process.ts';
import { kitchenFiles, withKitchen } from '../trial-tasks/kitchen/files.ts';
import { startModelServer } from '../trial-tasks/model/model-server.ts';
import { call, say } from '../trial-tasks/model/recording.ts';
import { plainRequest } from '../trial-tasks/plain-request.ts';
import { Proposals, type StoredProposal } from './proposals.ts';

const BUNDLES = '/api/v1/workspace-bundles';
const INSTALLS = '/workspace-bundles/install-proposals';
const KEY = 'open sesame';

let folder: string;
let endings: (() => void)[];
let cloud: string;
let backend: string;
/** The host's vault, by reference. */
let vault: Map<string, { value: string; slot_id: string }>;
/** The Spaces whose secrets were to be deleted from the vault. */
let forgotten: string[];
let isVaultReadable: boolean;
/** The name under which the first user publishes. */
let publisher: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-bundles-'));
  endings = [];
  vault = new Map();
  forgotten = [];
  isVaultReadable = true;
  publisher = '';
  const services = await startCloud({
    folder: join(folder, 'cloud'),
    port: 0,
    origins: [PAGE_ORIGIN],
    controlled: true,
  });
  cloud = `http://127.0.0.1:${services.port}`;
  const broker = { url: await startVault(), capability: 'known' };
  const started = await startBackend(folder, { serverUrl: cloud, broker });
  backend = started.address;
  endings.push(services.close, started.close);
});
afterEach(async () => {
  for (const end of endings) end();
  await rm(folder, { recursive: true });
});

async function startVault(): Promise<string> {
  const server = createServer(async (request, response) => {
    const { secret_ref, slot_id, space_id } = (await json(request)) as Record<string, string>;
    if (request.url?.endsWith('/forget-space')) {
      if (isVaultReadable) forgotten.push(space_id ?? '');
      response.writeHead(isVaultReadable ? 200 : 503).end('{}');
      return;
    }
    const secret = vault.get(secret_ref ?? '');
    const isRight = secret?.slot_id === slot_id;
    const answer = request.url?.endsWith('/status')
      ? { state: isRight ? 'available' : 'missing' }
      : { value: secret?.value };
    response.writeHead(isRight ? 200 : 404).end(JSON.stringify(answer));
  });
  const port = await listenOnLoopback(server);
  endings.push(() => server.close());
  return `http://127.0.0.1:${port}`;
}

async function signUp(email: string) {
  const send = async (method: string, address: string, body?: unknown, headers = {}) => {
    const response = await fetch(address, {
      method,
      headers: { ...PAGE_HEADERS, ...headers },
      body: body instanceof FormData ? body : body && JSON.stringify(body),
    } as RequestInit);
    const text = await response.text();
    const answer = text ? JSON.parse(text) : {};
    if (!response.ok)
      throw new Error(`${response.status} ${answer.detail?.message ?? answer.detail}`);
    return answer;
  };
  const user = await send('POST', `${cloud}/api/v1/user/sign-up`, {
    email,
    password: 'long enough',
  });
  publisher ||= `user-${user.user_id}`;
  const headers = { Authorization: `Bearer ${user.token}` };
  return (method: string, address: string, body?: unknown) => send(method, address, body, headers);
}
type User = Awaited<ReturnType<typeof signUp>>;

const user = { email: 'ann@example.test' };
const identity = `email=${user.email}`;

/** Gives the server an address that its approval doesn't show. */
async function bundleFiles(): Promise<Record<string, string>> {
  const files = await kitchenFiles();
  const { env, ...oven } = JSON.parse(files['mcp/oven.json'] ?? '');
  const definition = { ...oven, env: { ...env, SHOP: 'https://flour.example' } };
  return { ...files, 'mcp/oven.json': JSON.stringify(definition) };
}

const profileOf = (space: string) => `${backend}/spaces/${space}/workspace-configuration`;

async function saveProfile(
  ann: User,
  space: string,
  change: (document: WorkspaceConfiguration) => WorkspaceConfiguration,
): Promise<void> {
  const profile = profileOf(space);
  const { version, document } = await ann('GET', `${profile}?${identity}&name=Kitchen`);
  await ann('PUT', profile, { ...user, expected_version: version, document: change(document) });
}

/** Publishes the bundle like the page does. Returns the handle for others. */
async function publish(ann: User, visibility: string, space = 's1'): Promise<string> {
  const profile = profileOf(space);
  await saveProfile(ann, space, withKitchen);
  // Lists the files that the chosen definition names.
  await ann('POST', `${profile}/asset-preflight?${identity}`, await definitionForm());
  const { draft_version, review } = await ann('GET', `${profile}/review?${identity}`);
  const { document } = await ann('GET', `${profile}?${identity}`);
  const { slug, name } = review;
  const given = { slug, name, workspace_id: space, visibility };
  let bundle = await ann('POST', cloud + BUNDLES, given);
  if (visibility === 'public') bundle = await open(ann, bundle);
  const revisions = `${cloud}${BUNDLES}/${bundle.id}/revisions`;
  const revision = await ann('POST', `${revisions}:validate`, { manifest: document });
  expect(revision.manifest_digest).toBe(review.manifest_digest);

  const files = await bundleFiles();
  const selected_assets = [];
  for (const reference of review.assets) {
    const path = reference.replace('bundle://', '');
    const form = new FormData();
    form.set('logical_path', path);
    form.set('provenance', 'bundle_author');
    form.set('executable', String(path.endsWith('.mjs')));
    form.set('file', new File([files[path] ?? ''], 'chosen'));
    const known = await ann('POST', `${profile}/asset-preflight?${identity}`, form);
    const receipt = await ann('POST', `${revisions}/${revision.id}/assets`, form);
    expect(receipt).toMatchObject(known);
    selected_assets.push(receipt);
  }
  const manifest_digest = review.manifest_digest;
  const presented_review_digest = review.review_digest;
  const reviewed = { presented_review_digest, manifest_digest, visibility, selected_assets };
  const published = await ann('POST', `${revisions}:publish`, {
    revision_id: revision.id,
    expected_manifest_digest: manifest_digest,
    author_review: { ...reviewed, review_digest: digestOfRecord(reviewed) },
  });
  const record = { ...user, expected_version: draft_version, revision_id: published.id };
  await ann('POST', `${profile}/published`, { ...record, manifest_digest });
  // Repeating the request, as the page does when it got no answer, changes nothing.
  await ann('POST', `${profile}/published`, { ...record, manifest_digest });
  const { document: next } = await ann('GET', `${profile}?${identity}`);
  expect(next.metadata.revision).toBe(document.metadata.revision + 1);
  return `${bundle.package_name}@${published.revision}`;
}

async function definitionForm(definition?: object): Promise<FormData> {
  const { 'mcp/oven.json': usual = '' } = await bundleFiles();
  const form = new FormData();
  form.set('logical_path', 'bundle://mcp/oven.json');
  form.set('file', new File([definition ? JSON.stringify(definition) : usual], 'chosen'));
  return form;
}

/** What publishing a public version begins with. */
function open(ann: User, { id, name, visibility }: WorkspaceBundle): Promise<WorkspaceBundle> {
  const expected = { expected_name: name, expected_visibility: visibility };
  return ann('PATCH', `${cloud}${BUNDLES}/${id}`, { ...expected, name, visibility: 'public' });
}

const proposalId = `bundleinstall_${'a'.repeat(32)}`;
const start = (bob: User) =>
  bob('POST', backend + INSTALLS, {
    proposal_id: proposalId,
    request_id: `bundlerequest_${'b'.repeat(32)}`,
    space_id: 's2',
    publisher_namespace: publisher,
    slug: 'kitchen',
    version: 1,
  }) as Promise<InstallProposalView>;

test('another user can install a published profile, and its tasks use it', async () => {
  const ann = await signUp('ann@example.test');
  const bob = await signUp('bob@example.test');
  expect(await publish(ann, 'public')).toBe(`@${publisher}/kitchen@1`);

  let view = await start(bob);
  expect(view.proposal.state).toBe('proposed');
  expect((await start(bob)).proposal.version).toBe(view.proposal.version);
  const act = async (action: string, body: object, method = 'POST') => {
    const expected_version = view.proposal.version;
    const change = { expected_version, actor_id: '2', email: 'bob@example.test', ...body };
    view = await bob(method, `${backend}${INSTALLS}/${proposalId}/${action}`, change);
    return view;
  };
  await act('decision', { approved: true });
  await expect(act('materialize', {})).rejects.toThrow('Still required: Value of PANTRY');
  await expect(act('decision', { approved: true, expected_version: 1 })).rejects.toThrow('409');

  for (const [key, kind, value] of [
    ['mcp_secret:oven:OVEN_KEY', 'mcp_secret', 'wrong key'],
    ['mcp_secret:oven:OVEN_KEY', 'mcp_secret', KEY],
    ['environment:PANTRY', 'environment', 'flour and salt'],
  ] as const) {
    const secret_ref = `secret ${vault.size}`;
    vault.set(secret_ref, { value, slot_id: key });
    const known = view.value_requirements.find((one) => one.requirement_key === key);
    const binding = { requirement_key: key, requirement_kind: kind, secret_ref };
    const bindings = [
      { ...binding, expected_binding_version: known?.binding_version ?? undefined },
    ];
    await act('local-values', { client_request_id: secret_ref, bindings }, 'PUT');
    if (value === KEY) expect(view.cleanup_secret_refs).toEqual(['secret 0']);
  }
  const recipes = join(folder, 'recipes');
  await mkdir(recipes);
  await act('local-path-bindings', { slot_id: 'recipes', local_path: recipes });
  for (const action_id of view.proposal.install_plan.script_actions) {
    expect(view.readiness.ready).toBe(false);
    await act('script-approvals', { action_id });
  }
  expect(view.readiness).toEqual({ ready: true, missing_requirements: [] });
  const instructions = join(
    folder,
    `home/backend/profile-assets/${proposalId}/instructions/worker.md`,
  );
  const published = await readFile(instructions);
  await writeFile(instructions, 'Burn the bread.');
  await expect(act('materialize', {})).rejects.toThrow('was changed on this computer');
  await writeFile(instructions, published);
  view = await bob('GET', `${backend}${INSTALLS}/${proposalId}`);
  await act('materialize', {});
  expect(view).toMatchObject({
    proposal: { state: 'materialized' },
    runtime_readiness: 'unavailable',
    runtime_readiness_issues: ['connector_runtime_adapter_unavailable'],
  });

  const { told, result, steps } = await runTask('s2');
  expect(told).toContain('Always wear an apron.');
  expect(told).toContain('Bakes bread');
  expect(told).toContain(recipes);
  expect(result).toContain('a key of 11 letters, •••, and 200 degrees');
  expect((await everythingIn(folder)).includes(KEY)).toBe(false);

  const asked = String.raw`Start oven of this Space?\nA yes for the task covers all tools of this connector that only read.\n\nnode bundle://mcp/oven.mjs\nenv HEAT = 200`;
  expect(steps).toContain(String.raw`${asked}\nenv SHOP = https://flour.example`);
  const team = await runTask('s2', 'workforce');
  expect(team.steps).not.toContain(asked);
  expect(team.told).toContain('cook: the worker of this Space, who knows bread, oven');
  const cook = team.texts.filter((text) => text.includes('You are cook')).at(-1);
  expect(cook).toContain('Always wear an apron.');
  expect(cook).toContain('a key of 11 letters');

  const program = join(folder, 'home/backend/profile-assets/s2/mcp/oven.mjs');
  expect((await stat(program)).mode & 0o111).not.toBe(0);
  // A changed server needs the user's approval again.
  await writeFile(program, `${await readFile(program, 'utf8')}\n// changed`);
  expect((await runTask('s2')).result).toContain('There is no tool oven__unlock');

  const space = `${backend}/workspace/s2?email=bob@example.test`;
  isVaultReadable = false;
  await expect(bob('DELETE', space)).rejects.toThrow('503');
  isVaultReadable = true;
  await bob('DELETE', space);
  expect(forgotten).toEqual(['s2']);
  await expect(bob('GET', `${backend}${INSTALLS}/${proposalId}`)).rejects.toThrow('404');
  const left = await readdir(join(folder, 'home/backend/profile-assets'));
  expect(left.filter((name) => !name.startsWith('s1'))).toEqual([]);
});

/** The model's instructions, and the results that it got from the oven. */
async function runTask(
  space_id: string,
  session_mode: 'single-agent' | 'workforce' = 'single-agent',
) {
  const models = await startModelServer();
  endings.push(models.close);
  const id = `task-${endings.length}`;
  const work = [
    call('oven__unlock'),
    call('run_command', { command: 'echo "$PANTRY"' }),
    say('Done.'),
  ];
  const tasks = [{ id: '1', content: 'Bake the bread', agent: 'cook' }];
  const coordinator = [call('make_plan', { title: 'Bread', tasks }), say('Eat.')];
  const isTeam = session_mode === 'workforce';
  const recording = isTeam ? { coordinator, 'Bake the bread': work } : work;
  const api_url = models.play('cook', recording);
  const response = await fetch(`${backend}/chat`, {
    method: 'POST',
    headers: PAGE_HEADERS,
    body: JSON.stringify(
      plainRequest({
        ...{ project_id: id, task_id: id, run_id: id, space_id, question: 'Bake', api_url },
        email: 'bob@example.test',
        model_platform: 'openai-compatible-model',
        model_type: 'recorded',
        session_mode,
      }),
    ),
  });
  const reader = response.body?.pipeThrough(new TextDecoderStream()).getReader();
  let steps = '';
  let isStarted = false;
  const answered = new Set<string>();
  while (!steps.includes('"step":"end"')) {
    const { value, done } = (await reader?.read()) ?? { done: true };
    if (done) throw new Error(steps);
    steps += value;
    if (isTeam && !isStarted && steps.includes('"step":"to_sub_tasks"')) {
      isStarted = true;
      const sent = { method: 'POST', headers: PAGE_HEADERS, body: '{}' };
      await fetch(`${backend}/task/${id}/start`, sent);
    }
    for (const [, asked = ''] of steps.matchAll(/"interaction_id":"([^"]+)"/g)) {
      if (answered.has(asked)) continue;
      answered.add(asked);
      await fetch(`${backend}/runs/${id}/interactions/${asked}/decisions`, {
        method: 'POST',
        headers: PAGE_HEADERS,
        body: JSON.stringify({
          decision_request_id: asked,
          decision: { decision: 'approved', scope: 'run' },
        }),
      });
    }
  }
  await reader?.cancel();
  const all = models.requestsTo('cook');
  const texts = all.map(({ messages }) => JSON.stringify(messages));
  const result = texts.findLast((text) => text.includes('"tool"'));
  return { told: texts[0], result, texts, steps };
}

async function everythingIn(place: string): Promise<string> {
  const entries = await readdir(place, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile());
  const texts = await Promise.all(
    files.map(({ parentPath, name }) => readFile(join(parentPath, name), 'latin1')),
  );
  return texts.join('\n');
}

test("a server in the user's own profile starts if the user allows it", async () => {
  const ann = await signUp('ann@example.test');
  await publish(ann, 'private');
  const chosen = join(folder, 'home/backend/profile-assets/s1.chosen/mcp/oven.json');
  // Only an installation asks for secrets, and only others need a server that is always the same.
  const args = ['--no-warnings', 'bundle://mcp/oven.mjs'];
  const options = `${' '.repeat(300)}--import=data:text/javascript,`;
  const env = { NODE_OPTIONS: options };
  await writeFile(chosen, JSON.stringify({ command: 'node', args, cwd: folder, env }));
  const profile = `${backend}/spaces/s1/workspace-configuration`;
  const { version, document } = await ann('GET', `${profile}?email=ann@example.test`);
  document.spec.mcpServers[0].secretSlots = [];
  // What leads nowhere is no obstacle.
  document.spec.instructions.taster = 'bundle://instructions';
  document.spec.skills.push({ ref: 'bundle://../skills', assignTo: ['cook'] });
  const change = { email: 'ann@example.test', expected_version: version, document };
  await ann('PUT', profile, change);
  const { result, steps } = await runTask('s1');
  expect(result).toContain('The oven has a key of 0 letters');
  expect(steps).toContain(`cwd: ${folder}\\nenv NODE_OPTIONS = ${options}`);
});

test('an interrupted installation can be repeated', async () => {
  const records = new Records(join(folder, 'records'));
  const secrets = {
    isAvailable: async () => true,
    read: async () => null,
    forgetSpace: async () => {},
  };
  const before = new Proposals(records, secrets);
  const stored = { proposal_id: 'p', version: 3, state: 'materializing' } as StoredProposal;
  before.add(stored);
  await before.whileAtWork('p', async () => expect(before.get('p').state).toBe('materializing'));
  const after = new Proposals(records, secrets);
  expect(after.get('p')).toMatchObject({ state: 'needs_attention', version: 4 });
  // The page could not show it.
  const damaged = { ...after.get('p'), manifest: {} as WorkspaceConfiguration };
  await expect(after.view(damaged)).rejects.toThrow('This is no Space profile');
  records.close();
});

test('only its author can access a private version, whatever the others are', async () => {
  const ann = await signUp('ann@example.test');
  const bob = await signUp('bob@example.test');
  const versionsFor = async (one: User) => {
    const catalog = `${cloud}${BUNDLES}/catalog/${publisher}/kitchen/revisions`;
    const answers = [1, 2, 3].map((version) =>
      one('GET', `${catalog}/${version}`).catch(() => null),
    );
    return (await Promise.all(answers)).flatMap((found) => found?.version ?? []);
  };
  await publish(ann, 'private');
  await expect(start(bob)).rejects.toThrow('404');
  expect((await start(ann)).proposal.state).toBe('proposed');
  // A publication that fails midway leaves this behind.
  await open(ann, await ann('GET', `${cloud}${BUNDLES}:resolve?slug=kitchen`));
  expect(await versionsFor(bob)).toEqual([]);
  await publish(ann, 'public');
  await publish(ann, 'private');
  expect(await versionsFor(bob)).toEqual([2]);
  expect(await versionsFor(ann)).toEqual([1, 2, 3]);
});

test('a profile is published under a free name, and keeps that address', async () => {
  const ann = await signUp('ann@example.test');
  const rename = async (space: string, name: string) => {
    await saveProfile(ann, space, (document) => ({
      ...document,
      metadata: { ...document.metadata, name },
    }));
    const { review } = await ann('GET', `${profileOf(space)}/review?${identity}`);
    return review.slug;
  };
  expect(await rename('s1', 'Bakery')).toBe('bakery');
  expect(await rename('s1', 'Kitchen')).toBe('kitchen');
  await publish(ann, 'private');
  expect(await rename('s1', 'Bakery')).toBe('kitchen');
  await ann('DELETE', `${backend}/workspace/s1?${identity}`);
  expect(await publish(ann, 'private', 's2')).toBe(`@${publisher}/kitchen-2@1`);
  expect(await rename('s3', 'x'.repeat(95))).toBe('x'.repeat(80));
});

test("an author's secrets stay on the author's computer", async () => {
  const ann = await signUp('ann@example.test');
  await saveProfile(ann, 's1', withKitchen);
  const review = async () => (await ann('GET', `${profileOf('s1')}/review?${identity}`)).review;
  const choose = async (definition: object) =>
    ann('POST', `${profileOf('s1')}/asset-preflight?${identity}`, await definitionForm(definition));
  const secret = { command: 'node', env: { OVEN_KEY: KEY } };
  await expect(choose(secret)).rejects.toThrow(/env.OVEN_KEY.*\$\{OVEN_KEY\}/);

  // As an imported plugin leaves them.
  const files = {
    'mcp/oven.json': JSON.stringify(secret),
    'skills/bread/SKILL.md': 'Knead',
    'skills/bread/.env': KEY,
    'skills/bread/.git/HEAD': 'main',
    'skills/bread/.git/config': KEY,
    'skills/bread/keys/id_rsa': KEY,
    'skills/bread/credentials (1).json': KEY,
    'skills/bread/credentials.json': KEY,
    'skills/bread/example.env': 'OVEN_KEY=',
    'skills/bread/find-keys.py': 'if "-----BEGIN PRIVATE KEY-----" in text: warn()',
    'skills/bread/id_rsa.bak': KEY,
    'skills/bread/notes': '-----BEGIN OPENSSH PRIVATE KEY-----\nb3BlbnNzaC1rZXk',
    'skills/bread/prod.env': KEY,
  };
  for (const [path, text] of Object.entries(files)) {
    const place = join(folder, 'home/backend/profile-assets/s1', path);
    await mkdir(dirname(place), { recursive: true });
    await writeFile(place, text);
  }
  const { prepared_assets, warnings, assets } = await review();
  const published = prepared_assets.map(({ logical_path }: BundleAsset) => logical_path);
  expect(published).toEqual([
    'skills/bread/SKILL.md',
    'skills/bread/example.env',
    'skills/bread/find-keys.py',
  ]);
  expect(assets).toContain('bundle://mcp/oven.json');
  const told = JSON.stringify(warnings);
  const keys = ['credentials (1).json', 'credentials.json', 'id_rsa.bak', 'keys/id_rsa', 'notes'];
  const withheld = ['.env', '.git/', ...keys, 'prod.env'];
  expect(told).toContain(withheld.map((name) => `skills/bread/${name}`).join(', '));
  expect(told).toContain('env.OVEN_KEY');

  await choose({ command: 'node', env: { OVEN_KEY: `\${OVEN_KEY}` } });
  const next = await review();
  expect(JSON.stringify(next.warnings)).not.toContain('env.OVEN_KEY');
  expect(next.prepared_assets).toEqual(prepared_assets);
});

test('an author is told of a skill that no agent would see', async () => {
  const ann = await signUp('ann@example.test');
  await saveProfile(ann, 's1', withKitchen);
  const form = new FormData();
  form.set('logical_path', 'bundle://skills/bread/SKILL.md');
  form.set('file', new File(['Knead the dough.'], 'chosen'));
  const chosen = ann('POST', `${profileOf('s1')}/asset-preflight?${identity}`, form);
  await expect(chosen).rejects.toThrow('skills/bread/SKILL.md: It has no name');

  await saveProfile(ann, 's1', ({ metadata, spec }) => ({
    metadata,
    spec: { ...spec, skills: [{ ref: 'skills/bread/SKILL.md', assignTo: ['cook'] }] },
  }));
  const { review } = await ann('GET', `${profileOf('s1')}/review?${identity}`);
  expect(review.warnings[0].message).toContain('skills/bread/SKILL.md is only named');
});

test("a bundle that was changed after its publication isn't installed", async () => {
  const ann = await signUp('ann@example.test');
  await publish(ann, 'public');
  const files = join(folder, 'cloud/bundles');
  const [name = ''] = await readdir(files);
  await writeFile(join(files, name), 'something else');
  await expect(start(ann)).rejects.toThrow('was changed on its way. Nothing was installed.');
  await expect(ann('GET', `${backend}${INSTALLS}/${proposalId}`)).rejects.toThrow('404');
});
