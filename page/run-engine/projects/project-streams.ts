import { closeTaskStream, taskStreams } from '../chat/stream/task-streams.ts';
import { forgetTask } from '../chat/task/task-registries.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import type { ProjectRuntime } from './project-types.ts';

/**
 * Closes all of the session's streams or, with `keepsLive`, only its playbacks, which would otherwise go
 * on writing to chats that are no longer shown.
 */
export function closeProjectStreams(
  { chatStores }: ProjectRuntime,
  { keepsLive = false } = {},
): void {
  for (const chat of Object.values(chatStores)) {
    for (const taskId of Object.keys(chat.getState().tasks)) {
      const stream = taskStreams.get(taskId);
      if (keepsLive && stream?.live) continue;
      if (stream?.store === chat) closeTaskStream(taskId);
      forgetTask(taskId);
      if (!keepsLive) runEventIngressRegistry.disconnect(taskId);
    }
  }
}
