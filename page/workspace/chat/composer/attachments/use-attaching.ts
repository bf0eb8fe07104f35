import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { discardAttachments, mergeAttachments } from '#page/run-engine/control/index.ts';
import { type Attach, attachDroppedFiles, attachPastedFiles } from './attach-files.ts';
import { chooseFiles } from './choose-files.ts';

/**
 * Changes the files of the next message. Takes a function, because uploads take a while, and other files
 * may have been added or removed by then.
 */
export type ChangeFiles = (change: (files: ChatAttachment[]) => ChatAttachment[]) => void;

/** Attaches chosen, dropped and pasted files, and reports the result to the user. */
export function useAttaching(onFilesChange?: ChangeFiles) {
  const { t } = useTranslation();
  const host = useHost();
  const [pending] = useState(() => new Set<Promise<void>>());

  const add = (attached: ChatAttachment[]) =>
    onFilesChange?.((files) => mergeAttachments(files, attached));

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
    add(result.attached);
    toast.success(t('chat.files-added', { count: result.attached.length }));
  }

  return {
    /** Calls `act` at once, or after the uploads that are still running. */
    async onceAttached(act: () => void): Promise<void> {
      if (pending.size > 0) await Promise.allSettled(pending);
      act();
    },
    remove(file: ChatAttachment): void {
      onFilesChange?.((files) => files.filter(({ filePath }) => filePath !== file.filePath));
      discardAttachments([file]);
    },
    attachChosen: async () => add(await chooseFiles()),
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
