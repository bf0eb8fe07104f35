import type { RunRecord } from '#api/backend.ts';
import type { SessionHistory } from '#api/cloud.ts';
import { parseServerTime } from '#page/foundation/spaces/space-records.ts';
import type { ListedTask } from '../chat/chat-state.ts';
import { isStoppedSummary } from '../chat/task/history-status.ts';
import type { TaskRecord } from '../chat/transcript/task-record.ts';
import { changeTaskRecord, getTaskRecord, isTaskDeleted } from '../chat/transcript/task-records.ts';
import { isUnfinishedRun } from '../events/index.ts';
import { stepTimestampMs } from '../events/run-event.ts';

interface Sources {
  /** What this computer has written down. */
  records: TaskRecord[];
  /** Null when the cloud can't be reached. */
  history: SessionHistory | null;
  /** Null when the backend can't be reached. */
  runs: RunRecord[] | null;
}

/** Every task of a session that is known anywhere, the oldest first. */
export function listTasks(projectId: string, { records, history, runs }: Sources): ListedTask[] {
  const tasks = new Map<string, ListedTask>();
  const add = (task: ListedTask) => {
    const { taskId } = task.record;
    if (!isTaskDeleted(taskId) && !tasks.has(taskId)) tasks.set(taskId, task);
  };
  if (history) for (const task of tasksOfHistory(projectId, history)) add(task);
  // Without the backend, nobody knows whether the others have begun.
  if (runs) for (const record of records) add({ record });
  // Runs at work may not have reached the cloud's list yet.
  const unlisted = (runs ?? []).filter(({ status }) => !history || isUnfinishedRun(status));
  for (const run of unlisted) add({ record: recordOfRun(projectId, run) });
  return [...tasks.values()].sort(oldestFirst);
}

export function oldestFirst(one: ListedTask, other: ListedTask): number {
  return one.record.createdAt - other.record.createdAt;
}

/** Leaves out waiting messages, which are listed too if an earlier attempt to begin them failed. */
function tasksOfHistory(projectId: string, { tasks = [] }: SessionHistory): ListedTask[] {
  return tasks
    .filter(({ task_id: id }) => id && !getTaskRecord(id)?.isWaiting)
    .map(({ task_id: taskId, id, question, created_at, mode: sessionMode, summary }, index) => {
      const historyId = String(id);
      const isStopped = isStoppedSummary(summary);
      const known = getTaskRecord(taskId);
      if (known) {
        // The cloud has created its record, but the answer got lost.
        if (!known.historyId) void changeTaskRecord(taskId, { historyId });
        return { record: { ...known, historyId }, isStopped };
      }
      const record: TaskRecord = {
        taskId,
        projectId,
        // The newest comes first, also among those of one moment.
        createdAt: parseServerTime(created_at, 0) - index / 1000,
        question: question ?? '',
        attaches: [],
        sessionMode,
        answers: [],
        historyId,
        // The page that ran it has already named and reported it.
        done: ['end'],
      };
      return { record, isStopped };
    });
}

/** Only this computer's backend knows the run. Its journal tells what the user asked. */
function recordOfRun(projectId: string, { run_id: taskId, created_at }: RunRecord): TaskRecord {
  return {
    taskId,
    projectId,
    createdAt: stepTimestampMs(created_at) ?? 0,
    question: '',
    attaches: [],
    answers: [],
    done: ['end'],
  };
}
