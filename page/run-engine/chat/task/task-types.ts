import type { SessionMode } from '#api/backend.ts';
import type { Ask, StepName } from '#api/run-stream.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import type { AssetRef, PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import type { RunStatus } from '../../events/event-types.ts';

/** The records of a task, in the chat store and in the project cache. */

type ChatTaskStatus = 'running' | 'finished' | 'pending' | 'pause';
export type SubtaskStatus =
  'completed' | 'failed' | 'skipped' | 'waiting' | 'running' | 'blocked' | '';

/** The run's status in its journal, or "stopped" if the user ended it. */
export type DurableRunStatus = RunStatus | 'stopped';

/** An agent's question or request for approval, with any further fields that came with it. */
export type InteractionRequest = Partial<Ask> &
  Pick<Ask, 'interaction_id' | 'interaction_type'> & { [more: string]: unknown };

export interface ChatAttachment {
  fileName: string;
  /** The path on disk, or the `fileId` of an uploaded file. */
  filePath: string;
  fileId?: string;
  source?: 'upload' | 'local';
}

export interface ChatMessage {
  id: string;
  role: 'user' | 'agent';
  /** Markdown. */
  content: string;
  /** The step that produced the message; absent for plain chat. */
  step?: StepName;
  /**
   * Marks a failed run, because the text is in whatever language the page had at the time.
   * Messages saved before this mark existed start with the English "❌ **Error**".
   */
  isFailure?: boolean;
  /** The agent was stopped before it had said everything. */
  isPartial?: boolean;
  /** Which settings would have helped a failed run. */
  settings?: 'models';
  attaches?: ChatAttachment[];
  agent_name?: string;
  interaction?: InteractionRequest;
  /** The question was closed without an answer. */
  isExpired?: true;
  /** The interaction that a user's reply answers. */
  interactionResponseTo?: string;
  /** On the plan message: whether the user has confirmed the plan. */
  isConfirm?: boolean;
  task_id?: string;
  /** On the last message: the files that the task wrote. */
  fileList?: TaskFileEntry[];
}

export interface ToolkitEntry {
  toolkitId?: string;
  toolkitName: string;
  toolkitMethods: string;
  message: string;
  toolkitStatus: 'running' | 'completed';
}

/** A file that a task wrote. */
export interface TaskFileEntry extends PreviewFile {
  type: string;
  assetRef?: AssetRef;
  uploadPolicy?: 'agent_generated' | 'metadata_only';
  artifactChange?: 'generated' | 'changed';
  agent_id?: string;
  /** The subtask that wrote it. */
  task_id?: string;
}

export interface Subtask {
  /** Empty for the blank line of a plan that is being edited. */
  id: string;
  content: string;
  status?: SubtaskStatus;
  agent?: Pick<TaskAgent, 'agent_id' | 'type'>;
  /** On an agent's own copy: the tools that it used. */
  toolkits?: ToolkitEntry[];
  terminal?: string[];
  fileList?: TaskFileEntry[];
  report?: string;
  failure_count?: number;
  /** The agent that took the subtask over. */
  reAssignTo?: string;
}

/** What one agent said and did, step by step. */
export interface AgentLogEntry {
  step: StepName;
  data: Record<string, unknown>;
  /** On the step that began a tool's call: the data of the one that ended it. */
  end?: Record<string, unknown>;
  /** The step's name within the run, which it keeps when an earlier step turns up late. */
  key: string;
  /** Its position in the run, to put the work of several agents in order. */
  timelineSequence?: number;
}

export interface AgentWebview {
  id: string;
  img: string;
  processTaskId: string;
  url: string;
}

/** An agent of a task: a built-in one, or one of the user's workers. */
export interface TaskAgent extends OwnWorker {
  tasks: Subtask[];
  log: AgentLogEntry[];
  img?: string[];
  activeWebviewIds?: AgentWebview[];
}

export interface BrowserSnapshot {
  api_task_id: string;
  run_id: string;
  space_id?: string;
  project_id: string;
  zarno_task_id: string;
  browser_url: string;
  image_base64: string;
}

export interface ChatTask {
  /** A playback of a task that somebody has shared. */
  type?: 'share';
  source: 'user' | 'trigger';
  messages: ChatMessage[];
  /** The project's name, a vertical bar, then a summary. */
  summaryTask: string;
  /** The plan as shown and edited. */
  taskInfo: Subtask[];
  /** The plan's subtasks with their progress. */
  taskRunning: Subtask[];
  /** The agents, each with its own copies of its subtasks. */
  taskAssigning: TaskAgent[];
  fileList: TaskFileEntry[];
  webViewUrls: { url: string; processTaskId: string }[];
  /** The agent whose question is shown, if any. */
  activeAsk: string;
  /** When the agents last asked something, in epoch milliseconds. */
  askedAt?: number;
  /** Questions waiting behind the one that is shown. */
  askList: ChatMessage[];
  resolvedInteractionIds: string[];
  /** Percentage of subtasks that have ended. */
  progressValue: number;
  /** A request was sent and nothing has come back yet. */
  isPending: boolean;
  /** "workflow", an agent's id or a value that a screen has set. */
  activeWorkspace: string;
  hasMessages: boolean;
  activeAgent: string;
  status: ChatTaskStatus;
  /** When it started running, in epoch milliseconds; 0 while it isn't running. */
  taskTime: number;
  tokens: number;
  /** How long it ran before `taskTime`, in milliseconds. */
  elapsed: number;
  /** The agents answered without a plan and are waiting for the user. */
  hasWaitConfirm: boolean;
  cotList: string[];
  selectedFile: TaskFileEntry | null;
  snapshotsTemp: BrowserSnapshot[];
  planDirty: boolean;
  /** When the plan is confirmed automatically, in epoch milliseconds. */
  autoConfirmDeadline: number | null;
  streamingDecomposeText: string;
  /** The answer that is being written. Once it is whole, it is one of the messages, with the same id. */
  answerDraft?: ChatMessage;
  /** The automation execution that this task belongs to. */
  executionId?: string;
  createdAt: number;
  sessionMode?: SessionMode;
  durableRunStatus?: DurableRunStatus;
  isContextExceeded?: boolean;
  /** How much was said, and how much may be, in characters. */
  contextLengths?: { current: number; max: number };
  /** It was interrupted and continues, so the agents may make a new plan. */
  isTakenUp?: boolean;
  artifactManifestFiles?: TaskFileEntry[];
  artifactManifestDeletedCount?: number;
  artifactManifestScanStatus?: string;
  artifactManifestTruncated?: boolean;
  artifactManifestFinalized?: boolean;
}
