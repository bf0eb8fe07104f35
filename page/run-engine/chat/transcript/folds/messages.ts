import { asRecord, firstText } from '#page/foundation/json-value.ts';
import { agentMessage, userMessage } from '../../task/task.ts';
import type { ChatMessage } from '../../task/task-types.ts';
import type { RunStep } from '../run-step.ts';

/** A message is named after the step that brought it, so its id stays the same when the task is rebuilt. */

export function saidBy(step: RunStep, content: string, more: Partial<ChatMessage> = {}) {
  // The user may have read some of it before it was whole.
  return agentMessage(content, {
    ...more,
    id: firstText(asRecord(step.data).message_id, step.key),
  });
}

export function answeredBy({ key }: RunStep, content: string, more: Partial<ChatMessage> = {}) {
  return userMessage(content, { ...more, id: key });
}
