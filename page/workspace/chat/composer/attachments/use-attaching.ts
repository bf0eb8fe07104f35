import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/task/task-types.ts';
import { mergeAttachments } from '#page/run-engine/control/index.ts';
import { type Attach, attachDroppedFiles, attachPastedFiles } from './attach-files.ts';

/** Attaches dropped and pasted files, and tells the user how it went. */
export function useAttaching(
  files: ChatAttachment[],
  onFilesChange?: (files: ChatAttachment[]) => void,
) {
  const { t } = useTranslation();
  const host = useHost();
  const latest = useRef({ files, onFilesChange });
  useLayoutEffect(() => {
    latest.current = { files, onFilesChange };
  }, [files, onFilesChange]);

  const pending = useRef(new Set<Promise<void>>()).current;

  function attach(given: File[], how: Attach): Promise<void> {
    const attaching = attachNow(given, how).finally(() => pending.delete(attaching));
    pending.add(attaching);
    return attaching;
  }

  async function attachNow(given: File[], how: Attach): Promise<void> {
    const result = await how(given, host);
    if (!result.success) {
      toast.error(result.error);
      return;
    }
    // Other files may have been added or removed in the meantime.
    const merged = mergeAttachments(latest.current.files, result.attached);
    latest.current.files = merged;
    latest.current.onFilesChange?.(merged);
    toast.success(t('chat.files-added', { count: result.attached.length }));
  }

  return {
    /** Acts at once, or when the files are there that are still on their way. */
    async onceAttached(act: () => void): Promise<void> {
      if (pending.size > 0) await Promise.allSettled(pending);
      act();
    },
    attachDropped: (given: File[]) =>
      attach(given, attachDroppedFiles).catch((error) => {
        console.error('[Drag-Drop] Error:', error);
        toast.error(t('chat.dropped-files-failed'));
      }),
    attachPasted: (given: File[]) =>
      attach(given, attachPastedFiles).catch((error) => {
        console.error('[Paste] Error:', error);
        toast.error(t('chat.pasted-files-failed'));
      }),
  };
}
