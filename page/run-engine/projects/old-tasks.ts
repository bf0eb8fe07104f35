import type { ListedTask } from '../chat/chat-state.ts';
import { getTaskRecord } from '../chat/transcript/task-records.ts';
import { disposeProjectEventStore } from '../events/index.ts';
import { forgetJournal } from '../events/run-journals.ts';
import { TASKS_AT_ONCE } from '../events/run-list.ts';
import { oldestFirst } from './list-tasks.ts';
import { getProjectStore } from './project-store.ts';

/** The agents are told about no more tasks than these. */
const MOST_KEPT = 8;

/**
 * Makes room in a session that nobody looks at, where automations may add a task every minute. Call this
 * while nothing is at work there.
 */
export function unloadOldTasks(projectId: string): void {
  if (projectId === getProjectStore().activeProjectId) return;
  disposeProjectEventStore(projectId);
  unload(projectId, MOST_KEPT);
}

/** The same for the session that the user looks at, if it is long. Call this only while they are at its end. */
export function unloadTasksAbove(projectId: string): void {
  const { tasks = {} } = getProjectStore().getActiveChatStore(projectId)?.getState() ?? {};
  if (Object.keys(tasks).length > 2 * TASKS_AT_ONCE) unload(projectId, TASKS_AT_ONCE);
}

/** Only lists the older tasks from now on. They load again when the user scrolls up. */
function unload(projectId: string, kept: number): void {
  const chat = getProjectStore().getActiveChatStore(projectId);
  if (!chat) return;
  const { tasks, activeTaskId, removeTask } = chat.getState();
  const old = Object.entries(tasks)
    .slice(0, -kept)
    .filter(([taskId, { status }]) => status === 'finished' && taskId !== activeTaskId);
  const listed = old.flatMap(([taskId, task]): ListedTask[] => {
    const record = getTaskRecord(taskId);
    return record ? [{ record, isStopped: task.durableRunStatus === 'stopped' }] : [];
  });
  if (listed.length === 0) return;
  for (const { record } of listed) {
    removeTask(record.taskId);
    forgetJournal(record.taskId);
  }
  chat.setState(({ olderTasks }) => ({
    olderTasks: [...olderTasks, ...listed].sort(oldestFirst),
  }));
}
