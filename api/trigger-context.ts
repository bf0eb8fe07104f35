/** Stands between an automation's task and what is known about the call or the message that started it. */
export const TRIGGER_CONTEXT = '\n\n\n---\n**Trigger context:**\n';

/** Splits a message into the user's own words and what started it, which strangers may have written. */
export function splitTriggerContext(message: string): { own: string; context: string } {
  const start = message.indexOf(TRIGGER_CONTEXT);
  if (start < 0) return { own: message, context: '' };
  return { own: message.slice(0, start), context: message.slice(start + TRIGGER_CONTEXT.length) };
}
