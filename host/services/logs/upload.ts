import { openAsBlob } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename } from 'node:path';
import { createTurns } from '#api/turns.ts';
import type { IpcResult } from '#bridge/records.ts';
import { safeId } from '#disk/folder-names.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { ServiceContext } from '#host/services/service.ts';
import { zip } from './archive.ts';
import { maskSecrets } from './secrets-in-logs.ts';
import type { createTaskLogs } from './task-logs.ts';

const UPLOAD_LIMIT_MS = 60_000;
const NO_LOGS = 'Log folder not found';

interface UploadContext extends Pick<ServiceContext, 'folders' | 'log'> {
  taskLogs: ReturnType<typeof createTaskLogs>;
}

/** Uploads a task's logs to the cloud service. */
export function createTaskLogUpload(
  { folders, log, taskLogs }: UploadContext,
  detours: Record<string, string> = {},
) {
  // Two uploads of one task would delete each other's archive.
  const inTurn = createTurns();

  async function upload(email: string, taskId: string, serverUrl: string, token: string) {
    if (!email || !taskId || !serverUrl || !token) throw new Error('Missing required parameters');
    if (!/[\w-]/.test(taskId)) throw new Error('Invalid task ID');
    const entries = await taskLogs.ofTask(email, taskId);
    if (entries === null) throw new Error(NO_LOGS);

    const archive = `${folders.taskLog(email, taskId)}.zip`;
    try {
      await writeWholeFile(archive, zip(entries));
      const form = new FormData();
      // Streamed from disk, because a long task writes long logs.
      form.append('file', await openAsBlob(archive), basename(archive));
      form.append('task_id', safeId(taskId));
      const address = new URL(`${serverUrl.replace(/\/+$/, '')}/api/chat/logs`);
      address.host = detours[address.host] ?? address.host;
      const response = await fetch(address, {
        method: 'POST',
        headers: { authorization: `Bearer ${token}` },
        body: form,
        signal: AbortSignal.timeout(UPLOAD_LIMIT_MS),
      });
      const answer = await response.text();
      if (response.status !== 200) throw new Error(`The server answered ${response.status}`);
      return parseAnswer(answer);
    } finally {
      await rm(archive, { force: true });
    }
  }

  return async (
    email: string,
    taskId: string,
    serverUrl: string,
    token: string,
  ): Promise<IpcResult<{ data: unknown }>> => {
    try {
      return { success: true, data: await inTurn(() => upload(email, taskId, serverUrl, token)) };
    } catch (cause) {
      // The message of a failed request may quote the token.
      const message = maskSecrets((cause as Error).message.replaceAll(token || '\0', '***'));
      // A task that failed before the backend took it has none.
      if (message !== NO_LOGS) log.error(`Failed to upload log: ${message}`);
      return { success: false, error: message || 'Upload failed' };
    }
  };
}

function parseAnswer(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
