import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { HISTORY_STATUS_COMPLETED, TASK_STOPPED_SUMMARY } from '../chat/task/run-status.ts';
import { closeEach, closeSubtasks } from '../chat/task/subtasks.ts';

/** What it takes to rebuild a session from the cloud's history. */
export interface HistoryLoad {
  projectId: string;
  /** In the order in which they are shown. */
  taskIds: string[];
  /** Used for tasks that have none of their own. */
  question: string;
  taskQuestions?: Record<string, string>;
  historyId?: string;
  projectName?: string | null;
  spaceId?: string | null;
  /** In epoch milliseconds. Without it the cache isn't used, because its age can't be checked. */
  latestTaskTime?: number | null;
  /** The cloud's records of the tasks, if already fetched. */
  tasks?: StoredHistory[];
  /** Does nothing if the user has moved on to another session. */
  requireActiveSelection?: boolean;
}

export function historyLoadOf(project: GroupedHistoryProject): HistoryLoad {
  const tasks = inOrderOfTime(project.tasks ?? []);
  const [newest] = project.tasks ?? [];
  return {
    projectId: project.project_id,
    taskIds: tasks.map(({ task_id }) => task_id),
    question: newest?.question || project.last_prompt || '',
    taskQuestions: Object.fromEntries(
      tasks.filter(({ question }) => question).map(({ task_id, question }) => [task_id, question]),
    ),
    historyId: newest && String(newest.id),
    projectName: project.project_name,
    spaceId: project.space_id,
    latestTaskTime: latestTaskTime(project),
    tasks,
  };
}

/** The cloud lists the newest task first, but a chat shows it last. */
export function inOrderOfTime(tasks: StoredHistory[]): StoredHistory[] {
  const time = ({ created_at }: StoredHistory) => Date.parse(created_at) || 0;
  return tasks
    .filter(({ task_id }) => task_id)
    .toReversed()
    .sort((one, other) => time(one) - time(other));
}

function latestTaskTime({ tasks, latest_task_date }: GroupedHistoryProject): number | null {
  const times = (tasks ?? [])
    .map(({ updated_at, created_at }) => Date.parse(updated_at) || Date.parse(created_at))
    .filter(Number.isFinite);
  return times.length > 0 ? Math.max(...times) : Date.parse(latest_task_date) || null;
}

/** Adds what only the cloud knows about how the tasks ended. */
export function polishFromHistory(chat: ChatStore, records: StoredHistory[]): void {
  for (const { task_id, status, summary } of records) {
    // Stopped tasks can have any status.
    if (summary?.trim().startsWith(TASK_STOPPED_SUMMARY)) {
      chat.getState().updateTask(task_id, { durableRunStatus: 'stopped' });
    } else if (status === HISTORY_STATUS_COMPLETED) {
      chat.getState().updateTask(task_id, (task) => ({
        ...closeSubtasks(task, 'completed'),
        taskInfo: closeEach(task.taskInfo, 'completed'),
      }));
    }
  }
}
