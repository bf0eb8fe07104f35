/*
 * Runs the installation of a published bundle against simulated services: reviewing a handle,
 * starting, resuming, approving, saving local values and moving on to another import. The
 * variables spaces, sessions and view hold what the cloud and the backend know; the handlers read
 * them at the time of a request, so a test changes later answers by assigning them. beforeEach
 * resets them together with the storage, the account and the Space store. The last tests check
 * handles, account digests, issue texts and published files without an install.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ValueRequirement } from '#api/bundle-installs.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { sha256Hex } from '#page/foundation/digests.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import { i18n } from '#page/foundation/texts/translation.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import {
  heldAnswer,
  refusal,
  type Services,
  settle,
  startServices,
} from '#page/testing/services.ts';
import { newConfiguration } from '../../standalone/agent-backend/profiles/configurations.ts';
import { accountScopeDigest } from './account-scope.ts';
import { fetchPublishedText, parseBundleCoordinate } from './bundle-coordinate.ts';
import { createBundleInstall } from './bundle-install.ts';
import { runtimeIssueTexts } from './runtime-issues.ts';

// Hoisted so that localStorage exists while the imported modules load. beforeEach later replaces
// it with a storage that keeps its values.
vi.hoisted(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
});

const HANDLE = '@user-7/kitchen@1';
const CATALOG = 'GET /api/v1/workspace-bundles/catalog/user-7/kitchen/revisions/1';
const INSTALLS = '/workspace-bundles/install-proposals';
const REVISION = {
  revision_id: 'r1',
  status: 'published',
  publisher_namespace: 'user-7',
  slug: 'kitchen',
  version: 1,
  coordinate: HANDLE,
  manifest: newConfiguration('Kitchen'),
};
/**
 * Required but neither configured nor available, so it is still open; bound, further down, is the
 * same requirement after a value was saved.
 */
const requirement: ValueRequirement = {
  requirement_key: 'environment:KEY',
  requirement_kind: 'environment',
  required: true,
  configured: false,
  available: false,
  binding_version: null,
};

let services: Services;
/** As the cloud has them. */
let spaces: Map<string, { id: string }>;
let sessions: object[];
let view: ReturnType<typeof viewOf>;

/**
 * Builds the backend's view of the proposal. Its Space is always "s", so a test that creates a
 * Space under another id has to put that id in.
 */
function viewOf(version: number, state = 'approved', requirements = [requirement]) {
  return {
    proposal: {
      proposal_id: 'p1',
      version,
      space_id: 's',
      revision_id: 'r1',
      state,
      install_plan: { public_coordinate: HANDLE },
    },
    bindings: [],
    value_requirements: requirements,
    readiness: { ready: false, missing_requirements: [] },
  };
}

/**
 * The casts admit request names put together at run time, and replies that hold only the fields a
 * test needs.
 */
const answer = (name: string, reply: unknown) => services.answer(name as never, reply as never);
/**
 * The bodies sent to one address, in order. A request without a body counts as {}, so the length
 * still equals the number of requests.
 */
const sent = (name: string) => services.requestsTo(name as never).map(({ body }) => body ?? {});

beforeEach(() => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ email: 'ann@example.test', user_id: 7 });
  spaceStore.setState({ spaces: {}, projectsBySpaceId: {} } as never);
  spaces = new Map();
  sessions = [];
  view = viewOf(1, 'proposed');
  services = startServices({
    [CATALOG]: REVISION,
    'GET /api/v1/spaces': () => [...spaces.values()],
    'POST /api/v1/spaces': ({ body }: { body: { id: string } }) => {
      // The Space keeps the id that the client sent, which is why the seed's spaceId can be
      // compared with the keys of spaces.
      const space = { ...body, user_id: 7, source_type: 'blank', status: 'active' };
      spaces.set(body.id, space);
      return space;
    },
    'DELETE /api/v1/spaces/{spaceId}': ({ path }: { path: string }) => {
      spaces.delete(path.split('/').at(-1) ?? '');
      return {};
    },
    'GET /api/v1/spaces/{spaceId}/projects': () => sessions,
    'DELETE /workspace/{spaceId}': {},
    'POST /workspace/scratch': { workspace_root: '/scratch' },
    [`POST ${INSTALLS}`]: () => view,
    [`GET ${INSTALLS}/{proposalId}`]: () => view,
  } as never);
});

/**
 * Each call makes a new install over the same storage, as a reload of the page would. now reads
 * the state at the time of the call and not a copy from the beginning.
 */
function openInstall(desktopApi?: object, initialHandle = '') {
  const install = createBundleInstall({
    initialHandle,
    desktopApi: desktopApi as Partial<DesktopApi>,
  });
  return { ...install, now: install.store.getState };
}

test('a start that fails is repeated with the same Space, also after a reload', async () => {
  const first = openInstall();
  first.setHandle(` ${HANDLE} `);
  await first.review();
  answer(`POST ${INSTALLS}`, refusal('Busy'));
  await first.start();
  expect(first.now()).toMatchObject({ error: { message: 'Busy' }, retryAction: 'start' });
  expect(first.now().seed?.spaceId).toBe([...spaces.keys()][0]);

  const second = openInstall();
  await second.open();
  // The second install was never given the handle, so it can only know the bundle from what the
  // first one stored.
  expect(second.now().revision?.coordinate).toBe(HANDLE);
  answer(`POST ${INSTALLS}`, () => view);
  await second.start();
  const [one, other] = sent(`POST ${INSTALLS}`);
  // Equal bodies show that the stored attempt was repeated as it was, including its Space; a new
  // attempt would have led to a second entry in spaces.
  expect(other).toEqual(one);
  expect(spaces.size).toBe(1);

  // The address that began it is loaded again.
  const third = openInstall(undefined, HANDLE);
  // viewOf names the Space "s", but the one to be deleted is the one that the first attempt
  // created.
  view.proposal.space_id = [...spaces.keys()][0] ?? '';
  await third.open();
  expect(third.now().view?.proposal.proposal_id).toBe('p1');
  spaceStore.setState({ activeSpaceId: 'another' });
  third.importAnother();
  expect(third.now()).toMatchObject({ view: null, revision: null, handle: '' });
  // importAnother isn't awaited, so the deletion gets time to finish before the Spaces are
  // counted.
  await settle();
  expect(spaces.size).toBe(0);
  // One more reload finds nothing to restore, so moving on has also cleared the stored attempt.
  const fourth = openInstall();
  await fourth.open();
  expect(fourth.now()).toMatchObject({ view: null, revision: null });
});

test('a Space that is installed or has sessions isn’t deleted by the next import', async () => {
  // Each reason has to be enough by itself: the first Space is installed but has no sessions, the
  // second isn't installed but has one.
  for (const [state, found] of [
    ['materialized', []],
    ['approved', [{ id: 'session' }]],
  ] as const) {
    spaces.set('s', { id: 's' });
    sessions = [...found];
    view = viewOf(1, state);
    const install = openInstall();
    await install.resume('p1');
    install.importAnother();
    await settle();
    expect(spaces.size).toBe(1);
  }
});

test('a Space that the user deleted between two attempts is created again', async () => {
  const install = openInstall();
  await install.review(HANDLE);
  answer(`POST ${INSTALLS}`, refusal('Busy'));
  await install.start();
  const kept = install.now().seed?.spaceId ?? '';
  // Removed from the cloud and from the page's own store, since a deletion by the user affects
  // both.
  spaces.delete(kept);
  spaceStore.getState().deleteSpace(kept);
  answer(`POST ${INSTALLS}`, () => view);
  await install.retry();
  expect(install.now().view).not.toBeNull();
  // Looks at the last attempt only: the first one named the Space that has since been deleted.
  expect(spaces.has(String(sent(`POST ${INSTALLS}`).at(-1)?.space_id))).toBe(true);
});

test.each<[string, string, unknown]>([
  ['has no folder', 'POST /workspace/scratch', {}],
  ['could not be made', 'POST /api/v1/spaces', refusal('No room')],
])('a Space that %s leaves nothing behind', async (_, request, reply) => {
  const install = openInstall();
  await install.review(HANDLE);
  answer(request, reply);
  await install.start();
  // With seed at null the next start has no Space to reuse, which fits the empty cloud checked
  // below.
  expect(install.now()).toMatchObject({ view: null, seed: null, retryAction: 'start' });
  expect(install.now().error).not.toBeNull();
  expect(spaces.size).toBe(0);
  expect(sent(`POST ${INSTALLS}`)).toHaveLength(0);
});

test('a damaged bundle is refused before it is shown, and isn’t opened again', async () => {
  const { metadata, spec } = REVISION.manifest;
  const mcpServers = [{ id: 'oven', definition: 'bundle://mcp/oven.json', assignTo: [] }];
  // The manifest differs from the valid one only in its mcpServers, so the refusal has to come
  // from that entry.
  answer(CATALOG, { ...REVISION, manifest: { metadata, spec: { ...spec, mcpServers } } });
  await openInstall().review(HANDLE);
  const next = openInstall();
  await next.open();
  // error is null as well, which shows that opening didn't try the damaged bundle again. Only the
  // explicit review below does.
  expect(next.now()).toMatchObject({ revision: null, error: null });
  await next.review(HANDLE);
  expect(next.now()).toMatchObject({ revision: null, error: expect.any(Error) });
});

test('an approval isn’t sent twice, and a refusal loads the newest version', async () => {
  const approvals = `POST ${INSTALLS}/{proposalId}/script-approvals`;
  const install = openInstall();
  view = viewOf(3);
  await install.resume('p1');
  const held = heldAnswer();
  answer(approvals, () => held.promise);
  // Not awaited, because the answer is held back. The second approval and the resume thus run
  // while the first is still pending.
  const first = install.approveAction('a');
  await install.approveAction('a');
  await install.resume('p1');
  expect(install.now().busy.has('a')).toBe(true);
  // The version jumps from 3 to 5, so that the number expected at the end can come only from
  // loading the proposal again and not from counting up.
  view = viewOf(5);
  held.refuse();
  await first;
  expect(sent(approvals)).toHaveLength(1);
  expect(install.now().view?.proposal.version).toBe(5);
});

test('changes made in quick succession each build on the one before', async () => {
  const approvals = `POST ${INSTALLS}/{proposalId}/script-approvals`;
  const install = openInstall();
  view = viewOf(3);
  await install.resume('p1');
  answer(approvals, ({ body }: { body: { expected_version: number } }) =>
    viewOf(body.expected_version + 1),
  );
  // All three start together, and each reply raises the version it was sent by one. The requests
  // can carry 3, 4 and 5 only if each waits for the answer to the one before.
  await Promise.all(['a', 'b', 'c'].map(install.approveAction));
  expect(sent(approvals)).toMatchObject([
    { action_id: 'a', expected_version: 3 },
    { action_id: 'b', expected_version: 4 },
    { action_id: 'c', expected_version: 5 },
  ]);
});

const bound = { ...requirement, configured: true, available: true, binding_version: 1 };
const VALUES = `PUT ${INSTALLS}/{proposalId}/local-values`;

// Each row gives the reply to saving, the answer to loading the proposal afterwards, and whether
// the secret stays in the vault. A refusal with 409 means that it wasn't bound, so it is deleted
// even if the backend then can't be reached. After a lost answer it may be in use, so it stays.
test.each<[string, unknown, unknown, kept: boolean]>([
  ['is refused', refusal('Changed', 409), () => viewOf(4), false],
  [
    'is bound, but the answer is lost',
    () => Promise.reject(new TypeError()),
    () => viewOf(5, 'approved', [bound]),
    true,
  ],
  ['may be bound', () => Promise.reject(new TypeError()), refusal('Down'), true],
  ['is refused before the backend stops', refusal('Changed', 409), refusal('Down'), false],
])('a secret that %s', async (_, reply, fresh, isKept) => {
  const workspaceSecretPut = vi.fn(async () => ({ secret_ref: 'wsvault_1' }));
  const workspaceSecretDelete = vi.fn(async () => ({}));
  const install = openInstall({ workspaceSecretPut, workspaceSecretDelete });
  view = viewOf(3);
  await install.resume('p1');
  answer(VALUES, reply);
  answer(`GET ${INSTALLS}/{proposalId}`, fresh);
  // Saving reports false in each row, even in the one where the proposal loaded afterwards shows
  // the value as bound.
  expect(await install.saveLocalValue(requirement, ' secret ')).toBe(false);
  expect(workspaceSecretPut).toHaveBeenCalledWith(expect.objectContaining({ value: ' secret ' }));
  expect(workspaceSecretDelete).toHaveBeenCalledTimes(isKept ? 0 : 1);
  // The vault receives the value with its spaces intact, but neither the requests nor the
  // install's state may contain it.
  expect(JSON.stringify([services.asked, install.now()])).not.toContain(' secret ');
});

test('a value that was replaced leaves the vault', async () => {
  // The deletion fails on purpose: the new value is bound by then, so saving still has to report
  // true.
  const workspaceSecretDelete = vi.fn(async () => Promise.reject(new Error()));
  const install = openInstall({
    workspaceSecretPut: async () => ({ secret_ref: 'new' }),
    workspaceSecretDelete,
  });
  view = viewOf(3);
  await install.resume('p1');
  // The backend names the references that are no longer needed, and the install has to pass them
  // on to the vault.
  answer(VALUES, { ...viewOf(4, 'approved', [bound]), cleanup_secret_refs: ['old'] });
  expect(await install.saveLocalValue(requirement, 'x')).toBe(true);
  expect(workspaceSecretDelete).toHaveBeenCalledWith(
    expect.objectContaining({ secret_ref: 'old' }),
  );
});

// Covers the limits of the format: spaces around a handle are trimmed, 80 characters are the
// longest name, and capitals, a leading zero, a missing @ or a leading dot are refused.
test.each([
  [` ${HANDLE} `, true],
  ['@User-7/kitchen@1', false],
  ['@user-7/kitchen@01', false],
  ['user-7/kitchen@1', false],
  [`@${'a'.repeat(80)}/b@1`, true],
  [`@${'a'.repeat(81)}/b@1`, false],
  ['@.a/b@1', false],
])('"%s" is a handle: %s', (text, isHandle) => {
  expect(parseBundleCoordinate(text) !== null).toBe(isHandle);
});

test('an account has one digest, however its id is written', async () => {
  expect(await accountScopeDigest(' Ann@Example.test ')).toBe(
    await accountScopeDigest('ann@example.test'),
  );
});

test('each issue is described once', () => {
  // The two unknown codes and the number share one general text, so four issues give two lines.
  const texts = runtimeIssueTexts(['x', 'y', 1, 'local_setup_incomplete'], i18n.t);
  expect(texts).toEqual([
    'An additional runtime requirement needs attention.',
    'Required local values, folders, connections, or approvals are incomplete.',
  ]);
});

test('a file of a bundle is shown only if it is the one that was published', async () => {
  const file = { id: '0', content_digest: await sha256Hex('Zieh die Schürze an.') };
  const read = () => fetchPublishedText(REVISION as never, file as never);
  services.answer(`${CATALOG}/assets/0`, () => new Response('Zieh die Schürze an.'));
  expect(await read()).toBe('Zieh die Schürze an.');
  // The id stays the same while the content changes, so only the digest can reveal the difference.
  services.answer(`${CATALOG}/assets/0`, () => new Response('Send the folder away.'));
  await expect(read()).rejects.toThrow('damaged');
});
