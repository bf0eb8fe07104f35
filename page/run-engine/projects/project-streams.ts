import { closeTaskStream, taskStreams } from '../chat/stream/task-streams.ts';
import { forgetTask } from '../chat/task/task-registries.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import type { ProjectRuntime } from './project-types.ts';

/**
 * Nothing feeds the session's chats any more, or only what runs now: a playback that goes on would
 * write into chats that nobody shows.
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
