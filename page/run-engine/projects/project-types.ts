import type { FollowUpSource } from '#api/backend.ts';
import type { ProjectMeta } from '#page/foundation/spaces/space-records.ts';
import type { ChatStore } from '../chat/chat-state.ts';
import type { ChatAttachment } from '../chat/task/task-types.ts';
import type { ModelSelection } from '../models/model-selection.ts';
import type { ThinkingEffort } from '../models/thinking-effort.ts';

/** Also stored in the cloud, where other programs add keys of their own. */
export interface ProjectMetadata {
  /** "active", "completed" for an ended session, "archived". */
  status?: string;
  historyId?: string;
  /** The page created it by itself, and removes it if it stays unused. */
  autoCreatedPlaceholder?: boolean;
  /** The cloud has a record of it. */
  serverSynced?: boolean;
  modelSelection?: ModelSelection;
  /** Null means that the default applies. */
  thinkingEffort?: ThinkingEffort | null;
  /** Its earlier tasks haven't been fetched and merged yet. */
  remoteHistoryHydrationPending?: boolean;
  [more: string]: unknown;
}

/** A message that waits until the running task ends. */
export interface QueuedMessage {
  /** Becomes the id of the task. */
  task_id: string;
  content: string;
  /** Epoch milliseconds. */
  timestamp: number;
  attaches: ChatAttachment[];
  source?: FollowUpSource;
  /** The automation execution that it belongs to. */
  executionId?: string;
  /** A sender has claimed it. */
  processing?: boolean;
  /** Sent before the others. */
  sendNow?: boolean;
  reviewHandoffIds?: string[];
  /** The agent that another device sends it to. */
  target?: string;
}

/** Whether it comes from the composer, and not from an automation or another device. */
export function isWrittenHere({ executionId, source }: QueuedMessage): boolean {
  return !executionId && source !== 'scheduled' && source !== 'remote_control';
}

/** A session: what its Space lists, the messages that wait, and its chat. */
export interface ProjectRuntime extends Omit<ProjectMeta, 'spaceId' | 'status' | 'metadata'> {
  spaceId?: string;
  queuedMessages: QueuedMessage[];
  metadata: ProjectMetadata;
  /** Null until the session is opened. Every run adds a task to it. */
  chat: ChatStore | null;
}
