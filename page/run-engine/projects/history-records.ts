import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import { HISTORY_STATUS_COMPLETED, TASK_STOPPED_SUMMARY } from '../chat/task/run-status.ts';
import { closeEach, closeSubtasks } from '../chat/task/subtasks.ts';

/** What is needed to build a session again from what the cloud remembers of it. */
export interface HistoryLoad {
  projectId: string;
  /** As they shall be shown. */
  taskIds: string[];
  /** For tasks without one of their own. */
  question: string;
  taskQuestions?: Record<string, string>;
  historyId?: string;
  projectName?: string | null;
  spaceId?: string | null;
  /** Epoch milliseconds; without it nothing saved is used, for nobody could tell its age. */
  latestTaskTime?: number | null;
  /** The cloud's records of the tasks, when they are at hand. */
  tasks?: StoredHistory[];
  /** Do nothing when the user has gone on to another session. */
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

/** The cloud lists the newest first, a chat shows it last. */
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

/** What only the cloud knows of how tasks ended. */
export function polishFromHistory(chat: ChatStore, records: StoredHistory[]): void {
  for (const { task_id, status, summary } of records) {
    // A stopped task has either status.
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
