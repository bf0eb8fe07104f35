/*
 * Calls the route handlers directly, without a server, on real records in a temporary folder that
 * is new for each test. Only the versioning of files is mocked. The helpers `read`, `write` and
 * `permit` stand for the requests of a window: a draft that was read carries the version that
 * `write` sends back, which lets the tests play an outdated window.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceConfigurationDraft } from '#api/workspace-configuration.ts';
import { Records } from '#disk/records.ts';
import { Workspaces } from '../spaces/workspaces.ts';
import { Configurations } from './configurations.ts';
import { approvalModeOf, profileRoutes } from './profile-routes.ts';

const user = { email: 'ann@example.test' };
const parameters = { spaceId: 's1' };
const PROFILE = '/spaces/{spaceId}/workspace-configuration';
const PERMISSIONS = '/spaces/{spaceId}/permission-profile';

let folder: string;
let records: Records;
let workspaces: Workspaces;
let configurations: Configurations;
let routes: ReturnType<typeof profileRoutes>;
/**
 * Shared by the tests and not cleared here, so they look at the last call instead of counting
 * calls.
 */
const keepVersions = vi.fn(async () => {});

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-profiles-'));
  records = new Records(join(folder, 'records'));
  workspaces = new Workspaces(records, folder);
  // Gives profiles their permissions from the Space's current mode. This is how a profile that was
  // never saved can show what `permit` has set.
  configurations = new Configurations(records, (id) => ({
    permissions: { profile: approvalModeOf(workspaces.profile(id).profile_name) },
  }));
  routes = profileRoutes({ configurations, workspaces, keepVersions });
});
afterEach(async () => {
  // The records lie in this folder, so they are closed before it is deleted.
  records.close();
  await rm(folder, { recursive: true });
});

const read = async () =>
  (await routes[`GET ${PROFILE}`]?.({
    parameters,
    query: { ...user, name: 'Kitchen' },
  } as never)) as WorkspaceConfigurationDraft;

const write = (draft: WorkspaceConfigurationDraft) =>
  routes[`PUT ${PROFILE}`]?.({
    parameters,
    body: { ...user, expected_version: draft.version, document: draft.document },
  } as never) as Promise<WorkspaceConfigurationDraft>;

/**
 * The default is evaluated at each call, so it is the current revision unless a test passes an
 * older one.
 */
const permit = (profile_name: string, expected_revision = workspaces.profile('s1').revision) =>
  routes[`PUT ${PERMISSIONS}`]?.({
    parameters,
    body: { profile_name, expected_revision },
  } as never);

test('a Space has the same permissions in its profile and next to the message box', async () => {
  await permit('full_access');
  const first = await read();
  expect(first).toMatchObject({ persisted: false, document: { metadata: { name: 'Kitchen' } } });
  expect(first.document.spec.permissions.profile).toBe('full_access');

  // The two sides name this mode differently: `auto_review` in the profile is `auto_reviewer` for
  // the workspace.
  first.document.spec.permissions = { profile: 'auto_review' };
  const saved = await write(first);
  expect(workspaces.profile('s1').profile_name).toBe('auto_reviewer');

  await permit('read_only');
  // This handler isn't async and throws at once, so the call is wrapped in a function instead of
  // using `rejects`.
  expect(() => permit('full_access', 1)).toThrow('changed meanwhile');
  // A window with an older profile must not restore its permissions.
  await expect(write(saved)).rejects.toMatchObject({ status: 409 });
  // Profiles have no `read_only`, so they show `request_approval` for it.
  expect((await read()).document.spec.permissions.profile).toBe('request_approval');
});

test("a profile isn't saved if the versions that it turns on can't be kept", async () => {
  // Fails only once, so the second `write` below can succeed.
  keepVersions.mockRejectedValueOnce(new Error('Git is not installed.'));
  const draft = await read();
  draft.document.spec.git = { enabled: true, remotePolicy: 'deny' };
  await expect(write(draft)).rejects.toThrow('Git is not installed.');
  // Shows that the failure came before anything was saved. The version is therefore unchanged, and
  // the same draft can be written again.
  expect((await read()).persisted).toBe(false);
  await write(draft);
  expect(keepVersions).toHaveBeenLastCalledWith('s1', expect.objectContaining(user), true);
});

test('a damaged profile is refused, and one in storage can still be read', async () => {
  const draft = await read();
  // The skill has nothing but its `ref`, and `as never` gets it past the type checker.
  const skills = [{ ref: 'bundle://skills/tea/SKILL.md' }] as never;
  const document = { ...draft.document, spec: { ...draft.document.spec, skills } };
  await expect(write({ ...draft, document })).rejects.toMatchObject({ status: 422 });

  const stored = { ...draft, persisted: true, document };
  // Goes straight to the table, because the route would refuse this document.
  records.table('workspace_configurations').put('s1', stored);
  records.table('workspace_configurations').put('s2', { ...stored, document: {} });
  // Reading drops the damaged skill and keeps the rest, so the result equals the draft from
  // before.
  expect((await read()).document).toEqual(draft.document);
});
