import type { DesktopApi } from '#bridge/contract.ts';
import type { Host } from '#page/foundation/host.tsx';
import { uploadFileToLocalBackend } from '#page/foundation/requests/local-backend.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';

/** `error` can be shown to the user as it is. */
export type AttachResult =
  { success: true; attached: ChatAttachment[] } | { success: false; error: string };

type Attach = (files: readonly File[], host: Host) => Promise<AttachResult>;

/** Attaches files from where they are on disk. Without the host, the backend keeps copies. */
export const attachDroppedFiles: Attach = async (files, { desktopApi }) => {
  if (!desktopApi) return uploadFiles(files);
  const places = await mapInSequence(files, async (file) => ({
    name: file.name,
    path: await desktopApi.getPathForFile(file).catch((error) => {
      console.error('[Drag-Drop] Failed to get path for:', file.name, error);
      return '';
    }),
  }));
  const reachable = places.filter(({ path }) => path);
  if (reachable.length === 0) return refuse('layout.file-path-access-failed');
  const answer = await desktopApi.processDroppedFiles(reachable);
  if (answer.success && answer.files.length > 0) {
    const attached = answer.files.map(({ filePath, fileName }) => ({ filePath, fileName }));
    return { success: true, attached };
  }
  const error = !answer.success && answer.error;
  return error ? { success: false, error } : refuse('layout.file-drop-process-failed');
};

/** Clipboard data isn't on disk yet, so the host saves it first. */
export const attachPastedFiles: Attach = async (files, { desktopApi }) => {
  if (!desktopApi) {
    return uploadFiles(files.map((file) => new File([file], pastedFileName(file), file)));
  }
  const saved = await mapInSequence(files, (file) => savePastedFile(file, desktopApi));
  return attachAll(saved, 'layout.file-paste-save-failed');
};

async function savePastedFile(
  file: File,
  desktopApi: DesktopApi,
): Promise<ChatAttachment | undefined> {
  try {
    const name = pastedFileName(file);
    const answer = await desktopApi.savePastedFile(name, new Uint8Array(await file.arrayBuffer()));
    if (answer.success && answer.filePath) {
      return { fileName: name, filePath: answer.filePath, source: 'local' };
    }
    console.error('[Paste] Save failed:', name, answer.success ? '' : answer.error);
  } catch (error) {
    console.error('[Paste] Failed to persist pasted file:', error);
  }
  return undefined;
}

/** Browsers call every unnamed picture "image.png". */
function pastedFileName({ name, type }: Pick<File, 'name' | 'type'>): string {
  if (name && name !== 'image.png') return name;
  return `pasted-image.${(type.split('/')[1] || 'png').replace(/\W/g, '')}`;
}

/** Uploads a copy to the backend. */
export async function uploadAttachment(file: File): Promise<ChatAttachment> {
  const { file_id, filename } = await uploadFileToLocalBackend(file);
  return { fileName: filename, filePath: file_id, fileId: file_id, source: 'upload' };
}

async function uploadFiles(files: readonly File[]): Promise<AttachResult> {
  const uploaded = await mapInSequence(files, (file) =>
    uploadAttachment(file).catch((error) => {
      console.error('[Drag-Drop] Upload failed:', file.name, error);
      return undefined;
    }),
  );
  return attachAll(uploaded, 'layout.file-upload-dropped-failed');
}

/** One failed file doesn't reject the others. */
function attachAll(files: (ChatAttachment | undefined)[], reason: Reason): AttachResult {
  const attached = files.filter((file) => file !== undefined);
  return attached.length > 0 ? { success: true, attached } : refuse(reason);
}

/** One at a time, since files may be large. */
async function mapInSequence<Result>(
  files: readonly File[],
  handle: (file: File) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const file of files) results.push(await handle(file));
  return results;
}

type Reason =
  `layout.file-${'path-access' | 'drop-process' | 'paste-save' | 'upload-dropped'}-failed`;

function refuse(reason: Reason): AttachResult {
  return { success: false, error: translate(reason) };
}
