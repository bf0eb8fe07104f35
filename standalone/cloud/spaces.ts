/*
 * Answers the requests that list, create, change and delete Spaces and the projects in them, which
 * are the users' sessions. Handlers for an existing Space or project first load it through an
 * ownership check, then write a changed copy back to its table. Deleting a Space also clears its
 * sessions through the callbacks in `sessions`, because their histories and automations are kept
 * elsewhere. Project records outlive that as emptied, archived ones, whereas the Space's own
 * record is removed.
 */
import { randomUUID } from 'node:crypto';
import type { CloudProject, CloudRequests, CloudSpace, NewSpace } from '#api/cloud.ts';
import type { Records } from '#disk/records.ts';
import { Refused, type Routes, requiredText } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';

const SCHEMA_VERSION = 2;
/** What is left of a session whose Space was deleted. */
const FORGOTTEN = { status: 'archived', name: '', description: null, metadata: {} } as const;

/** Spaces and their sessions. Only their owner can access them. */
export function spaceRoutes(
  records: Records,
  sessions: {
    /** Sessions that have records of the Space, even if it doesn't list them. */
    in(caller: Account, spaceId: string): string[];
    /** Deletes everything else that is stored for a session. */
    forget(caller: Account, projectId: string): Promise<void>;
    /** Deletes what would start tasks in a session that nobody sees any more. */
    endAutomations(caller: Account, projectId: string): void;
    /** Called when some were deleted. */
    onDeleted(): void;
  },
): Routes<CloudRequests, Account> {
  const spaces = records.table<CloudSpace>('spaces');
  const projects = records.table<CloudProject>('projects');

  // A missing Space and one of another user get the same answer.
  function spaceOf(caller: Account, id: string): CloudSpace {
    const space = spaces.get(id);
    if (space?.user_id !== caller.id) throw new Refused(404, say('Space not found'));
    return space;
  }

  // The Space must match too: a caller's own project is not found under another of their Spaces.
  function projectOf(caller: Account, at: { spaceId: string; projectId: string }): CloudProject {
    const project = projects.get(at.projectId);
    if (project?.user_id !== caller.id || project.space_id !== at.spaceId) {
      throw new Refused(404, say('Project not found'));
    }
    return project;
  }

  // An id that the caller already uses returns the stored Space as it is, and the other given
  // fields are ignored.
  function create(caller: Account, given: NewSpace): CloudSpace {
    const id = given.id || `space_${randomUUID().replaceAll('-', '')}`;
    const existing = spaces.get(id);
    if (existing && existing.user_id !== caller.id)
      throw new Refused(409, 'This id is already in use');
    // A repeated request must not create a second Space.
    if (existing) return existing;
    const now = new Date().toISOString();
    return spaces.put(id, {
      id,
      name: given.name,
      description: given.description ?? null,
      user_id: caller.id,
      source_type: given.source_type ?? 'blank',
      root_path: given.root_path ?? null,
      root_fingerprint: given.root_fingerprint ?? null,
      status: 'active',
      schema_version: SCHEMA_VERSION,
      created_at: now,
      updated_at: now,
      metadata: given.metadata ?? {},
    });
  }

  // Doesn't check the owner, so pass only what `spaceOf` returned. The time comes last in the
  // copy, so `change` can't override it.
  function update(space: CloudSpace, change: Partial<CloudSpace>): CloudSpace {
    return spaces.put(space.id, { ...space, ...change, updated_at: new Date().toISOString() });
  }

  function updateProject(project: CloudProject, change: Partial<CloudProject>): CloudProject {
    return projects.put(project.id, {
      ...project,
      ...change,
      updated_at: new Date().toISOString(),
    });
  }

  return {
    'GET /api/v1/spaces': ({ caller }) =>
      spaces.all().filter((space) => space.user_id === caller.id),
    'POST /api/v1/spaces': ({ caller, body }) => {
      requiredText(body, 'name');
      return create(caller, body);
    },
    'POST /api/v1/spaces/legacy': ({ caller }) =>
      spaces.all().find((one) => one.user_id === caller.id && one.source_type === 'legacy') ??
      create(caller, {
        name: 'Legacy Space',
        source_type: 'legacy',
        metadata: { legacy: true },
      }),
    'PATCH /api/v1/spaces/{spaceId}': ({ caller, parameters, body }) => {
      const space = spaceOf(caller, parameters.spaceId);
      // Null means different things here: `{ name: null, description: null }` keeps the name but
      // clears the description.
      return update(space, {
        ...chosen(body, ['name', 'source_type', 'status']),
        ...chosenOrNull(body, ['description', 'root_path', 'root_fingerprint']),
        metadata: merged(space.metadata, body.metadata),
      });
    },
    'DELETE /api/v1/spaces/{spaceId}': async ({ caller, parameters }) => {
      const { id } = spaceOf(caller, parameters.spaceId);
      const listed = projects.all().filter((project) => project.space_id === id);
      // Sessions with a project record are left out: those of this Space are already in `listed`,
      // and one that now belongs to another Space must not be deleted with this one.
      const unlisted = sessions.in(caller, id).filter((session) => !projects.get(session));
      // The set matters because `sessions.in` may name a session twice, for its history and for
      // its automations.
      for (const session of new Set([...listed.map((project) => project.id), ...unlisted])) {
        // If this fails, the request ends before the Space is removed, so its owner can still find
        // it and repeat the deletion.
        await sessions.forget(caller, session);
        // Read again after the wait, so that the update starts from the current record. Unlisted
        // sessions have none.
        const project = projects.get(session);
        // An agent backend that learned only of the deleted tasks would keep the messages that wait.
        if (project) updateProject(project, FORGOTTEN);
      }
      spaces.remove(id);
      sessions.onDeleted();
      records.eraseRemoved();
      return {};
    },

    'GET /api/v1/spaces/{spaceId}/projects': ({ caller, parameters }) => {
      const { id } = spaceOf(caller, parameters.spaceId);
      // Archived projects are included.
      return projects.all().filter((project) => project.space_id === id);
    },
    'POST /api/v1/spaces/{spaceId}/projects': ({ caller, parameters, body }) => {
      const space = spaceOf(caller, parameters.spaceId);
      const id = requiredText(body, 'id');
      const existing = projects.get(id);
      // A repeated request gets the stored project unchanged. If the id belongs to another user or
      // another Space, `projectOf` refuses it as not found.
      if (existing) {
        return projectOf(caller, { spaceId: space.id, projectId: id });
      }
      const now = new Date().toISOString();
      return projects.put(id, {
        id,
        user_id: caller.id,
        space_id: space.id,
        name: body.name,
        description: body.description ?? null,
        mode: body.mode ?? null,
        workdir_mode: body.workdir_mode ?? null,
        status: 'active',
        created_at: now,
        updated_at: now,
        metadata: body.metadata ?? {},
      });
    },
    'PATCH /api/v1/spaces/{spaceId}/projects/{projectId}': ({ caller, parameters, body }) => {
      const project = projectOf(caller, parameters);
      // This is how pages delete a session.
      const isDeletion = body.status === 'archived';
      // Unlike the deletion of a Space, this doesn't call `forget`: the session is only archived,
      // and what would start new tasks in it is removed.
      if (isDeletion) sessions.endAutomations(caller, project.id);
      const changed = updateProject(project, {
        ...chosen(body, ['name', 'status']),
        ...chosenOrNull(body, ['description', 'mode', 'workdir_mode']),
        metadata: merged(project.metadata, body.metadata),
      });
      // Called after the change is stored, so the project is already archived by then.
      if (isDeletion) sessions.onDeleted();
      return changed;
    },
    'POST /api/v1/spaces/{spaceId}/projects/{projectId}/refresh': ({ caller, parameters }) =>
      updateProject(projectOf(caller, parameters), { base_snapshot_id: randomUUID() }),
    // Agents write directly into the Space's folder, so there is never anything to apply.
    'GET /api/v1/spaces/{spaceId}/projects/{projectId}/overlays': ({ caller, parameters }) => {
      projectOf(caller, parameters);
      return { overlays: [] };
    },
    'POST /api/v1/spaces/{spaceId}/projects/{projectId}/apply': ({ caller, parameters }) => {
      projectOf(caller, parameters);
      return { overlays: [] };
    },
    'POST /api/v1/spaces/{spaceId}/projects/{projectId}/discard': ({ caller, parameters }) => {
      // Called only for its check, so that a project the caller can't access is answered with 404
      // rather than 409.
      projectOf(caller, parameters);
      throw new Refused(409, say('The changes are already in the Space'));
    },
  };
}

/**
 * Picks the fields to change, without those that are missing or null. An empty string counts as
 * given: `{ name: '', status: null }` yields `{ name: '' }`.
 */
function chosen<Given extends object, Key extends keyof Given>(given: Given, keys: Key[]) {
  const entries = keys.flatMap((key) => (given[key] == null ? [] : [[key, given[key]]]));
  return Object.fromEntries(entries) as { [Name in Key]?: NonNullable<Given[Name]> };
}

/**
 * Leaves out only undefined fields, so that a null reaches the record and clears the field there.
 */
function chosenOrNull<Given extends object, Key extends keyof Given>(given: Given, keys: Key[]) {
  const entries = keys.flatMap((key) => (given[key] === undefined ? [] : [[key, given[key]]]));
  return Object.fromEntries(entries) as { [Name in Key]?: Exclude<Given[Name], undefined> };
}

/** Merges key by key. Null removes a key. */
function merged(
  before: Record<string, unknown>,
  change: Record<string, unknown> | null | undefined,
): Record<string, unknown> {
  // With `{ a: 1, b: 2 }` before and `{ b: null, c: 3 }` as the change, the result is `{ a: 1, c:
  // 3 }`. A missing change spreads to nothing. Nested objects are replaced whole.
  const entries = Object.entries({ ...before, ...change });
  return Object.fromEntries(entries.filter(([, value]) => value !== null));
}
