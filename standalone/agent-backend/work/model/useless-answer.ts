import { say } from '../../../texts/index.ts';
import type { Answer } from './model.ts';

/** How models mark calls that their service should have recognised. */
const MARKED_CALL =
  /^[^\S\n]*(?:<tool_call>|<function=|<[|｜](?:tool|python_tag)|\[TOOL_CALLS\])/im;

interface Fault {
  /** What the model is told, so that it can do better. */
  advice: string;
  /** What the user is told if it doesn't. */
  failure(model: string): string;
}

/** Returns null if the agent can go on with the answer. `isRepeated` is whether the last one had a fault. */
export function findFault(
  { text, calls, isCallMissing, isFiltered }: Answer,
  tools: object,
  isRepeated: boolean,
): Fault | null {
  if (calls.length > 0) return null;
  const unreadable = (model: string) =>
    say("{model} calls its tools in a way that can't be read.", { model });
  if (text && holdsCall(text, tools)) {
    return {
      advice:
        "You wrote a tool call as text, and it can't be read, so nothing was done. Call the tool itself, with complete arguments.",
      failure: unreadable,
    };
  }
  // Some services say this of every answer.
  if (text && isCallMissing && !isRepeated) {
    return {
      advice:
        'You wanted to call a tool, but no call has arrived, so nothing was done. Call it again. If you need none, repeat your whole answer.',
      failure: unreadable,
    };
  }
  if (text) return null;
  if (isFiltered) {
    return {
      advice:
        "The service's content filter withheld your answer. Go on with the task in other words.",
      failure: (model) =>
        say('The service of {model} withholds the answer because of its content rules.', { model }),
    };
  }
  return {
    advice: 'You said nothing. Go on with the task, or give your answer.',
    failure: (model) => say('{model} gives no answer.', { model }),
  };
}

function holdsCall(text: string, tools: object): boolean {
  const names = Object.keys(tools).join('|');
  const namedCall = new RegExp(`["'](?:name|tool|function)["']\\s*:\\s*["'](?:${names})["']`);
  return MARKED_CALL.test(text) || namedCall.test(text);
}
