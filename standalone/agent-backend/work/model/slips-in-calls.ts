import { isDeepStrictEqual } from 'node:util';
import { isRecord } from '#api/json.ts';
import { parseArguments } from '../tools/slips-in-json.ts';
import { findMeant } from '../tools/slips-in-names.ts';
import type { Answer } from './model.ts';

/** Puts small slips in calls right: names that can mean only one tool, and arguments with a comma too many. */
export function withMeantCalls(answer: Answer, tools: object): Answer {
  const names = Object.keys(tools);
  const calls = answer.calls.map(({ id, name, input }) => {
    // Invalid JSON arrives as text.
    const meant = typeof input === 'string' ? parseArguments(input) : input;
    return { id, name: findMeant(name, names) ?? name, input: isRecord(meant) ? meant : input };
  });
  const { message } = answer;
  if (isDeepStrictEqual(calls, answer.calls) || typeof message.content === 'string') return answer;
  let next = 0;
  const content = message.content.map((part) => {
    const call = part.type === 'tool-call' && calls[next++];
    if (!call) return part;
    return { ...part, toolName: call.name, input: isRecord(call.input) ? call.input : {} };
  });
  return { ...answer, calls, message: { ...message, content } };
}
