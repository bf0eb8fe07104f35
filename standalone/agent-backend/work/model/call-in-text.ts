import { randomUUID } from 'node:crypto';
import { type Answer, messageOf } from './model.ts';

/** The beginning of a call, as some small models write it on its own at the end of an answer. */
const CALL = /\{[^{}]*"(?:name|tool)"/;
const OPENING = /(?:<tool_call>|```(?:json)?)$/;
const CLOSING = /(?:<\/tool_call>|```)$/;

/** Models that can't call tools properly write the call as text. This turns it into a real call. */
export function readCallInText(answer: Answer, tools: object): Answer {
  const written = answer.text.trimEnd().replace(CLOSING, '').trimEnd();
  const start = written.search(CALL);
  if (answer.calls.length > 0 || start === -1 || !written.endsWith('}')) return answer;
  let given: Record<string, unknown>;
  try {
    given = JSON.parse(written.slice(start));
  } catch {
    return answer;
  }
  const name = String(given.name ?? given.tool);
  const input = given.arguments ?? given.parameters ?? given.input;
  if (!Object.hasOwn(tools, name) || typeof input !== 'object' || input === null) return answer;

  const call = { id: `call-${randomUUID()}`, name, input };
  const text = written.slice(0, start).trimEnd().replace(OPENING, '').trim();
  return { ...answer, text, calls: [call], message: messageOf(text, [call]) };
}

/** How a call begins that is written as text, on a line of its own. */
const BEGUN_CALL =
  /^[^\S\n]*(?:```(?:json)?\s*)?(?:\{\s*"(?:name|tool)"|<tool_call|<function=|<[|｜](?:tool|python_tag)|\[TOOL_CALLS\])/im;

/** Returns what the user may read of an answer that the model is still writing. */
export function withoutBegunCall(text: string): string {
  const start = text.search(BEGUN_CALL);
  return start < 0 ? text : text.slice(0, start).trimEnd();
}
