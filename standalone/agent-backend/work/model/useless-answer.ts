import { say } from '../../../texts/index.ts';
import { holdsCall } from './call-in-text.ts';
import { ModelFailed } from './failures.ts';
import type { Answer, Model } from './model.ts';
import { weakness } from './weak-model.ts';

interface Fault {
  /** What the model is told, so that it can do better. */
  advice: string;
  /** What the user is told if it doesn't. Without it, the model's next answer counts. */
  failure?(model: Model): ModelFailed;
}

const IF_ANSWER = 'If this is your answer, repeat it.';
const CALL_ITSELF = `You wrote a tool call as text, so nothing was done. Call the tool itself. ${IF_ANSWER}`;
const FORM = '{"name": "the tool", "arguments": {"its argument": "value"}}';
const CALL_ALONE = `There is a tool call in your answer, and nothing was done. To call a tool, write nothing but ${FORM}. ${IF_ANSWER}`;
const BROKEN = `Your tool call can't be read, so nothing was done. Write nothing but ${FORM}, as complete JSON.`;
const MISSING =
  'You wanted to call a tool, but no call has arrived, so nothing was done. Call it again. If you need none, repeat your whole answer.';

interface Known {
  tools: object;
  /** Whether the model has ever called a tool properly. */
  hasCalledTools: boolean;
  /** The advice that its latest answers have led to, in a row. */
  told: string[];
}

/** Returns null if the agent can go on with the answer. */
export function findFault(
  { text, calls, isCallBroken, isCallMissing, isFiltered }: Answer,
  { tools, hasCalledTools, told }: Known,
): Fault | null {
  if (calls.length > 0) return null;
  if (isCallBroken) {
    return {
      advice: BROKEN,
      failure: (model) =>
        weakness(
          model,
          say("{model} calls its tools in a way that can't be read.", { model: model.name }),
        ),
    };
  }
  if (text) {
    const advice = hasCalledTools ? CALL_ITSELF : CALL_ALONE;
    if (holdsCall(text, tools)) return told.includes(advice) ? null : { advice };
    // Some services say this of every answer.
    return isCallMissing && told.length === 0 ? { advice: MISSING } : null;
  }
  if (isFiltered) {
    return {
      advice:
        "The service's content filter withheld your answer. Go on with the task in other words.",
      failure: ({ name: model }) =>
        new ModelFailed(
          say('The service of {model} withholds the answer because of its content rules.', {
            model,
          }),
        ),
    };
  }
  return {
    advice: 'You said nothing. Go on with the task, or give your answer.',
    failure: (model) => weakness(model, say('{model} gives no answer.', { model: model.name })),
  };
}
