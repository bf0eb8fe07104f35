import { say } from '../../texts/index.ts';
import type { Conversation } from './conversation.ts';
import { IN_CIRCLES } from './going-in-circles.ts';
import type { Model, ToolCall } from './model/model.ts';
import type { ModelFailed } from './model/model-failed.ts';
import { TooWeak, weakness } from './model/weak-model.ts';
import { WRONG_ARGUMENTS } from './tools/tool.ts';

/** The beginning of the result of a call whose arguments can't be read. */
export const BROKEN_ARGUMENTS = 'The arguments are no complete JSON object.';
/** The result of a call for which the model has made up the name of a tool. */
const UNKNOWN_TOOL = /^There is no tool .*\. There are: /;

/** Tells the user why a model gets no further that makes these calls again and again. */
export function explainCircle(
  model: Model,
  { entries }: Conversation,
  calls: ToolCall[],
): ModelFailed {
  const isSame = ({ name }: ToolCall) => calls.some((call) => call.name === name);
  const last = entries.findLast(
    (entry) => 'result' in entry && entry.result !== IN_CIRCLES && isSame(entry.call),
  );
  const result = last && 'result' in last ? last.result.replace(/^Error: /, '') : '';
  // Asking for less would change nothing about it.
  const advice = say(
    'A larger model, or one made for tools, may do better: choose one in Settings > Models.',
  );
  if (result.startsWith(BROKEN_ARGUMENTS)) {
    const reason = say("{model} calls its tools in a way that can't be read.", {
      model: model.name,
    });
    return new TooWeak(reason, { advice });
  }
  if (result.startsWith(WRONG_ARGUMENTS)) {
    const [, reason = ''] = /^\W*(.*)$/m.exec(result.slice(WRONG_ARGUMENTS.length + 1)) ?? [];
    const text = say('{model} calls its tools with the wrong arguments ({reason}).', {
      model: model.name,
      reason,
    });
    return new TooWeak(text, { advice });
  }
  return weakness(
    model,
    say('{model} repeats the same steps without getting any further.', { model: model.name }),
    UNKNOWN_TOOL.test(result) ? advice : say('Ask for less at once, or try another model.'),
  );
}
