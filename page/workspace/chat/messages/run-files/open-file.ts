import { useMemo } from 'react';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { TaskFileEntry } from '#page/run-engine/chat/task/task-types.ts';
import { resolveOpenableArtifact } from './run-artifacts.ts';

/** Opens files in the session's preview. */
export function useFileOpening(rootFolder?: string | null) {
  const { desktopIpc } = useHost();
  return useMemo(() => {
    const find = (file: TaskFileEntry) => {
      const found = resolveOpenableArtifact(file, rootFolder);
      // Without the desktop, only the services' files can be read.
      return found && (desktopIpc || isAddress(found.path) || found.isRemote) ? found : undefined;
    };
    return {
      canOpenFile: (file: TaskFileEntry) => find(file) !== undefined,
      openFile(file: TaskFileEntry): void {
        const found = find(file);
        if (found) getPageTabStore().openFilePreview(found);
      },
    };
  }, [desktopIpc, rootFolder]);
}

/** Shows where the file is, in the computer's own file manager. */
export async function revealFile({ desktopIpc }: Host, path: string): Promise<void> {
  try {
    const answer = await desktopIpc?.invoke('reveal-in-folder', path);
    if (answer?.success) return;
    toast.error(answer?.error || translate('chat.failed-to-open-folder'));
  } catch (error) {
    console.error('Failed to reveal attachment:', error);
    toast.error(translate('chat.failed-to-open-folder'));
  }
}

function isAddress(path: string): boolean {
  return /^https?:/i.test(path);
}
