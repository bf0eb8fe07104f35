import type { RunChanges } from '../changes/run-changes.ts';
import type { Asker } from '../runs/run.ts';
import type { Permissions } from './approvals/permissions.ts';
import type { Reviewer } from './approvals/review/reviewer.ts';
import type { Conversation } from './conversation.ts';
import type { Model } from './model/model.ts';
import type { ShownWork } from './shown-to-user.ts';
import type { Tool } from './tools/tool.ts';

/** An agent with its task. */
export interface Agent {
  name: string;
  asker: Asker;
  /** The task as it was given to the agent. */
  task: string;
  instructions: string;
  /** Without a model, it does only what its task names literally. */
  model: Model | null;
  tools: Record<string, Tool>;
  /** Updates them if those of connectors have changed, and tells the agent. */
  renewTools?(tools: Record<string, Tool>): Promise<void>;
  /** Returns why there is no tool of this name, if that may change. */
  explainMissing?(tool: string): string | undefined;
  conversation: Conversation;
  /** The session's conversation, which is the agent's own if nobody leads it. */
  lead: Conversation;
  shownWork: ShownWork;
  permissions: Permissions;
  reviewer?: Reviewer;
  changes: RunChanges;
  /** Receives the incomplete arguments of a call while the model is writing them. */
  onCall?(tool: string, json: string): void;
}
