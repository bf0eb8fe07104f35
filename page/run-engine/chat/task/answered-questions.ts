import type { ChatMessage } from './task-types.ts';

/** A message that names no question answers the one right before it. */
export function collectAnsweredInteractionIds(messages: ChatMessage[]): Set<string> {
  const answered = messages.map(({ role, interactionResponseTo }, index) => {
    if (interactionResponseTo || role !== 'user') return interactionResponseTo;
    const before = messages[index - 1];
    return before?.step === 'ask' ? before.interaction?.interaction_id : undefined;
  });
  return new Set(answered.filter((id) => id !== undefined));
}
