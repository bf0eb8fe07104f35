/*
 * Sends the files of a task to the cloud one after the other. The logs that the desktop host lists
 * and the attachments found in the messages are first brought into one list without repeated
 * paths; then each file is read through the host and posted as a form. Errors in collecting,
 * reading or posting are logged and not thrown, so a caller can't tell from the promise whether
 * everything arrived.
 */
import type { FileEntry } from '#bridge/records.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { sha256Hex } from '#page/foundation/digests.ts';
import { lastPathSegment } from '#page/foundation/file-names.ts';
import { getHost } from '#page/foundation/host.tsx';
import { cloudMultipartPost } from '#page/foundation/requests/cloud.ts';
import type { ChatTask } from '../task/task-types.ts';
import { normalizePath } from './changed-files.ts';

/** A file of a finished task to be stored in the cloud. */
interface TaskUploadFile {
  path: string;
  name: string;
  source: 'zarno_log' | 'user_upload';
  uploadName: string;
  logicalPath: string;
}

/** Uploads the agents' logs and the user's attachments. A failed file doesn't stop the others. */
export async function uploadFilesOfTask(
  taskId: string,
  projectId: string,
  task: ChatTask,
): Promise<void> {
  const { desktopIpc } = getHost();
  const { email, user_id } = getAuthStore();
  if (!desktopIpc) {
    console.warn('Skip file upload because IPC renderer is unavailable');
    return;
  }
  try {
    // Without an email no logs are asked for, but the attachments are still uploaded.
    const logs = email
      ? await desktopIpc.invoke('get-zarno-log-file-list', email, taskId, projectId, user_id)
      : [];
    const files = collectTaskUploadFiles(logs, task);
    console.log('Task upload files collected:', { logs: logs.length, files: files.length });
    const failed: TaskUploadFile[] = [];
    for (const file of files) {
      try {
        await uploadTaskFile(file, projectId);
      } catch (error) {
        console.error('File upload failed:', file.uploadName, file.source, error);
        failed.push(file);
      }
    }
    if (failed.length > 0) console.error('Failed to upload files:', failed);
  } catch (error) {
    console.error('Failed to prepare task files for upload:', error);
  }
}

/**
 * Logs are added before attachments and the first entry for a path wins, so a file that is both is
 * uploaded once, as a log.
 */
export function collectTaskUploadFiles(
  logs: Partial<FileEntry>[],
  { messages }: Pick<ChatTask, 'messages'>,
): TaskUploadFile[] {
  const files = new Map<string, TaskUploadFile>();
  const add = (path: string, name: string, source: TaskUploadFile['source'], folder = '') => {
    if (files.has(path)) return;
    const uploadName = lastPathSegment(name) || 'file';
    // With folder "out" and upload name "a.log" this gives "out/a.log", without a folder just
    // "a.log".
    const logicalPath = folder ? `${folder}/${uploadName}` : uploadName;
    files.set(path, { path, name, source, uploadName, logicalPath });
  };
  for (const { path, name, isFolder, relativePath } of logs) {
    if (!path || !name || isFolder) continue;
    add(path, name, 'zarno_log', normalizePath(relativePath));
  }
  for (const { filePath, fileName } of messages.flatMap(({ attaches = [] }) => attaches)) {
    if (!filePath || /^(https?|file|blob|data):/i.test(filePath)) continue;
    add(filePath, fileName?.trim() || lastPathSegment(filePath), 'user_upload');
  }
  return [...files.values()];
}

async function uploadTaskFile(file: TaskUploadFile, projectId: string): Promise<void> {
  const { path, source, uploadName, logicalPath } = file;
  const read = await getHost().desktopIpc?.invoke('read-file', path);
  // Covers a missing host, a refused read and a read without data. An empty array is truthy, so an
  // empty file still goes up.
  if (!read?.success || !read.data) {
    throw new Error((read && 'error' in read && read.error) || 'Failed to read file');
  }
  const form = new FormData();
  const bytes = new Uint8Array(read.data);
  // The name has to be given here: a Blob has none of its own, and the form would call it "blob".
  form.append('file', new Blob([bytes], { type: 'application/octet-stream' }), uploadName);
  // The cloud groups uploads by project.
  form.append('task_id', projectId);
  form.append('source', source);
  form.append('logical_path', logicalPath);
  form.append('client_request_id', await uploadClientRequestId(projectId, file));
  const response = await cloudMultipartPost('/api/v1/chat/files/upload', form);
  console.log('File uploaded successfully:', uploadName, source, projectId, response);
}

/** Always the same for a file, so that the cloud recognises repeated uploads. */
async function uploadClientRequestId(projectId: string, file: TaskUploadFile): Promise<string> {
  const version = 'renderer-upload-v1';
  // The separator keeps neighbouring parts from running together: "a" with "bc" and "ab" with "c"
  // give different digests. The file's bytes are not included, so the id stays the same when only
  // the content changes.
  const identity = [version, projectId, file.source, file.logicalPath, file.path].join('\0');
  return `${version}:${await sha256Hex(identity)}`;
}
