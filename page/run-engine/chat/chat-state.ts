import type { StoreApi } from 'zustand/vanilla';
import type { SessionMode } from '#api/backend.ts';
import type { RunSettings } from './start/run-settings.ts';
import type { ChatAttachment, ChatTask } from './task/task-types.ts';
import type { TaskRecord } from './transcript/task-record.ts';

/** The tasks of one chat. Every run of a session adds one. */
export type ChatStore = StoreApi<ChatState>;

export interface ChatState {
  /** The task that the chat shows; it may have been removed. */
  activeTaskId: string | null;
  nextTaskId: string | null;
  tasks: Record<string, ChatTask>;
  /** The session's other tasks, the oldest first. They are loaded when the user wants to see them. */
  olderTasks: readonly ListedTask[];

  /** Creates an empty task, with a new id if none is given, shows it and returns its id. */
  create(taskId?: string): string;
  /**
   * Changes what belongs to the screen, such as the files for the next message. Whatever else a task
   * shows comes from its record and its run. Does nothing if the task is gone.
   */
  updateTask(taskId: string, change: TaskChange): void;
  /** Also closes its stream and stops its countdown. */
  removeTask(taskId: string): void;

  setActiveTaskId(taskId: string | null): void;
  /** Sets the task that an open stream continues with. */
  setNextTaskId(taskId: string | null): void;

  /** Starts a run. */
  startTask(taskId: string, start: TaskStart): Promise<void>;
  /** Ends the task on this page only, without telling the backend. */
  endTask(taskId: string): void;

  /** Starts the plan as it is shown. */
  handleConfirmTask(projectId: string, taskId: string): Promise<void>;
  savePlan(taskId: string): Promise<void>;
}

/** What is known of a task without its steps. */
export interface ListedTask {
  record: TaskRecord;
  /** The cloud says that the user stopped it. */
  isStopped?: boolean;
}

export type TaskChange = Partial<ChatTask> | ((task: ChatTask) => Partial<ChatTask>);

export interface TaskStart {
  projectId: string;
  question?: string;
  attaches?: ChatAttachment[];
  /** The automation execution that the run belongs to. */
  executionId?: string;
  sessionMode?: SessionMode;
  /** Use the given task id instead of a new one. */
  preserveTaskId?: boolean;
  /** Resume an interrupted run. */
  resumeRequestId?: string;
  /** Resolve once the backend has accepted the run, and reject if it refuses. */
  awaitAdmission?: boolean;
  historyId?: string;
  /** For a task that a reload kept from reaching the backend, in epoch milliseconds. */
  createdAt?: number;
  skipHistoryCreate?: boolean;
  reviewHandoffIds?: string[];
  /** Those of the session's last task. What can't be read anew stays as it is there. */
  settingsBefore?: RunSettings;
}
