/*
 * Works out whether a run's file can be opened and in what form, then hands it to the tab store
 * for preview. Checking and opening both go through the same lookup, so they agree on what can be
 * reached. In the desktop app the resolved file is used as it is, while in a browser a local file
 * is given a backend address. Showing a file in the file manager is separate and works through the
 * desktop bridge alone.
 */
import { useMemo } from 'react';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { pathInFolder } from '#page/foundation/file-names.ts';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { configuredBackendEndpoint } from '#page/foundation/requests/connection.ts';
import { toSafeHttpUrl } from '#page/foundation/tabs/browser-address.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { TaskFileEntry } from '#page/run-engine/chat/index.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { normalizeRelativePath, resolveOpenableArtifact } from '../../../run-reader/index.ts';

/** Opens files in the session's preview. */
export function useFileOpening(rootFolder?: string | null) {
  const { desktopIpc } = useHost();
  // Subscribed to, so that the functions below are rebuilt when the preview belongs to another
  // project.
  const projectId = usePageTabStore((state) => state.sessionPreviewProjectId);
  return useMemo(() => {
    /** Returns the file as its preview needs it, or undefined if it can't be reached. */
    const findFile = (file: TaskFileEntry) => {
      const found = resolveOpenableArtifact(file, rootFolder);
      // Nothing to rewrite here: the desktop app takes the file as it was resolved, and a remote
      // file or a web address can be loaded directly. An unresolved file is passed on as
      // undefined.
      if (desktopIpc || !found || found.isRemote || toSafeHttpUrl(found.path)) return found;
      return servedFile(found, rootFolder, projectId);
    };
    return {
      findFile,
      canOpenFile: (file: TaskFileEntry) => findFile(file) !== undefined,
      openFile(file: TaskFileEntry): void {
        // Looked up again rather than relying on an earlier check. A file that can't be reached is
        // ignored without a message.
        const found = findFile(file);
        if (found) getPageTabStore().openFilePreview(found);
      },
    };
  }, [desktopIpc, rootFolder, projectId]);
}

/** An ordinary browser reaches the session's files through the backend. */
function servedFile(
  file: TaskFileEntry,
  rootFolder: string | null | undefined,
  projectId: string | null,
): TaskFileEntry | undefined {
  const { email } = getAuthStore();
  const session = getProjectStore().getProjectById(projectId);
  // A relative path on the entry is preferred. Otherwise it is derived from where the file lies in
  // the root folder.
  const path = normalizeRelativePath(file.relativePath || pathInFolder(rootFolder, file.path));
  // The address needs all three, so without an account email, a known project or a usable path the
  // file counts as not openable.
  if (!email || !session || !path) return undefined;
  const { id: project_id, spaceId: space_id = '' } = session;
  // Encodes the values, so a name can't break up the query: "a b&c.txt" becomes `a+b%26c.txt`.
  const query = new URLSearchParams({ path, email, project_id, space_id });
  return {
    ...file,
    relativePath: path,
    path: `${configuredBackendEndpoint()}/files/stream?${query}`,
    isRemote: true,
  };
}

/** Shows where the file is, in the computer's own file manager. */
export async function revealFile({ desktopIpc }: Host, path: string): Promise<void> {
  try {
    // Outside the desktop app there is no bridge, so the answer is undefined and the general error
    // is shown. An answer that reports its own error has that text shown instead. If the call
    // throws, the error is caught below, so the caller doesn't have to handle a rejection.
    const answer = await desktopIpc?.invoke('reveal-in-folder', path);
    if (answer?.success) return;
    toast.error(answer?.error || translate('chat.failed-to-open-folder'));
  } catch (error) {
    console.error('Failed to reveal attachment:', error);
    toast.error(translate('chat.failed-to-open-folder'));
  }
}
