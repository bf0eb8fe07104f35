import type { Appearance } from './appearance.ts';
import type { Model } from './model/model.ts';
import type { Permissions } from './permissions.ts';
import type { Tool } from './tools/tool.ts';
import type { Conversation } from './work-log.ts';

/** An agent with its task. */
export interface Agent {
  name: string;
  /** The task as it was given to the agent. */
  task: string;
  instructions: string;
  /** Without a model, it does only what its task names literally. */
  model: Model | null;
  tools: Record<string, Tool>;
  conversation: Conversation;
  appearance: Appearance;
  permissions: Permissions;
  /** Whether its model doesn't accept pictures. */
  isBlind?: boolean;
  /** Receives the incomplete arguments of a call while the model is writing them. */
  onCall?(tool: string, json: string): void;
}
