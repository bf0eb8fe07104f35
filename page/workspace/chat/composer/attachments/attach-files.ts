/*
 * Turns a dropped or pasted file into an attachment, through the desktop host if there is one and
 * by upload to the local backend otherwise. Both entry points catch failures, log them and return
 * a translated message, so their callers get a result instead of a rejection. `uploadAttachment`
 * is the exception: it lets errors through, and its callers have to catch them.
 */
import type { Host } from '#page/foundation/host.tsx';
import { uploadFileToLocalBackend } from '#page/foundation/requests/local-backend.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';

/** `error` can be shown to the user as it is. */
export type AttachResult =
  { success: true; attached: ChatAttachment } | { success: false; error: string };

/** Attaches a file from where it is on disk. Without the host, the backend keeps a copy. */
export async function attachDroppedFile(file: File, { desktopApi }: Host): Promise<AttachResult> {
  if (!desktopApi) return uploadFile(file);
  try {
    // The inner catch resolves to undefined, so a failed lookup gets the message about file paths
    // below instead of the general one of the outer catch.
    const path = await desktopApi.getPathForFile(file).catch((error) => {
      console.error('[Drag-Drop] Failed to get path for:', file.name, error);
    });
    if (!path) return { success: false, error: translate('layout.file-path-access-failed') };
    const answer = await desktopApi.processDroppedFiles([{ name: file.name, path }]);
    if (!answer.success) return answer;
    // One file was handed over, so at most the first entry matters. The list may be empty despite
    // the success.
    const [attached] = answer.files;
    if (attached) return { success: true, attached };
    return { success: false, error: translate('layout.file-drop-process-failed') };
  } catch (error) {
    console.error('[Drag-Drop] Error:', error);
    return { success: false, error: translate('chat.dropped-files-failed') };
  }
}

/** Clipboard data isn't on disk yet, so the host saves it first. */
export async function attachPastedFile(file: File, { desktopApi }: Host): Promise<AttachResult> {
  const fileName = pastedFileName(file);
  // The old file serves as the options of the new one, which carries over its type and
  // modification time.
  if (!desktopApi) return uploadFile(new File([file], fileName, file));
  try {
    const bytes = new Uint8Array(await file.arrayBuffer());
    const answer = await desktopApi.savePastedFile(fileName, bytes);
    if (answer.success) {
      // The user sees the name chosen here, while the path is the host's and may contain a
      // different name that keeps two pastes apart.
      return { success: true, attached: { fileName, filePath: answer.filePath, source: 'local' } };
    }
    console.error('[Paste] Save failed:', fileName, answer.error);
  } catch (error) {
    console.error('[Paste] Failed to persist pasted file:', error);
  }
  return { success: false, error: translate('layout.file-paste-save-failed') };
}

/** Browsers call every unnamed picture "image.png". */
function pastedFileName({ name, type }: File): string {
  if (name && name !== 'image.png') return name;
  // "image/svg+xml" gives "svg+xml" and then "svgxml"; an empty type gives "png".
  return `pasted-image.${(type.split('/')[1] || 'png').replace(/\W/g, '')}`;
}

/** Uploads a copy to the backend. */
export async function uploadAttachment(file: File): Promise<ChatAttachment> {
  const { file_id, filename } = await uploadFileToLocalBackend(file);
  // An upload has no path on disk, so its id fills `filePath` too, which other code compares to
  // tell attachments apart.
  return { fileName: filename, filePath: file_id, fileId: file_id, source: 'upload' };
}

async function uploadFile(file: File): Promise<AttachResult> {
  try {
    return { success: true, attached: await uploadAttachment(file) };
  } catch (error) {
    console.error('[Drag-Drop] Upload failed:', file.name, error);
    return { success: false, error: translate('layout.file-upload-dropped-failed') };
  }
}
