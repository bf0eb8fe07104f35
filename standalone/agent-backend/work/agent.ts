import type { Appearance } from './appearance.ts';
import type { Model } from './model/model.ts';
import type { Permissions } from './permissions.ts';
import type { Tool } from './tools/tool.ts';
import type { Conversation } from './work-log.ts';

/** Somebody at work on a task. */
export interface Agent {
  name: string;
  /** The task in the words that it was given. */
  task: string;
  instructions: string;
  model: Model;
  tools: Record<string, Tool>;
  conversation: Conversation;
  appearance: Appearance;
  permissions: Permissions;
  /** Its model takes no pictures. */
  isBlind?: boolean;
  /** Gets the arguments of a call while the model writes them. */
  onCall?(tool: string, json: string): void;
}
