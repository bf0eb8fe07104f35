import type { FollowUpSource, SessionMode, WorkdirMode } from '#api/backend.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import type { ChatAttachment } from '../chat/task/task-types.ts';
import type { ThinkingEffort } from '../models/thinking-effort.ts';

export const ProjectType = { NORMAL: 'normal', REPLAY: 'replay' } as const;
export type ProjectType = (typeof ProjectType)[keyof typeof ProjectType];

/** The model that a session's runs use, whatever the user's default becomes. */
export interface ModelSelection {
  modelType: 'custom' | 'local' | 'cloud' | 'codex_subscription';
  cloud_model_type?: string;
  codex_model_type?: string;
  /** The record of the user's own provider. */
  provider_id?: number;
  model_platform: string;
  model_type: string;
}

/** Kept by the cloud too, where other writers add keys of their own. */
export interface ProjectMetadata {
  /** "active", "completed" for an ended session, "archived". */
  status?: string;
  historyId?: string;
  tags?: string[];
  /** The page made it on its own. It goes when nothing was done with it. */
  autoCreatedPlaceholder?: boolean;
  /** The cloud knows it. */
  serverSynced?: boolean;
  modelSelection?: ModelSelection;
  /** null: no choice. */
  thinkingEffort?: ThinkingEffort | null;
  /** Its earlier tasks are still to be fetched and merged into it. */
  remoteHistoryHydrationPending?: boolean;
  [more: string]: unknown;
}

/** A message that waits for the running task. */
export interface QueuedMessage {
  /** Also of the task that it becomes. */
  task_id: string;
  run_id: string;
  content: string;
  /** Epoch milliseconds. */
  timestamp: number;
  attaches: ChatAttachment[];
  source?: FollowUpSource;
  /** The automation's execution that it carries out. */
  executionId?: string;
  triggerTaskId?: string;
  triggerId?: string;
  triggerName?: string;
  /** A sender has taken it. */
  processing?: boolean;
  /** Goes before the others. */
  sendNow?: boolean;
  reviewHandoffIds?: string[];
}

/** A session as the page holds it, apart from its chats. */
export interface ProjectRecord {
  id: string;
  spaceId?: string;
  name: string;
  description?: string;
  /** Epoch milliseconds, as `updatedAt`. */
  createdAt: number;
  updatedAt: number;
  mode: SessionMode | null;
  workdirMode: WorkdirMode | null;
  queuedMessages: QueuedMessage[];
  metadata: ProjectMetadata;
}

export interface ProjectRuntime extends ProjectRecord {
  /** By chat id; in practice one, and none until the session is opened. */
  chatStores: Record<string, ChatStore>;
  chatStoreTimestamps: Record<string, number>;
  /** The chat that is shown and fed. */
  activeChatId: string | null;
}
