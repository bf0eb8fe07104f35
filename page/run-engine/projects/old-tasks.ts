import { releaseTaskRecord } from '../chat/transcript/task-records.ts';
import { disposeProjectEventStore } from '../events/index.ts';
import { getProjectStore } from './project-store.ts';

/** The agents are told about no more tasks than these. */
const MOST_KEPT = 8;

/**
 * Makes room in a session that nobody looks at, where automations may add a task every minute. Its older
 * tasks load again when it is opened. Call this while nothing is at work there.
 */
export function unloadOldTasks(projectId: string): void {
  const { activeProjectId, getActiveChatStore, setHistoryLoadIncomplete } = getProjectStore();
  const chat = getActiveChatStore(projectId)?.getState();
  if (!chat || projectId === activeProjectId) return;
  disposeProjectEventStore(projectId);
  const finished = Object.keys(chat.tasks).filter((id) => chat.tasks[id]?.status === 'finished');
  const old = finished.slice(0, -MOST_KEPT);
  if (old.length === 0) return;
  for (const taskId of old) {
    chat.removeTask(taskId);
    releaseTaskRecord(taskId);
  }
  setHistoryLoadIncomplete(projectId, true);
}
