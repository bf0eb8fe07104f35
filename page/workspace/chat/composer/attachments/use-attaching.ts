import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { discardAttachments, mergeAttachments } from '#page/run-engine/control/index.ts';
import { type AttachResult, attachDroppedFile, attachPastedFile } from './attach-files.ts';
import { chooseOnDisk, pickInBrowser, uploadChosen } from './choose-files.ts';
import { addPendingFile, untilNonePending, usePendingFiles } from './pending-files.ts';

/**
 * Changes the files of the next message. Takes a function, because uploads take a while, and other files
 * may have been added or removed by then.
 */
export type ChangeFiles = (change: (files: ChatAttachment[]) => ChatAttachment[]) => void;

/** Attaches chosen, dropped and pasted files, and reports the result to the user. */
export function useAttaching(onFilesChange: ChangeFiles, draftId: string) {
  const { t } = useTranslation();
  const host = useHost();
  const pendingFiles = usePendingFiles(draftId);
  const [isSending, setIsSending] = useState(false);

  const add = (attached: ChatAttachment[]) =>
    onFilesChange((files) => mergeAttachments(files, attached));

  /** Adds one file after the other, since they may be large. Skips those that the user removes meanwhile. */
  async function attachEach(
    given: File[],
    attachOne: (file: File) => Promise<AttachResult>,
  ): Promise<AttachResult[]> {
    const pending = given.map((file) => ({ file, ...addPendingFile(draftId, file.name) }));
    const results: AttachResult[] = [];
    for (const { file, removed, end } of pending) {
      if (removed.aborted) continue;
      const attaching = attachOne(file);
      const removing = new Promise<null>((resolve) => {
        removed.addEventListener('abort', () => resolve(null), { once: true });
      });
      const result = await Promise.race([attaching, removing]);
      if (result) results.push(result);
      else void attaching.then((late) => late.success && discardAttachments([late.attached]));
      if (result?.success) add([result.attached]);
      end();
    }
    return results;
  }

  async function attach(given: File[], attachOne: typeof attachDroppedFile, failure: string) {
    // The next user mustn't hear of it.
    const hasLeft = noticeLeaving();
    const results = await attachEach(given, (file) => attachOne(file, host));
    if (hasLeft()) return;
    const count = results.filter(({ success }) => success).length;
    const failed = results.find((result) => !result.success);
    if (count > 0) toast.success(t('chat.files-added', { count }));
    if (failed) toast.error(count > 0 ? failure : failed.error);
  }

  return {
    pendingFiles,
    /** The user has sent the message, which still waits for files. */
    isSending,
    /** Calls `act` at once, or when no file is pending any more, if the user is still there. */
    async onceAttached(act: () => void): Promise<void> {
      const hasLeft = noticeLeaving();
      const attached = untilNonePending(draftId);
      if (attached) {
        setIsSending(true);
        await attached;
        setIsSending(false);
      }
      if (!hasLeft()) act();
    },
    remove(file: ChatAttachment): void {
      onFilesChange((files) => files.filter(({ filePath }) => filePath !== file.filePath));
      discardAttachments([file]);
    },
    async attachChosen(): Promise<void> {
      const { desktopApi } = host;
      if (desktopApi) return add(await chooseOnDisk(desktopApi));
      const hasLeft = noticeLeaving();
      for (const result of await attachEach(await pickInBrowser(), uploadChosen)) {
        if (!result.success && !hasLeft()) toast.error(result.error);
      }
    },
    attachDropped: (given: File[]) =>
      attach(given, attachDroppedFile, t('chat.dropped-files-failed')),
    attachPasted: (given: File[]) => attach(given, attachPastedFile, t('chat.pasted-files-failed')),
  };
}
