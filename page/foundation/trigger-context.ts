import { splitTriggerContext } from '#api/trigger-context.ts';

/**
 * Splits what was asked for into the user's words and, for an automation, what started it. Agents get the
 * latter as Markdown, people as plain text. `mostContext` cuts it, because a call can have a million characters.
 */
export function readRequest(
  content: string,
  mostContext = content.length,
): { words: string; context: string } {
  const { own, context } = splitTriggerContext(content);
  const plain = context
    .slice(0, mostContext)
    .replace(/^(- \*\*Request Body:\*\*)\n```json\n(.*?)(?:\n```$|(?!.))/ms, '$1 $2')
    .replace(/^- \*\*([\w ]+:)\*\* (?:`(.*)`$)?/gm, '$1 $2');
  return { words: own, context: plain };
}
