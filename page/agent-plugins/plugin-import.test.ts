/*
 * Tests the import without its user interface, from the choice of a plugin to the converted draft.
 * `openImport` brings an import to the point where only `convert` is left, with a stubbed desktop
 * and answers in place of the server. The tests then change these answers between attempts, and
 * compare the store's state and the requests that were sent. The account and the Spaces are stores
 * shared by the whole module, so they are set again before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi } from '#bridge/contract.ts';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { getSpaceStore, spaceStore } from '#page/foundation/spaces/space-store.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { refusal, startServices } from '#page/testing/services.ts';
import { createPluginImport, type PluginTargetMode } from './plugin-import.ts';

// Imports run before the other statements of a module, but hoisted code runs before them. So
// modules that touch the storage while loading find this one; each test then gets its own.
vi.hoisted(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
});

const INSPECT = 'POST /workspace-bundles/agent-plugins:inspect';
const CONVERT = 'POST /workspace-bundles/agent-plugins:convert';
/**
 * The spaces around the name are deliberate: the suggested name of a new Space is expected without
 * them.
 */
const REVIEW = { review_digest: 'r', metadata: { name: ' Kitchen ' }, convertible: true };
const MADE = { slug: 'kitchen', version: 1, target_space_id: 's' };

const space = (id: string) => ({
  id,
  name: `Space ${id}`,
  status: 'active',
  sourceType: 'blank',
  rootPath: '/home/ann/notes',
});

beforeEach(() => {
  vi.stubGlobal('localStorage', memoryStorage());
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  authStore.setState({ email: 'ann@example.test', user_id: 7 });
  // Two Spaces, so that a test can switch its target from one to the other.
  const spaces = { s: space('s'), t: space('t') };
  spaceStore.setState({ activeSpaceId: 's', spaces, projectsBySpaceId: {} } as never);
});

async function openImport(mode: PluginTargetMode = 'existing') {
  const services = startServices({ [INSPECT]: REVIEW, [CONVERT]: MADE });
  const chosen = {
    canceled: false,
    source_path: '/p/k',
    display_name: 'k',
    source_kind: 'archive',
  };
  const desktopApi = { selectAgentPluginSource: async () => chosen } as unknown as DesktopApi;
  const plugin = createPluginImport({ mode, desktopApi });
  await plugin.choose();
  plugin.setReviewed(true);
  // `now` reads the state at the time of the call, so it must be called again after each step.
  return { ...plugin, services, now: plugin.store.getState };
}

/**
 * Only a persisted draft counts as a saved profile that needs permission to be replaced.
 */
const draft = (version: number, persisted = false) => ({
  version,
  persisted,
  base_revision_id: null,
  document: { metadata: { name: 'Notes' } },
});
const DRAFT = 'GET /spaces/{spaceId}/workspace-configuration';

test('a saved profile is replaced only when the user allows it', async () => {
  const { convert, allowReplacement, services, now } = await openImport();
  services.answer(DRAFT, draft(4, true));
  await convert();
  expect(now().replaced).toEqual({ name: 'Notes', version: 4 });
  // The first attempt stops at the question, before anything is sent to be converted.
  expect(services.requestsTo(CONVERT)).toHaveLength(0);
  allowReplacement(true);
  await convert();
  expect(now().conversion).toEqual(MADE);
  expect(services.requestsTo(CONVERT)[0]?.body).toMatchObject({
    expected_target_draft_version: 4,
    client_request_id: expect.stringMatching(/^agentplugin_/),
  });
});

test('a retry is the same request, until the profile has changed or another Space is chosen', async () => {
  const { convert, setTarget, services, now } = await openImport();
  services.answer(DRAFT, draft(0));
  // One refusal is used up per attempt, and the fourth succeeds. The first leaves the request id
  // as it is, the second leads to a new one, and the third keeps that: ids a, a, b, b.
  const refusals = [
    refusal('Full: /p/k and /p/k'),
    refusal({ code: 'workspace_configuration_changed', message: 'Changed' }, 409),
    refusal({ code: 'review_changed', message: 'Other' }, 409),
  ];
  services.answer(CONVERT, () => refusals.shift() ?? MADE);
  await convert();
  // Each occurrence of the local path is replaced in the message.
  expect(now().error).toBe('Full: the selected Agent Plugin and the selected Agent Plugin');
  await convert();
  await convert();
  await convert();
  const ids = services.requestsTo(CONVERT).map(({ body }) => body?.client_request_id);
  expect([ids[0] === ids[1], ids[1] === ids[2], ids[2] === ids[3]]).toEqual([true, false, true]);
  setTarget('t');
  await convert();
  expect(services.requestsTo(CONVERT).at(-1)?.body).toMatchObject({ target_space_id: 't' });
  // The other target adds a third id to the two from before.
  expect(
    new Set(services.requestsTo(CONVERT).map(({ body }) => body?.client_request_id)).size,
  ).toBe(3);
});

test('a new Space without a folder is deleted, and the next attempt creates another one', async () => {
  const { convert, services, now } = await openImport('create-space');
  expect(now().newSpaceName).toBe('Kitchen');
  // The Space can be created, but no answer is set for its folder yet, so the attempt fails
  // halfway and has to take the Space back.
  services.answer('POST /api/v1/spaces', {
    id: 'new',
    name: 'Kitchen',
    source_type: 'blank',
    status: 'active',
  });
  services.answer('DELETE /api/v1/spaces/{id}' as never, {} as never);
  await convert();
  expect(now()).toMatchObject({
    error: 'Quelix could not create the local Workspace folder.',
    targetSpaceId: null,
  });
  expect(getSpaceStore().getSpaceById('new')).toBeNull();

  // With a folder, the same import succeeds without being chosen or confirmed again.
  services.answer('POST /workspace/scratch', { workspace_root: '/made' });
  services.answer(DRAFT, draft(0));
  await convert();
  expect(now()).toMatchObject({ targetSpaceId: 'new', conversion: MADE });
});
