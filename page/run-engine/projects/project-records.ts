import { isPlaceholderProjectName } from '#page/foundation/spaces/space-names.ts';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import type { ProjectMetadata, ProjectRuntime } from './project-types.ts';

function runtimeFromMeta(meta: ProjectMeta): ProjectRuntime {
  const { id, spaceId, name, description, mode, workdirMode, createdAt, updatedAt } = meta;
  return {
    chat: null,
    queuedMessages: [],
    id,
    spaceId,
    name,
    description,
    createdAt,
    updatedAt,
    mode,
    workdirMode,
    metadata: syncedMetadata(meta),
  };
}

/** The list takes precedence, except for placeholder names. */
export function mergeMetaIntoRuntime(
  runtime: ProjectRuntime | undefined,
  meta: ProjectMeta,
): ProjectRuntime {
  if (!runtime) return runtimeFromMeta(meta);
  return {
    ...runtime,
    spaceId: meta.spaceId,
    name: betterName(runtime, meta.name),
    description: meta.description ?? runtime.description,
    mode: meta.mode ?? runtime.mode,
    workdirMode: meta.workdirMode ?? runtime.workdirMode,
    metadata: { ...runtime.metadata, ...syncedMetadata(meta) },
    updatedAt: meta.updatedAt,
  };
}

function syncedMetadata({ metadata, status }: ProjectMeta): ProjectMetadata {
  return { ...metadata, status: String(metadata?.status ?? status), serverSynced: true };
}

function betterName({ id, name }: ProjectRuntime, other: string): string {
  const isOnlyHereNamed =
    isPlaceholderProjectName(other, id) && !isPlaceholderProjectName(name, id);
  return isOnlyHereNamed ? name : other || name;
}

/** Returns null for a session without a Space, because no list shows it. */
export function toProjectMetaFromRuntime(project: ProjectRuntime): ProjectMeta | null {
  const { id, spaceId, name, description, mode, workdirMode, createdAt, updatedAt } = project;
  if (!spaceId) return null;
  const status = project.metadata.status === 'archived' ? 'archived' : 'active';
  const { metadata } = project;
  return {
    id,
    spaceId,
    name,
    description,
    mode,
    workdirMode,
    status,
    createdAt,
    updatedAt,
    metadata,
  };
}

/** Whether the user never did anything with it. */
function isEmptyProject({ chat, queuedMessages }: ProjectRuntime): boolean {
  const [task, ...others] = Object.values(chat?.getState().tasks ?? {});
  if (!task || others.length > 0 || queuedMessages.length > 0) return false;
  return (
    task.status === 'pending' &&
    [
      task.messages.length,
      task.summaryTask,
      task.progressValue,
      task.taskTime,
      task.tokens,
      task.elapsed,
      task.isPending,
      task.hasWaitConfirm,
    ].every((trace) => !trace)
  );
}

export const AUTO_CREATED_DESCRIPTION = 'Auto-created project';

/** Whether the page created it by itself and nobody else knows it. */
export function isAutoCreatedEmptyProject(project: ProjectRuntime): boolean {
  const { name, description = '', metadata } = project;
  if (metadata.serverSynced) return false;
  const isPlaceholder =
    metadata.autoCreatedPlaceholder ||
    (isSame(name, 'new project') && isSame(description, AUTO_CREATED_DESCRIPTION));
  return Boolean(isPlaceholder) && isEmptyProject(project);
}

function isSame(text: string, other: string): boolean {
  return text.trim().toLowerCase() === other.toLowerCase();
}
