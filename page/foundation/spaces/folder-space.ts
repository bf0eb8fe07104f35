import { currentUser } from '../account/current-user.ts';
import { lastPathSegment } from '../file-names.ts';
import type { Host } from '../host.tsx';
import { answerInTime } from '../requests/answer-in-time.ts';
import { RequestError } from '../requests/service-response.ts';
import { type Translate, translate } from '../texts/translation.ts';
import { createProjectInSpace } from './create-session.ts';
import { getSpaceStore } from './space-store.ts';
import { bindWorkspaceToSpace, fetchWorkspaceCapabilities } from './workspace-binding.ts';

interface FolderSpaceRequest {
  host: Host;
  /** The place in the page that asked for it, stored with the new Space. */
  createdFrom: string;
  projectMetadata?: Record<string, unknown>;
  /** Until the Space is open. */
  cancelled?: AbortSignal;
}

/**
 * Lets the user pick a folder and opens its Space; a new one gets a first session. Returns null when
 * the user cancels.
 */
export async function createSpaceFromFolderPicker({
  host,
  createdFrom,
  projectMetadata,
  cancelled,
}: FolderSpaceRequest): Promise<string | null> {
  const user = currentUser();
  const selectFile = host.desktopApi?.selectFile;
  if (!selectFile || !user) return null;
  const { binding_enabled } = await answerInTime(fetchWorkspaceCapabilities());
  cancelled?.throwIfAborted();
  if (!binding_enabled) throw new FolderBindingUnavailableError();

  const picked = await selectFile({ properties: ['openDirectory'] });
  if (!picked.success && !('canceled' in picked)) throw new Error(picked.error);
  const rootPath = picked.success ? picked.files[0]?.filePath : undefined;
  if (!rootPath) return null;

  const store = getSpaceStore();
  // On a slow cloud, the Spaces may still be loading.
  if (!store.activeSpaceId) await store.hydrateFromServer();
  cancelled?.throwIfAborted();
  const existing = store
    .getAllSpaces()
    .find((space) => space.status !== 'archived' && space.rootPath === rootPath);
  if (existing) {
    store.setActiveSpace(existing.id);
    return existing.id;
  }

  const creation = store.createSpaceOnServer({
    name: lastPathSegment(rootPath) || translate('layout.folder-space'),
    sourceType: 'folder',
    rootPath,
    metadata: { createdFrom },
    setActive: false,
  });
  const spaceId = await answerInTime(creation).catch((error) => {
    // It may be created after all, when nobody waits for it any more.
    void creation.then(store.deleteSpaceOnServer).catch(() => {});
    throw error;
  });
  try {
    await answerInTime(bindWorkspaceToSpace(spaceId, user, rootPath));
    await answerInTime(
      createProjectInSpace({
        spaceId,
        workdirMode: 'direct-write',
        metadata: { createdFrom, ...projectMetadata },
      }),
    );
    cancelled?.throwIfAborted();
    store.setActiveSpace(spaceId);
    return spaceId;
  } catch (error) {
    await answerInTime(store.deleteSpaceOnServer(spaceId)).catch((failure) =>
      console.warn(`Failed to remove folder Space ${spaceId}:`, failure),
    );
    throw error;
  }
}

class FolderBindingUnavailableError extends Error {
  readonly code = 'workspace_binding_disabled';

  constructor() {
    super(translate('layout.workspace-folder-binding-unavailable'));
  }
}

/** The text to show when `createSpaceFromFolderPicker` fails. */
export function folderSpaceErrorMessage(error: unknown, translate: Translate): string {
  const status = error instanceof RequestError ? error.status : undefined;
  const reason = reasonOf(error);
  if (reason.includes('workspace_binding_disabled') || status === 412) {
    return translate('layout.workspace-folder-binding-local-only');
  }
  if (/folder_already_bound_to_other_space|already bound/i.test(reason) || status === 409) {
    return translate('layout.workspace-folder-already-bound');
  }
  if (reason.includes('invalid_workspace_path') || status === 403) {
    return translate('layout.workspace-folder-unavailable');
  }
  return translate('layout.workspace-folder-space-create-failed');
}

/** Joins the error's code, from the backend or this page, and its message. */
function reasonOf(error: unknown): string {
  const { code, message, response } = (error ?? {}) as {
    code?: unknown;
    message?: unknown;
    response?: { data?: { detail?: unknown } };
  };
  const detail = response?.data?.detail;
  const detailCode =
    typeof detail === 'object' ? (detail as { code?: unknown } | null)?.code : detail;
  return [code, detailCode, message].filter((text) => typeof text === 'string').join(' ');
}
