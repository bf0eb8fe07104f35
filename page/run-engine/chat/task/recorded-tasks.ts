import { shallow } from 'zustand/shallow';
import type { ChatStore } from '../chat-state.ts';
import { findPlan } from '../transcript/folds/plan.ts';
import type { TaskRecord } from '../transcript/task-record.ts';
import { getTaskRecord, onTaskRecord, saveTaskRecord } from '../transcript/task-records.ts';
import { Transcript } from '../transcript/transcript.ts';
import type { ChatTask } from './task-types.ts';

/** A task in a chat, with the transcript made from its record and its run. */
export interface RecordedTask {
  readonly taskId: string;
  readonly projectId: string;
  readonly transcript: Transcript;
  readonly chat: ChatStore;
  /** Sequence of the last event that the transcript has of the run's journal. */
  lastSequence: number;
}

const recordedTasks = new Map<string, RecordedTask>();

type Listener = (task: RecordedTask) => void;
const listeners = new Set<Listener>();

/** Calls the listener whenever a task looks different. */
export function onTaskShown(listener: Listener): void {
  listeners.add(listener);
}

export function findRecorded(taskId: string): RecordedTask | undefined {
  return recordedTasks.get(taskId);
}

/** Shows the task in this chat. Resolves when its record is on disk. */
export function beginTask(chat: ChatStore, record: TaskRecord): Promise<void> {
  const saved = saveTaskRecord(record);
  showRecorded(chat, record);
  return saved;
}

export function showRecorded(chat: ChatStore, record: TaskRecord): RecordedTask {
  const task = openRecorded(chat, record);
  showTask(task);
  return task;
}

/** For a task whose steps come before it is shown. */
export function openRecorded(chat: ChatStore, record: TaskRecord): RecordedTask {
  const { taskId, projectId } = record;
  const known = recordedTasks.get(taskId);
  const task =
    known?.chat === chat
      ? known
      : { taskId, projectId, transcript: new Transcript(record), chat, lastSequence: 0 };
  recordedTasks.set(taskId, task);
  task.transcript.changeRecord(record);
  return task;
}

export function forgetRecorded(taskId: string): void {
  recordedTasks.delete(taskId);
}

/** Call this after the transcript has taken steps. */
export function showTask(recorded: RecordedTask): void {
  const { chat, taskId, transcript } = recorded;
  const { tasks } = chat.getState();
  const shown = tasks[taskId];
  const task = shown
    ? withScreenState(transcript.task, shown)
    : withPlanDraft(transcript.task, getTaskRecord(taskId));
  if (shown && shallow(task, shown)) return;
  const changed = { ...tasks, [taskId]: task };
  chat.setState({ tasks: shown ? changed : inOrder(changed) });
  for (const listener of listeners) listener(recorded);
}

/** Keeps what the screens have set, which doesn't depend on the run. */
function withScreenState(task: ChatTask, shown: ChatTask): ChatTask {
  return {
    ...task,
    activeWorkspace: shown.activeWorkspace,
    activeAgent: shown.activeAgent,
    selectedFile: shown.selectedFile,
    snapshotsTemp: shown.snapshotsTemp,
    autoConfirmDeadline: shown.autoConfirmDeadline,
    planDirty: shown.planDirty,
    ...(shown.planDirty && { taskInfo: shown.taskInfo }),
  };
}

/** Restores the plan's unsaved edits from before a reload. */
function withPlanDraft(task: ChatTask, record: TaskRecord | undefined): ChatTask {
  const plan = findPlan(task);
  const draft = record?.planDraft;
  if (!draft || draft.id !== plan?.id || plan.isConfirm !== false) return task;
  return { ...task, taskInfo: draft.subtasks, planDirty: true };
}

/** Earlier tasks may arrive after later ones. */
function inOrder(tasks: Record<string, ChatTask>): Record<string, ChatTask> {
  const inTime = ([, one]: [string, ChatTask], [, other]: [string, ChatTask]) =>
    one.createdAt - other.createdAt;
  return Object.fromEntries(Object.entries(tasks).sort(inTime));
}

onTaskRecord((record) => {
  const task = recordedTasks.get(record.taskId);
  if (!task) return;
  task.transcript.changeRecord(record);
  showTask(task);
});
