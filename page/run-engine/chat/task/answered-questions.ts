import type { ChatMessage } from './task-types.ts';

/** Whether the user's message answers the question directly before it. */
export function isAskReply(messages: ChatMessage[], messageId: string): boolean {
  const index = messages.findIndex(({ id }) => id === messageId);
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
