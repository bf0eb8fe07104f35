/*
 * Pairs questions of agents with the user's replies, and keeps resolved questions from coming
 * back. A reply belongs to a question by the id it names or, without one, by standing right after
 * it. Resolving drops the question from both lists but records its id, which the lookup for known
 * questions also reads.
 */
import type { ChatStore } from '../chat-state.ts';
import type { ChatMessage, ChatTask } from './task-types.ts';

/** Whether the user's message answers the question directly before it. */
export function isAskReply(messages: ChatMessage[], messageId: string): boolean {
  const index = messages.findIndex(({ id }) => id === messageId);
  // For an unknown id, index is -1 and both entries are undefined, so the result is false; a first
  // message has no predecessor either.
  const [ask, reply] = [messages[index - 1], messages[index]];
  if (!ask || reply?.role !== 'user' || !isAsk(ask)) return false;
  const { interactionResponseTo } = reply;
  return !interactionResponseTo || ask.interaction?.interaction_id === interactionResponseTo;
}

export function collectAnsweredInteractionIds(messages: ChatMessage[]): Set<string> {
  const answered = messages.map(({ role, interactionResponseTo }, index) => {
    const before = messages[index - 1];
    if (interactionResponseTo) return interactionResponseTo;
    return role === 'user' && before && isAsk(before)
      ? before.interaction?.interaction_id
      : undefined;
  });
  return new Set(answered.filter((id) => id !== undefined));
}

function isAsk({ role, step }: ChatMessage): boolean {
  return role === 'agent' && step === 'ask';
}

/** Removes the question, and ignores it if it is sent again. */
export function markInteractionResolved(store: ChatStore, taskId: string, id: string): void {
  if (!id) return;
  const isOther = ({ interaction }: ChatMessage) => interaction?.interaction_id !== id;
  // Only lists that really change go into the update, so the others keep their identity.
  store
    .getState()
    .updateTask(taskId, ({ messages, askList, resolvedInteractionIds: resolved }) => ({
      ...(!messages.every(isOther) && { messages: messages.filter(isOther) }),
      ...(!askList.every(isOther) && { askList: askList.filter(isOther) }),
      ...(!resolved.includes(id) && { resolvedInteractionIds: [...resolved, id] }),
    }));
}

/**
 * Resolved ids count as known although their messages are gone.
 */
export function isInteractionKnown(task: ChatTask, id: string): boolean {
  return (
    task.resolvedInteractionIds.includes(id) ||
    [...task.messages, ...task.askList].some(
      ({ interaction }) => interaction?.interaction_id === id,
    )
  );
}
