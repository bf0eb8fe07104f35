import type { ChatAttachment } from '../chat/task/task-types.ts';

/** What the user said and what goes with it. */
export interface OutgoingMessage {
  projectId: string;
  text: string;
  attaches: ChatAttachment[];
  reviewHandoffIds: string[];
  /** The automation execution that sends it in place of the user. */
  executionId?: string;
  /** The agent that another device sends it to. */
  target?: string;
}

/** Those that aren't in the list yet come after it. */
export function mergeAttachments(
  list: readonly ChatAttachment[],
  attached: readonly ChatAttachment[],
): ChatAttachment[] {
  const merged = [...list];
  for (const file of attached) {
    if (!merged.some(({ filePath }) => filePath === file.filePath)) merged.push(file);
  }
  return merged;
}

/** The turn for giving a session its next message. */
export function sendingTo(projectId: string): string {
  return `quelix:send:${projectId}`;
}
