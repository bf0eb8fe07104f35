/** Stands between an automation's task and what is known about the call or the message that started it. */
export const TRIGGER_CONTEXT = '\n\n\n---\n**Trigger context:**\n';
