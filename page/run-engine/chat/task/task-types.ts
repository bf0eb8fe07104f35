import type { SessionMode } from '#api/backend.ts';
import type { Ask, StepName } from '#api/run-stream.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import type { AssetRef } from '#page/foundation/tabs/preview-tabs.ts';

/** The records of a task, as the chat store keeps them and the project cache saves them. */

export type ChatTaskStatus = 'running' | 'finished' | 'pending' | 'pause';
export type SubtaskStatus =
  'completed' | 'failed' | 'skipped' | 'waiting' | 'running' | 'blocked' | '';
export type AgentStatus = 'running' | 'completed';

/** How the run ended or stands, by its journal; "stopped" is the user's own doing. */
export type DurableRunStatus =
  | 'pending'
  | 'running'
  | 'waiting_for_user'
  | 'cancelling'
  | 'completed'
  | 'failed'
  | 'cancelled'
  | 'interrupted'
  | 'stopped';

/** An agent's question or its wish to be allowed something, with whatever else came with it. */
export type InteractionRequest = Partial<Ask> &
  Pick<Ask, 'interaction_id' | 'interaction_type'> & { [more: string]: unknown };

export interface ChatAttachment {
  fileName: string;
  /** The path on disk; of an uploaded file, its `fileId`. */
  filePath: string;
  fileId?: string;
  source?: 'upload' | 'local';
}

export interface ChatMessage {
  id: string;
  role: 'user' | 'agent';
  /** Markdown. */
  content: string;
  /** What produced the message; absent for plain chat. */
  step?: StepName;
  /**
   * Tells that the run failed. Its words can't: they are in the language that the page had then.
   * Messages saved before this mark existed are known by the English "❌ **Error**" they begin with.
   */
  isFailure?: boolean;
  attaches?: ChatAttachment[];
  agent_name?: string;
  interaction?: InteractionRequest;
  /** On a user's reply: the interaction that it answers. */
  interactionResponseTo?: string;
  /** Of the plan message: whether the user has confirmed the plan. */
  isConfirm?: boolean;
  /** Of the plan message: 1 while the plan waits, 2 once it runs. */
  taskType?: 1 | 2;
  showType?: 'list';
  task_id?: string;
  /** Of the last message: what the task wrote. */
  fileList?: TaskFileEntry[];
}

export interface ToolkitEntry {
  toolkitId?: string;
  toolkitName: string;
  toolkitMethods: string;
  message: string;
  toolkitStatus: AgentStatus;
}

export interface TaskFileEntry {
  name: string;
  /** The extension. */
  type: string;
  path: string;
  relativePath?: string;
  isRemote?: boolean;
  artifactId?: string;
  uploadPolicy?: 'agent_generated' | 'metadata_only';
  localPathAvailable?: boolean;
  assetRef?: AssetRef;
  artifactChange?: 'generated' | 'changed';
  size?: number;
  /** Epoch milliseconds. */
  modifiedAt?: number;
  agent_id?: string;
  /** The subtask that wrote it. */
  task_id?: string;
}

export interface Subtask {
  /** Empty for the blank line of a plan that is being edited. */
  id: string;
  content: string;
  status?: SubtaskStatus;
  agent?: TaskAgent;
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
  status?: AgentStatus;
  /** Its place in the run, so that the work of several agents can be told in order. */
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
  status?: AgentStatus;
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
  type?: 'replay' | 'share' | '';
  source: 'user' | 'trigger';
  messages: ChatMessage[];
  /** The project's name, a vertical bar, then a summary. */
  summaryTask: string;
  /** The plan as shown and edited. */
  taskInfo: Subtask[];
  attaches: ChatAttachment[];
  /** The plan's subtasks with the state of their run. */
  taskRunning: Subtask[];
  /** The agents, each with its own copies of its subtasks. */
  taskAssigning: TaskAgent[];
  fileList: TaskFileEntry[];
  webViewUrls: { url: string; processTaskId: string }[];
  /** The agent whose question is shown; empty when none is. */
  activeAsk: string;
  /** Questions behind the shown one. */
  askList: ChatMessage[];
  resolvedInteractionIds: string[];
  /** Percent of the subtasks that ended. */
  progressValue: number;
  /** A request is out and nothing has come back. */
  isPending: boolean;
  /** "workflow", an agent's id, or what a screen put there. */
  activeWorkspace: string;
  hasMessages: boolean;
  activeAgent: string;
  status: ChatTaskStatus;
  /** Since when it has been running, in epoch milliseconds; 0 while it isn't. */
  taskTime: number;
  tokens: number;
  /** Milliseconds that it ran before `taskTime`. */
  elapsed: number;
  /** The agents answered without a plan and wait for the user. */
  hasWaitConfirm: boolean;
  cotList: string[];
  newFileCount: number;
  /** Seconds between the steps of a playback. */
  delayTime: number;
  selectedFile: TaskFileEntry | null;
  snapshotsTemp: BrowserSnapshot[];
  /** The user drives the agents' browser. */
  isTakeControl: boolean;
  planDirty: boolean;
  /** When the plan confirms itself, in epoch milliseconds. */
  autoConfirmDeadline: number | null;
  streamingDecomposeText: string;
  /** The automation's execution that this task carries out. */
  executionId?: string;
  nextExecutionId?: string;
  createdAt: number;
  sessionMode?: SessionMode;
  durableRunStatus?: DurableRunStatus;
  isContextExceeded?: boolean;
  artifactManifestFiles?: TaskFileEntry[];
  artifactManifestScanStatus?: string;
  artifactManifestTruncated?: boolean;
  artifactManifestFinalized?: boolean;
}
