import { TRIGGER_CONTEXT } from '#api/trigger-context.ts';

/**
 * Splits what was asked for into the user's words and, for an automation, what started it. Agents get the
 * latter as Markdown, people as plain text. `mostContext` cuts it, because a call can have a million characters.
 */
export function readRequest(
  content: string,
  mostContext = content.length,
): { words: string; context: string } {
  const start = content.indexOf(TRIGGER_CONTEXT);
  if (start < 0) return { words: content, context: '' };
  const contextStart = start + TRIGGER_CONTEXT.length;
  const context = content
    .slice(contextStart, contextStart + mostContext)
    .replace(/^(- \*\*Request Body:\*\*)\n```json\n(.*?)(?:\n```$|(?!.))/ms, '$1 $2')
    .replace(/^- \*\*([\w ]+:)\*\* (?:`(.*)`$)?/gm, '$1 $2');
  return { words: content.slice(0, start), context };
}
