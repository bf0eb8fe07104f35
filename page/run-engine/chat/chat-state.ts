import type { StoreApi } from 'zustand/vanilla';
import type { SessionMode } from '#api/backend.ts';
import type { ChatAttachment, ChatMessage, ChatTask } from './task/task-types.ts';

/** The tasks of one chat. Every run of a session adds one. */
export type ChatStore = StoreApi<ChatState>;

export interface ChatState extends ChatData {
  /** Creates a task, with a new id if none is given, shows it and returns its id. */
  create(taskId?: string, type?: ChatTask['type']): string;
  /** Shows a saved task, without the fields that only mattered while it ran. */
  hydrateTask(taskId: string, saved: ChatTask): void;
  /** Does nothing if the task is gone. */
  updateTask(taskId: string, change: TaskChange): void;
  /** Also closes its stream and stops its countdown. */
  removeTask(taskId: string): void;
  /**
   * Closes every stream and stops every countdown of the page, restarts the backend and leaves one
   * empty task.
   */
  clearTasks(): void;

  setActiveTaskId(taskId: string | null): void;
  /** Sets the task that an open stream continues with. */
  setNextTaskId(taskId: string | null): void;

  addMessage(taskId: string, message: ChatMessage): void;
  removeMessage(taskId: string, messageId: string): void;

  /** Starts a run or plays one back. */
  startTask(taskId: string, start?: TaskStart): Promise<void>;
  /** Ends the task on this page only, without telling the backend. */
  endTask(taskId: string): void;
  /** Rebuilds a task from its recorded steps. */
  replay(taskId: string, replay: TaskReplay): Promise<void>;
  markHumanInteractionResolved(taskId: string, interactionId: string): void;

  /** Tells the backend too, unless a playback's type is given. */
  handleConfirmTask(projectId: string, taskId: string, type?: PlaybackType): Promise<void>;
  savePlan(taskId: string): Promise<void>;
}

export interface ChatData {
  /** The task that the chat shows; it may have been removed. */
  activeTaskId: string | null;
  nextTaskId: string | null;
  tasks: Record<string, ChatTask>;
}

export type TaskChange = Partial<ChatTask> | ((task: ChatTask) => Partial<ChatTask>);

/** Plays one of the user's own runs, or one that somebody shared. */
export type PlaybackType = 'replay' | 'share';

export interface TaskStart {
  /** Absent for a new run. */
  type?: PlaybackType;
  shareToken?: string;
  /** Seconds between the steps of a playback. */
  delay?: number;
  question?: string;
  attaches?: ChatAttachment[];
  /** The automation execution that the run belongs to. */
  executionId?: string;
  /** Required for a new run. Playbacks default to the active session. */
  projectId?: string;
  sessionMode?: SessionMode;
  /** Use the given task id instead of a new one. */
  preserveTaskId?: boolean;
  /** Resume an interrupted run. */
  resumeRequestId?: string;
  /** Resolve once the backend has accepted the run, and reject if it refuses. */
  awaitAdmission?: boolean;
  historyId?: string;
  skipHistoryCreate?: boolean;
  reviewHandoffIds?: string[];
  replaySource?: ReplaySource;
  /** Resolve once the journal has caught up, and keep following the run. */
  detachReplayAfterCatchUp?: boolean;
}

/** The cloud's recorded steps, or the journal of this computer's backend. */
export type ReplaySource = 'cloud' | 'local_durable';

export interface TaskReplay {
  /** As stored in the history. Only the part before a vertical bar is shown. */
  question: string;
  delay?: number;
  projectId?: string;
  source?: ReplaySource;
  detachAfterCatchUp?: boolean;
  /** The cloud's record of the task, which a run in progress still updates. */
  historyId?: string;
}
