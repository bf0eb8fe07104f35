import { mkdirSync, realpathSync } from 'node:fs';
import { mkdir, realpath, stat } from 'node:fs/promises';
import { isAbsolute, join, sep } from 'node:path';
import type {
  ChatRunRequest,
  PermissionProfile,
  PermissionProfileChange,
  ProjectFilesQuery,
} from '#api/backend.ts';
import type { User } from '#api/user.ts';
import { safeId, userFolderName } from '#disk/folder-names.ts';
import { isInside } from '#disk/inside.ts';
import type { Records } from '#disk/records.ts';
import { spelledAsThere } from '#disk/spelled-as-there.ts';
import { digestOfRecord } from '../../bundles/manifest.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import type { LastingYeses } from '../work/approvals/permissions.ts';
import type { Approval, LastingState } from '../work/tools/tool.ts';

interface Binding {
  id: string;
  space_id: string;
  user: string;
  /** Where the folder was when it was bound. */
  root: string;
}

/** Other users may have access to the home folder. */
const PRIVATE = { recursive: true, mode: 0o700 };

interface StoredProfile extends PermissionProfile {
  /** The change that led to it. */
  request_id?: string;
  /**
   * What users have allowed for all tasks, and the state on which that relies. Its keys are digests, because commands may
   * contain secrets.
   */
  lasting_yeses?: Record<string, LastingState>;
}

/** A part of the state that may change. */
const RELEASED = '*';

const FIRST_PROFILE: StoredProfile = { profile_name: 'request_approval', revision: 0 };

/** Which folder belongs to each Space, and what agents may do in it. */
export class Workspaces {
  private readonly bindings;
  private readonly profiles;

  constructor(
    records: Records,
    /** Contains everything that agents write for Spaces without a folder chosen by the user. */
    private readonly data: string,
  ) {
    this.bindings = records.table<Binding>('bindings');
    this.profiles = records.table<StoredProfile>('permission_profiles');
  }

  rootOf(spaceId: string, user: User): string | null {
    const bound = this.bindings.get(keyOf(spaceId, user));
    return bound ? this.placeOf(bound.root, spaceId, user) : null;
  }

  /**
   * Returns where a Space's folder is that was at `path` before. If it is one of the backend's own, it
   * is where the data folder is now, and made again if somebody has tidied it away. The user's own
   * folders aren't, because their disk may only be unplugged.
   */
  placeOf(path: string, spaceId: string, { email }: Pick<User, 'email'>): string {
    const own = join(userFolderName(email), `space_${safeId(spaceId)}`);
    if (!path.endsWith(sep + own)) return path;
    const place = join(this.data, own);
    try {
      mkdirSync(place, PRIVATE);
      return realpathSync(place);
    } catch {
      // Whoever needs the folder says that it can't be reached.
      return place;
    }
  }

  async bind(spaceId: string, user: User, path: string): Promise<string> {
    const root = await findFolder(path);
    const other = this.bindings
      .all()
      .filter((one) => one.user === user.email && one.space_id !== spaceId)
      .find((one) => this.placeOf(one.root, one.space_id, user) === root);
    if (other) {
      throw new Refused(409, {
        code: 'folder_already_bound_to_other_space',
        message: say('That folder is already used by another Space.'),
      });
    }
    return this.store(spaceId, user, root);
  }

  async scratch(spaceId: string, user: User): Promise<string> {
    const bound = this.rootOf(spaceId, user);
    if (bound) return bound;
    const own = join(this.data, userFolderName(user.email), `space_${safeId(spaceId)}`);
    return this.store(spaceId, user, this.placeOf(own, spaceId, user));
  }

  unbind(spaceId: string, user: User): void {
    this.bindings.remove(keyOf(spaceId, user));
  }

  keepOnly(spaceIds: string[], user: User): void {
    const kept = new Set(spaceIds);
    this.bindings.removeWhere((one) => one.user === user.email && !kept.has(one.space_id));
  }

  /** Returns the folder in which a run works: the Space's folder, or one just for the run. */
  async folderOf(request: ChatRunRequest): Promise<string> {
    const { space_id: spaceId, space_root_path: given } = request;
    if (request.workdir_mode !== 'artifact-only') {
      const root = given || (spaceId && this.rootOf(spaceId, request));
      if (root) return findFolder(spaceId ? this.placeOf(root, spaceId, request) : root);
    }
    const folder = join(this.outputFolder(request), `task_${safeId(request.task_id)}`);
    await mkdir(folder, PRIVATE);
    return folder;
  }

  /**
   * Returns the folder with a session's files: the Space's folder, or the one that its runs used.
   */
  filesFolder(query: ProjectFilesQuery): string {
    return (query.space_id && this.rootOf(query.space_id, query)) || this.outputFolder(query);
  }

  /** Resolves a path from a request. Refuses files outside the session's folder. */
  async findFile(query: ProjectFilesQuery, path: string): Promise<string> {
    for (const folder of new Set([this.filesFolder(query), this.outputFolder(query)])) {
      const found = await realpath(spelledAsThere(join(folder, path))).catch(() => null);
      if (found && isInside(await realpath(folder), found)) return found;
    }
    throw new Refused(404, say('File not found'));
  }

  profile(spaceId: string): PermissionProfile {
    const { profile_name, revision } = this.profiles.get(spaceId) ?? FIRST_PROFILE;
    return { profile_name, revision };
  }

  changeProfile(
    spaceId: string,
    { profile_name, expected_revision, request_id }: PermissionProfileChange,
  ): PermissionProfile {
    // Browsers repeat requests by themselves when the connection breaks.
    if (request_id && this.profiles.get(spaceId)?.request_id === request_id) {
      return this.profile(spaceId);
    }
    if (this.profile(spaceId).revision !== expected_revision) {
      throw new Refused(409, say('The permissions were changed meanwhile. Look at them again.'));
    }
    return this.setProfile(spaceId, profile_name, request_id);
  }

  setProfile(
    spaceId: string,
    profile_name: PermissionProfile['profile_name'],
    request_id?: string,
  ): PermissionProfile {
    const { revision } = this.profile(spaceId);
    this.profiles.put(spaceId, { profile_name, revision: revision + 1, request_id });
    return this.profile(spaceId);
  }

  /** What the user has allowed for all tasks in the Space. Setting the profile takes it back. */
  lastingYeses({ space_id, workdir_mode, email }: ChatRunRequest): LastingYeses | undefined {
    // Such a task has a folder of its own, in which later ones find nothing again.
    if (!space_id || workdir_mode === 'artifact-only') return;
    const all = () => this.profiles.get(space_id)?.lasting_yeses ?? {};
    const idOf = ({ key }: Approval) => digestOfRecord([email, key]);
    const put = (approval: Approval, state: LastingState) => {
      const profile = this.profiles.get(space_id) ?? FIRST_PROFILE;
      const lasting_yeses = { ...all(), [idOf(approval)]: state };
      // On a full disk, the user is asked again after a restart.
      this.profiles.note(space_id, { ...profile, lasting_yeses });
    };
    return {
      has(approval) {
        const given = all()[idOf(approval)];
        const now = approval.lasting?.state ?? {};
        if (!given) return false;
        const parts = Object.keys({ ...given, ...now });
        return parts.every((part) => given[part] === RELEASED || given[part] === now[part]);
      },
      add: (approval) => put(approval, approval.lasting?.state ?? {}),
      release(approval, parts) {
        const released = Object.fromEntries(parts.map((part) => [part, RELEASED]));
        put(approval, { ...all()[idOf(approval)], ...released });
      },
    };
  }

  removeProfile(spaceId: string): void {
    this.profiles.remove(spaceId);
  }

  private outputFolder({ email, project_id }: Pick<ProjectFilesQuery, 'email' | 'project_id'>) {
    return join(this.data, userFolderName(email), `project_${safeId(project_id)}`);
  }

  private store(spaceId: string, user: User, root: string): string {
    const id = keyOf(spaceId, user);
    this.bindings.put(id, { id, space_id: spaceId, user: user.email, root });
    return root;
  }
}

function keyOf(spaceId: string, { email }: User): string {
  return `${email}|${spaceId}`;
}

/** Returns the real path of a folder that the user chose. */
export async function findFolder(path: string): Promise<string> {
  const found = isAbsolute(path) ? await realpath(path).catch(() => null) : null;
  if (found && (await stat(found)).isDirectory()) return found;
  throw new Refused(403, {
    code: 'invalid_workspace_path',
    message: say('This folder cannot be reached.'),
  });
}

export function workspaceRoutes(
  workspaces: Workspaces,
  /** Deletes everything else that is stored for a Space. */
  forgetSpace: (spaceId: string, user: User) => Promise<void>,
): BackendRoutes {
  return {
    'GET /workspace/capabilities': () => ({ binding_enabled: true }),
    'GET /workspace/current': ({ query }) => {
      const root = workspaces.rootOf(requiredText(query, 'space_id'), userOf(query));
      return { bound: root !== null, workspace_root: root };
    },
    'POST /workspace/bind': async ({ body }) => ({
      workspace_root: await workspaces.bind(
        requiredText(body, 'space_id'),
        userOf(body),
        requiredText(body, 'path'),
      ),
    }),
    'POST /workspace/scratch': async ({ body }) => ({
      workspace_root: await workspaces.scratch(requiredText(body, 'space_id'), userOf(body)),
    }),
    'DELETE /workspace/{spaceId}': async ({ parameters: { spaceId }, query }) => {
      const user = userOf(query);
      workspaces.unbind(spaceId, user);
      await forgetSpace(spaceId, user);
      return {};
    },
    'POST /workspace/reconcile': ({ body }) => {
      workspaces.keepOnly(body.active_space_ids ?? [], userOf(body));
      return {};
    },
  };
}

export function userOf(given: { email?: string; user_id?: string | number }): User {
  return { email: requiredText(given, 'email'), user_id: given.user_id };
}
