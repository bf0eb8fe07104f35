import { openRecorded, showTask } from '../chat/task/recorded-tasks.ts';
import { runEventIngressRegistry } from '../events/index.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import { onTaskDeleted, onTaskRecord } from '../transcript/task-records.ts';
import type { ProjectStoreApi, RestoredMessage } from './project-state.ts';

/** A task older than this was there before, and comes with its session. */
const NEW_MS = 60_000;

/** A message that waits, as the queue has it. */
export function messageOf({ taskId, question, attaches, createdAt }: TaskRecord): RestoredMessage {
  return { task_id: taskId, content: question, attaches, timestamp: createdAt };
}

/** Shows what the user does to an open session in another tab. */
export function followOtherTabs({ getState: get }: ProjectStoreApi): void {
  onTaskRecord((record, isForeign) => {
    const { taskId, projectId, createdAt, isWaiting, done, notice } = record;
    const project = isForeign && get().projects[projectId];
    if (!project) return;
    if (isWaiting) {
      // Its sender is about to tell the backend.
      get().restoreQueuedMessage(projectId, messageOf(record));
      return;
    }
    if (project.queuedMessages.some(({ task_id }) => task_id === taskId)) {
      get().markQueuedMessageAsProcessing(projectId, taskId);
      get().removeQueuedMessage(projectId, taskId);
    }
    const chat = get().getActiveChatStore(projectId);
    const isNew = Date.now() - createdAt < NEW_MS && !done?.includes('end') && !notice;
    if (!chat || !isNew || chat.getState().tasks[taskId]) return;
    showTask(openRecorded(chat, record));
    chat.getState().setActiveTaskId(taskId);
    runEventIngressRegistry.ensureLocal(projectId, taskId, { reconnect: true });
  });

  onTaskDeleted(({ projectId, taskId }) => {
    const queue = get().projects[projectId]?.queuedMessages ?? [];
    if (queue.some(({ task_id }) => task_id === taskId)) {
      get().removeQueuedMessage(projectId, taskId);
    }
    const chat = get().getActiveChatStore(projectId)?.getState();
    if (!chat?.tasks[taskId]) return;
    chat.removeTask(taskId);
    if (chat.activeTaskId === taskId) {
      chat.setActiveTaskId(Object.keys(chat.tasks).findLast((id) => id !== taskId) ?? null);
    }
  });
}
