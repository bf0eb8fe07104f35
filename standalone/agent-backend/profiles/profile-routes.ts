/*
 * Serves a Space's profile and its permission mode, and keeps the two in step. Saving a profile
 * passes a changed approval mode on to the workspace, and changing the mode makes the profile
 * follow. The two functions above the routes translate between their names. Both kinds of write
 * carry the version or revision that the client last saw, so that an outdated window can't
 * overwrite newer settings.
 */
import type { PermissionProfile } from '#api/backend.ts';
import type { User } from '#api/user.ts';
import { checkConfiguration } from '../../bundles/manifest.ts';
import type { BackendRoutes } from '../account.ts';
import { userOf, type Workspaces } from '../spaces/workspaces.ts';
import type { Configurations } from './configurations.ts';

type PermissionName = PermissionProfile['profile_name'];

/**
 * A profile's approval modes, and the composer's names for them. The composer doesn't have
 * `workspace_write`.
 */
const PERMISSIONS: Record<string, PermissionName> = {
  request_approval: 'request_approval',
  auto_review: 'auto_reviewer',
  workspace_write: 'request_approval',
  full_access: 'full_access',
};

/**
 * A mode that isn't in the table becomes `request_approval`.
 */
export function permissionOf(approvalMode: string): PermissionName {
  return PERMISSIONS[approvalMode] ?? 'request_approval';
}

/**
 * Returns the profile's name for it. Profiles have no `read_only`; the closest mode asks before
 * everything else.
 */
export function approvalModeOf(permission: PermissionName): string {
  if (permission === 'read_only') return 'request_approval';
  // Takes the first match, so the order of the table matters: `request_approval` has to stay
  // before `workspace_write`, which maps to the same permission.
  return Object.keys(PERMISSIONS).find((mode) => PERMISSIONS[mode] === permission) ?? '';
}

interface ProfilePlaces {
  configurations: Configurations;
  workspaces: Workspaces;
  /** Turns the versioning of a Space's files on or off. */
  keepVersions(spaceId: string, user: User, isOn: boolean): Promise<void>;
}

export function profileRoutes({
  configurations,
  workspaces,
  keepVersions,
}: ProfilePlaces): BackendRoutes {
  return {
    'GET /spaces/{spaceId}/workspace-configuration': ({ parameters, query }) =>
      configurations.draft(parameters.spaceId, { name: query.name, user: userOf(query) }),
    'PUT /spaces/{spaceId}/workspace-configuration': async ({ parameters, body }) => {
      const { spaceId } = parameters;
      const user = userOf(body);
      const document = checkConfiguration(body.document);
      const before = configurations.draft(spaceId, { user }).document.spec;
      const { git, permissions } = document.spec;
      // Checked before `keepVersions`, so that an outdated request doesn't switch the versioning.
      // `save` gets the version again because other requests can run during the `await`.
      configurations.checkVersion(spaceId, body.expected_version);
      // Comes before saving: if it fails, the profile stays as it was.
      if (git.enabled !== before.git.enabled) await keepVersions(spaceId, user, git.enabled);
      const saved = configurations.save(spaceId, document, body.expected_version);
      // Sets the mode only if the profile's mode was changed. A Space with `read_only` shows
      // `request_approval` in its profile, so saving another setting would otherwise turn
      // `read_only` into `request_approval`.
      if (permissions.profile !== before.permissions.profile) {
        workspaces.setProfile(spaceId, permissionOf(permissions.profile));
      }
      return saved;
    },
    'GET /spaces/{spaceId}/permission-profile': ({ parameters }) =>
      workspaces.profile(parameters.spaceId),
    'PUT /spaces/{spaceId}/permission-profile': ({ parameters: { spaceId }, body }) => {
      // Throws for an outdated revision, and then the profile isn't touched.
      const changed = workspaces.changeProfile(spaceId, body);
      const profile = approvalModeOf(changed.profile_name);
      configurations.follow(spaceId, { permissions: { profile } });
      return changed;
    },
  };
}
