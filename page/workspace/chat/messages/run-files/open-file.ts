import { useMemo } from 'react';
import { type Host, useHost } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { TaskFileEntry } from '#page/run-engine/chat/task/task-types.ts';
import { resolveOpenableArtifact } from './run-artifacts.ts';

/** Opens files in the computer's default application for them. */
export function useFileOpening(rootFolder?: string | null) {
  const host = useHost();
  return useMemo(() => {
    const pathOf = (file: TaskFileEntry) => resolveOpenableArtifact(file, rootFolder)?.path ?? '';
    return {
      canOpenFile(file: TaskFileEntry): boolean {
        const path = pathOf(file);
        return isAddress(path) || (path !== '' && host.desktopIpc !== undefined);
      },
      openFile(file: TaskFileEntry): void {
        const path = pathOf(file);
        if (isAddress(path)) window.open(path, '_blank', 'noopener,noreferrer');
        else void runFileOperation(host, 'open-local-file', path);
      },
    };
  }, [host, rootFolder]);
}

export async function runFileOperation(
  { desktopIpc }: Host,
  operation: 'open-local-file' | 'reveal-in-folder',
  path: string,
): Promise<void> {
  try {
    const answer = await desktopIpc?.invoke(operation, path);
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
