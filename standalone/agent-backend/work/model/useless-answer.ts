import { say } from '../../../texts/index.ts';
import { holdsCall } from './calls-in-text.ts';
import type { Answer, Model } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { adviceOn, weakness } from './weak-model.ts';

interface Fault {
  /** What the model is told, so that it can do better. */
  advice: string;
  /** What the user is told if it doesn't. Without it, the model's next answer counts. */
  failure?(model: Model): ModelFailed;
}

const FORM = '{"name": "the tool", "arguments": {"its argument": "value"}}';
/** Whoever writes nothing but a call after this wants it to be carried out. */
export const CALL_ALONE = `There is a tool call in your answer, and nothing was done. To have it done, call the tool, or write nothing but ${FORM}. If the user should only read it, repeat your answer with a sentence before it.`;
/** Said to a model that only thinks. */
export const SILENT = 'You said nothing. Go on with the task, or give your answer.';
const BROKEN = `Your tool call can't be read, so nothing was done. Write nothing but ${FORM}, as complete JSON.`;
const MISSING =
  'You wanted to call a tool, but no call has arrived, so nothing was done. Call it again. If you need none, repeat your whole answer.';

interface Known {
  tools: object;
  /** Whether all calls in a text only repeat what the agent has read. */
  isQuotation(text: string): boolean;
  /** The advice that its latest answers have led to, in a row. */
  told: string[];
}

/** Returns null if the agent can go on with the answer. */
export function findFault(
  { text, calls, isCallBroken, isCallMissing, isFiltered }: Answer,
  { tools, isQuotation, told }: Known,
): Fault | null {
  if (calls.length > 0) return null;
  const hasCall = holdsCall(text, tools);
  // Whoever only shows a call must not be advised to make it.
  const isQuoted = hasCall && isQuotation(text);
  if (isCallBroken && !isQuoted) {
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
    if (hasCall && !isQuoted) return told.includes(CALL_ALONE) ? null : { advice: CALL_ALONE };
    // Some services say of every answer that a call is missing.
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
    advice: SILENT,
    failure: (model) => weakness(model, say('{model} gives no answer.', { model: model.name })),
  };
}

/** Tells the user that a call in the agent's final answer is only text. */
export function withNoteOnCall(answer: string, tools: object, model: Model): string {
  if (!holdsCall(answer, tools)) return answer;
  const note = say('(The tool call in this answer was not carried out.)');
  // A small model may have wanted it to be.
  return `${answer}\n\n${note} ${adviceOn(model)}`.trimEnd();
}
