import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import { noticeLeaving } from '../account/auth-store.ts';
import { generateId } from '../ids.ts';
import { inExistingSpace } from './existing-space.ts';
import { runtimeProjects } from './runtime-projects.ts';
import { shareChange } from './shared-changes.ts';
import { isLegacySpace } from './space-kinds.ts';
import { isLocalLegacySpaceId } from './space-state.ts';
import { getSpaceStore } from './space-store.ts';
import { proxyCreateSpaceProject } from './spaces-api.ts';

class LegacySpaceProjectError extends Error {
  override readonly name = 'LegacySpaceProjectError';

  constructor() {
    super('Cannot create a Project inside a legacy Space.');
  }
}

export interface NewSession {
  /** For a session that the cloud may already have. */
  id?: string;
  spaceId: string;
  name?: string;
  description?: string;
  mode?: SessionMode | null;
  workdirMode?: WorkdirMode | null;
  metadata?: Record<string, unknown>;
  /** Whether the workspace shows it at once. Default: true. */
  setActive?: boolean;
}

/**
 * Creates the session in the cloud first, so that all its tasks can be stored there. If the user leaves
 * meanwhile, this page doesn't list it: it isn't the next user's.
 */
export async function createProjectInSpace({
  id = generateId(),
  spaceId,
  name = 'new project',
  description,
  mode = null,
  workdirMode = null,
  metadata,
  setActive = true,
}: NewSession): Promise<{ projectId: string; spaceId: string }> {
  const space = getSpaceStore().getSpaceById(spaceId);
  if (isLocalLegacySpaceId(spaceId) || (space && isLegacySpace(space))) {
    throw new LegacySpaceProjectError();
  }
  const project = {
    id,
    name,
    description,
    mode,
    metadata: { ...metadata, serverSynced: true },
  };
  const hasLeft = noticeLeaving();
  await inExistingSpace(space, () =>
    proxyCreateSpaceProject(spaceId, { ...project, workdir_mode: workdirMode }),
  );
  if (hasLeft()) return { projectId: id, spaceId };
  if (space) shareChange({ kind: 'session-created', space });
  runtimeProjects()?.createProject({ ...project, spaceId, workdirMode, setActive });
  return { projectId: project.id, spaceId };
}
