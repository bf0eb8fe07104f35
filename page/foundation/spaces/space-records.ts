import type { SessionMode, WorkdirMode } from '#api/backend.ts';
import type { CloudProject, CloudSpace } from '#api/cloud.ts';

/** Users have such records on their machines, so names and meanings must not change. */
export interface Space {
  id: string;
  name: string;
  description?: string;
  /** Absent on Spaces that were made before anybody signed in. */
  userId?: number | string;
  sourceType: CloudSpace['source_type'];
  /** The folder on this computer where its agents work. */
  rootPath: string | null;
  rootFingerprint: string | null;
  status: CloudSpace['status'];
  schemaVersion: number;
  /** Epoch milliseconds, here and below. */
  createdAt: number;
  updatedAt: number;
  metadata?: Record<string, unknown>;
}

/** What lists show of a session. Its tasks belong to the run engine. */
export interface ProjectMeta {
  id: string;
  userId?: number | string;
  spaceId: string;
  name: string;
  description?: string;
  mode: SessionMode | null;
  workdirMode: WorkdirMode | null;
  status: string;
  createdAt: number;
  updatedAt: number;
  metadata?: Record<string, unknown>;
}

export const SPACE_SCHEMA_VERSION = 2;

export function toLocalSpace(space: CloudSpace): Space {
  return {
    id: space.id,
    name: space.name,
    description: space.description ?? undefined,
    userId: space.user_id,
    sourceType: space.source_type,
    rootPath: space.root_path ?? null,
    rootFingerprint: space.root_fingerprint ?? null,
    status: space.status,
    schemaVersion: space.schema_version,
    createdAt: parseServerTime(space.created_at),
    updatedAt: parseServerTime(space.updated_at),
    metadata: space.metadata ?? undefined,
  };
}

export function toProjectMeta(project: CloudProject): ProjectMeta {
  const createdAt = parseServerTime(project.created_at);
  return {
    id: project.id,
    userId: project.user_id,
    spaceId: project.space_id,
    name: project.name || 'Project',
    description: project.description ?? undefined,
    mode: project.mode ?? null,
    workdirMode: project.workdir_mode ?? null,
    status: project.status,
    createdAt,
    updatedAt: Math.max(createdAt, parseServerTime(project.updated_at, createdAt)),
    metadata: project.metadata ?? undefined,
  };
}

export function parseServerTime(text: string | null | undefined, fallback = Date.now()): number {
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? fallback : time;
}
