import { randomUUID } from 'node:crypto';
import { type Answer, messageOf } from './model.ts';

/** A call on its own at the end of an answer, as some small models write it. */
const CALL =
  /(?:<tool_call>|```(?:json)?)?\s*(\{[^{}]*"(?:name|tool)"[\s\S]*\})\s*(?:<\/tool_call>|```)?\s*$/;

/** Models that can't call tools properly write the call as text. This turns it into a real call. */
export function readCallInText(answer: Answer, tools: object): Answer {
  const [whole = '', json = ''] = CALL.exec(answer.text) ?? [];
  if (answer.calls.length > 0 || !json) return answer;
  let given: Record<string, unknown>;
  try {
    given = JSON.parse(json);
  } catch {
    return answer;
  }
  const name = String(given.name ?? given.tool);
  const input = given.arguments ?? given.parameters ?? given.input;
  if (!Object.hasOwn(tools, name) || typeof input !== 'object' || input === null) return answer;

  const call = { id: `call-${randomUUID()}`, name, input };
  const text = answer.text.slice(0, -whole.length).trim();
  return { ...answer, text, calls: [call], message: messageOf(text, [call]) };
}
