import type { AssistantModelMessage } from 'ai';
import type { ToolCall } from './model/model.ts';

/** Something that an agent was told, said or did. Pictures are paths of files. */
export type Entry =
  /** `task` is the id of the task that begins here, if the conversation has several. */
  | { told: string; pictures?: string[]; task?: string }
  /**
   * `tokens` is the length of the conversation up to here, as counted by the model's service, and
   * `model` the id of the model that said it.
   */
  | { said: AssistantModelMessage; calls: ToolCall[]; tokens?: number; model?: string }
  /** The id of a call that may have taken effect from here on. */
  | { begun: string }
  /**
   * Something that the agent, or one that it leads, changes. It is noted when it begins, and again with
   * its outcome.
   */
  | { changed: string; state?: 'begun' | 'failed' }
  /** What an unfinished call has achieved so far. */
  | { achieved: string }
  | { result: string; call: ToolCall; picture?: string }
  /** Replaces everything before it, except the newest entries: `kept` is their number. */
  | { summary: string; kept?: number };
