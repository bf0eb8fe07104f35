/*
 * Gets attachments in one of two ways: the desktop host's own selection, or files picked in the
 * browser and then uploaded one after another. A failed selection on the desktop gives an empty
 * list.
 */
import { getHost } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import { uploadAttachment } from '../chat/composer/attachments/attach-files.ts';
import { pickInBrowser, selectFiles } from '../chat/composer/attachments/choose-files.ts';

/** Lets the user choose files for the next message. Aborting ends the uploads, and nothing is returned. */
export async function chooseSessionFiles(signal: AbortSignal): Promise<ChatAttachment[]> {
  const { desktopApi } = getHost();
  const chosen = desktopApi
    ? await selectFiles(desktopApi).catch((error) => {
        console.error('Select session files failed:', error);
        return [];
      })
    : await uploadAll(await pickInBrowser(), signal);
  // Checked once more because the signal may have been aborted during the last wait.
  return signal.aborted ? [] : chosen;
}

async function uploadAll(files: File[], signal: AbortSignal): Promise<ChatAttachment[]> {
  const uploaded: ChatAttachment[] = [];
  for (const file of files) {
    // Keeps the next upload from starting; the one under way isn't given the signal.
    if (signal.aborted) break;
    // Caught per file: if the second of three fails, the first and third are still returned.
    try {
      uploaded.push(await uploadAttachment(file));
    } catch (error) {
      console.error('Session file upload failed:', error);
      toast.error(translate('layout.session-panel-upload-failed', { name: file.name }));
    }
  }
  return uploaded;
}
