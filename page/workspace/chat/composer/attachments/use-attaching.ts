import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { discardAttachments, mergeAttachments } from '#page/run-engine/control/index.ts';
import { attachDroppedFiles, attachPastedFiles } from './attach-files.ts';
import { chooseOnDisk, pickInBrowser, uploadChosen } from './choose-files.ts';

/**
 * Changes the files of the next message. Takes a function, because uploads take a while, and other files
 * may have been added or removed by then.
 */
export type ChangeFiles = (change: (files: ChatAttachment[]) => ChatAttachment[]) => void;

const DROPPED = {
  how: attachDroppedFiles,
  log: 'Drag-Drop',
  failure: 'chat.dropped-files-failed',
} as const;
const PASTED = {
  how: attachPastedFiles,
  log: 'Paste',
  failure: 'chat.pasted-files-failed',
} as const;

/** Keyed by draft, because the user may leave its composer and return before an upload ends. */
const uploads = new Map<string, Promise<unknown>>();
const keepPage = (event: Event) => event.preventDefault();

/** Attaches chosen, dropped and pasted files, and reports the result to the user. */
export function useAttaching(onFilesChange?: ChangeFiles, draftId?: string) {
  const { t } = useTranslation();
  const host = useHost();
  const ownId = useId();
  const key = draftId ?? ownId;

  const add = (attached: ChatAttachment[]) =>
    onFilesChange?.((files) => mergeAttachments(files, attached));

  function follow(uploading: Promise<unknown>): Promise<void> {
    // A page that is closed or reloaded now would lose the file.
    window.addEventListener('beforeunload', keepPage);
    const all = Promise.allSettled([uploads.get(key), uploading]).then(() => {
      if (uploads.get(key) === all) uploads.delete(key);
      if (uploads.size === 0) window.removeEventListener('beforeunload', keepPage);
    });
    uploads.set(key, all);
    return all;
  }

  async function attach(given: File[], { how, log, failure }: typeof DROPPED | typeof PASTED) {
    // The next user mustn't hear of it.
    const hasLeft = noticeLeaving();
    try {
      const result = await how(given, host);
      if (result.success) add(result.attached);
      if (hasLeft()) return;
      if (!result.success) {
        toast.error(result.error);
        return;
      }
      const { length: count } = result.attached;
      toast.success(t('chat.files-added', { count }));
      if (count < given.length) toast.error(t(failure));
    } catch (error) {
      console.error(`[${log}] Error:`, error);
      if (!hasLeft()) toast.error(t(failure));
    }
  }

  return {
    /** Calls `act` at once, or after the uploads that are still running if the user is still there. */
    async onceAttached(act: () => void): Promise<void> {
      const hasLeft = noticeLeaving();
      while (uploads.has(key)) await uploads.get(key);
      if (!hasLeft()) act();
    },
    remove(file: ChatAttachment): void {
      onFilesChange?.((files) => files.filter(({ filePath }) => filePath !== file.filePath));
      discardAttachments([file]);
    },
    async attachChosen(): Promise<void> {
      const { desktopApi } = host;
      if (desktopApi) add(await chooseOnDisk(desktopApi));
      else await follow(uploadChosen(await pickInBrowser()).then(add));
    },
    attachDropped: (given: File[]) => follow(attach(given, DROPPED)),
    attachPasted: (given: File[]) => follow(attach(given, PASTED)),
  };
}
