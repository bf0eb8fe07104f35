import type { StoreApi } from 'zustand/vanilla';
import type {
  BrowserSnapshot,
  ChatAttachment,
  ChatMessage,
  ChatTask,
  SessionMode,
  TaskFileEntry,
} from './task/task-types.ts';

/** The tasks of one chat. Every run of a session adds one. */
export type ChatStore = StoreApi<ChatState>;

export interface ChatState extends ChatData, FieldSetters {
  /** Makes a new task under this id, else under a new one, and shows it. Gives its id. */
  create(taskId?: string, type?: ChatTask['type']): string;
  /** Shows a task that was saved, without what only made sense while it ran. */
  hydrateTask(taskId: string, saved: ChatTask): void;
  /** Takes several fields at once; nothing happens when the task is gone. */
  updateTask(taskId: string, change: TaskChange): void;
  /** Ends its stream and its countdown too. */
  removeTask(taskId: string): void;
  /** Ends every stream and countdown of the page, restarts the backend, leaves one empty task. */
  clearTasks(): void;

  setActiveTaskId(taskId: string | null): void;
  /** The task that an open stream shall go on with. */
  setNextTaskId(taskId: string | null): void;
  setUpdateCount(): void;

  addMessages(taskId: string, message: ChatMessage): void;
  updateMessage(taskId: string, messageId: string, message: ChatMessage): void;
  removeMessage(taskId: string, messageId: string): void;
  getLastUserMessage(): ChatMessage | null;

  setTaskSessionMode(taskId: string, mode: SessionMode): void;
  setTaskSource(taskId: string, source: ChatTask['source']): void;
  setActiveAskList(taskId: string, asks: ChatMessage[]): void;
  setSnapshotsTemp(taskId: string, snapshot: BrowserSnapshot): void;
  addWebViewUrl(taskId: string, url: string, subtaskId: string): void;
  clearStreamingDecomposeText(taskId: string): void;
  addTokens(taskId: string, count: number): void;
  getTokens(taskId: string): number;
  /** Hours, minutes and seconds, for example "00:03:07". */
  getFormattedTaskTime(taskId: string): string;
  computedProgressValue(taskId: string): void;

  addTerminal(taskId: string, subtaskId: string, output: string): void;
  addFileList(taskId: string, subtaskId: string, file: TaskFileEntry): void;
  setFileList(taskId: string, subtaskId: string, files: TaskFileEntry[]): void;

  /** Starts a run, or plays one back. */
  startTask(taskId: string, start?: TaskStart): Promise<void>;
  /** Ends the task on this page only; the backend isn't told. */
  stopTask(taskId: string): void;
  /** Rebuilds a task from its recorded steps. */
  replay(taskId: string, replay: TaskReplay): Promise<void>;
  markHumanInteractionResolved(taskId: string, interactionId: string): void;

  /** Without a type for a run of this page, whose backend is told. */
  handleConfirmTask(projectId: string, taskId: string, type?: PlaybackType): Promise<void>;
  savePlan(taskId: string): Promise<void>;
  /** These four are about the shown task's plan. */
  addTaskInfo(): void;
  updateTaskInfo(index: number, content: string): void;
  deleteTaskInfo(index: number): void;
  saveTaskInfo(): void;
}

export interface ChatData {
  /** The task that the chat shows; it may have been removed. */
  activeTaskId: string | null;
  nextTaskId: string | null;
  tasks: Record<string, ChatTask>;
  updateCount: number;
}

export type TaskChange = Partial<ChatTask> | ((task: ChatTask) => Partial<ChatTask>);

/** A recorded run of the user's own, or one that somebody shared. */
export type PlaybackType = 'replay' | 'share';

export interface TaskStart {
  /** Absent for a new run. */
  type?: PlaybackType;
  shareToken?: string;
  /** Seconds between the steps of a playback. */
  delay?: number;
  question?: string;
  attaches?: ChatAttachment[];
  /** Of the automation that the run serves. */
  executionId?: string;
  /** A new run needs one; a playback takes the active one. */
  projectId?: string;
  sessionMode?: SessionMode;
  /** Run under the given task id in place of a new one. */
  preserveTaskId?: boolean;
  /** Take up an interrupted run again. */
  resumeRequestId?: string;
  /** Settle only when the backend has admitted the run, and fail when it refuses it. */
  awaitAdmission?: boolean;
  historyId?: string;
  skipHistoryCreate?: boolean;
  reviewHandoffIds?: string[];
  replaySource?: ReplaySource;
  /** Settle when the journal has caught up, while the stream goes on with the run. */
  detachReplayAfterCatchUp?: boolean;
}

/** The cloud's recorded steps, or the journal of this computer's backend. */
export type ReplaySource = 'cloud' | 'local_durable';

export interface TaskReplay {
  /** As the history has it: only what stands before a vertical bar is shown. */
  question: string;
  delay?: number;
  projectId?: string;
  source?: ReplaySource;
  detachAfterCatchUp?: boolean;
  /** The cloud's record of the task, which a run that goes on still writes to. */
  historyId?: string;
}

/** The fields that a setter of their own name replaces. */
export const SETTABLE_FIELDS = [
  'messages',
  'attaches',
  'cotList',
  'taskInfo',
  'taskRunning',
  'taskAssigning',
  'webViewUrls',
  'summaryTask',
  'isTakeControl',
  'hasWaitConfirm',
  'status',
  'durableRunStatus',
  'activeAsk',
  'activeAgent',
  'activeWorkspace',
  'progressValue',
  'isPending',
  'hasMessages',
  'hasAddWorker',
  'taskTime',
  'elapsed',
  'newFileCount',
  'type',
  'delayTime',
  'selectedFile',
  'snapshots',
  'planDirty',
  'autoConfirmDeadline',
  'isContextExceeded',
  'streamingDecomposeText',
  'executionId',
  'nextExecutionId',
] as const satisfies (keyof ChatTask)[];

type SettableField = (typeof SETTABLE_FIELDS)[number];

export type FieldSetters = {
  [Field in SettableField as `set${Capitalize<Field>}`]: (
    taskId: string,
    value: ChatTask[Field],
  ) => void;
};
