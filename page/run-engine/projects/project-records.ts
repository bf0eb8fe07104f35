/*
 * Translates between a session's runtime and its record in the Space's list, and tells whether a
 * session is still untouched. Merging reads the list into a runtime; syncing writes the runtime
 * back without its chat and queue, which exist only on this page.
 */
import { isPlaceholderProjectName } from '#page/foundation/spaces/space-names.ts';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import type { ProjectRuntime } from './project-types.ts';

/** The list takes precedence, except for placeholder names. */
export function mergeMetaIntoRuntime(
  runtime: ProjectRuntime | undefined,
  meta: ProjectMeta,
): ProjectRuntime {
  const { id, spaceId, name, createdAt, updatedAt, status } = meta;
  // The order of the spreads decides: the values before `runtime` are defaults for a session that
  // has none, and those after it come from the list or prefer it.
  return {
    id,
    createdAt,
    chat: null,
    queuedMessages: [],
    ...runtime,
    spaceId,
    name: runtime ? betterName(runtime, name) : name,
    description: meta.description ?? runtime?.description,
    mode: meta.mode ?? runtime?.mode ?? null,
    workdirMode: meta.workdirMode ?? runtime?.workdirMode ?? null,
    metadata: {
      ...runtime?.metadata,
      ...meta.metadata,
      status: String(meta.metadata?.status ?? status),
      serverSynced: true,
    },
    updatedAt,
  };
}

function betterName({ id, name }: ProjectRuntime, other: string): string {
  const isOnlyHereNamed =
    isPlaceholderProjectName(other, id) && !isPlaceholderProjectName(name, id);
  // An empty name from the list never wins. If both are placeholders or both are real names, the
  // list's is taken.
  return isOnlyHereNamed ? name : other || name;
}

/** Lists show what the Space store holds, so changes must reach it too. */
export function syncProjectMeta(project: ProjectRuntime): void {
  const { chat: _chat, queuedMessages: _queue, spaceId, ...record } = project;
  // No list shows a session without a Space.
  if (!spaceId) return;
  // The list gets just two values, so 'completed' is stored as 'active'. The exact status survives
  // in `metadata`, which merging reads first.
  const status = record.metadata.status === 'archived' ? 'archived' : 'active';
  spaceStore.getState().upsertProjectMetas([{ ...record, spaceId, status }]);
}

/** Whether the user never did anything with it. */
export function isEmptyProject({ chat, queuedMessages }: ProjectRuntime): boolean {
  const [task, ...others] = Object.values(chat?.getState().tasks ?? {});
  // An untouched session has exactly one task, the one made with it. Without a chat or a task
  // nothing can be told about its use, so it doesn't count as empty.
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
