/*
 * Finds out whether a model answers with the user's settings and whether it calls tools, by asking
 * it one question that offers one tool. The settings are first connected to a model, and the
 * answer is then searched for a call, also one written as text. Failures while connecting or
 * asking don't throw, but come back as a result with a message for the user. Either the caller's
 * signal or the time limit can end the wait.
 */
import type { ModelTrial, ModelTrialResult } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import type { Tool } from '../tools/tool.ts';
import { readCallInText } from './calls-in-text.ts';
import { forget } from './learned-from-refusals.ts';
import { connectModel } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { isOwnServer } from './own-server.ts';
import { forgetToolCaller } from './weak-model.ts';

const TIME_LIMIT_MS = 90_000;
/** A server of the user's own has to load a large model first. It gives up if nobody waits for it. */
const LOADING_LIMIT_MS = 10 * 60_000;

const TASK = 'Call the tool report_ready with the word "ready". Say nothing else.';
const TOOLS: Record<string, Tool> = {
  report_ready: {
    reach: 'nobody',
    description: 'Reports that you can call tools.',
    schema: {
      type: 'object',
      properties: { word: { type: 'string' } },
      required: ['word'],
      additionalProperties: false,
    },
    read: (input) => input,
    use: async () => '',
  },
};

/** Asks the model to call a tool, as agents do. */
export async function tryModel(
  { model_platform, model_type, api_key, url, model_config_dict, extra_params }: ModelTrial,
  signal: AbortSignal,
  limitMs = isOwnServer(url) ? LOADING_LIMIT_MS : TIME_LIMIT_MS,
): Promise<ModelTrialResult> {
  const failed = (message: string) => ({ is_valid: false, is_tool_calls: false, message });
  const limit = AbortSignal.timeout(limitMs);
  const config = {
    model_platform,
    model_type,
    model_config_dict,
    extra_params,
    api_key: api_key ?? '',
    api_url: url,
  };
  try {
    const model = await connectModel(config);
    if (!model)
      return failed(say('"{address}" is not the address of a service.', { address: url }));
    // Comes before the question, so that nothing learned from earlier refusals shapes the trial.
    forget(model.id);
    const answer = await model.ask({
      instructions: 'You are being tried out.',
      messages: [{ role: 'user', content: TASK }],
      tools: TOOLS,
      signal: AbortSignal.any([signal, limit]),
    });
    // Counts real calls alone, unlike the check below: a model that writes its call as text passes
    // the trial but loses its mark as a tool caller.
    if (answer.calls.length === 0) forgetToolCaller(model.id);
    const is_tool_calls = readCallInText(answer, TOOLS).calls.length > 0;
    const message = is_tool_calls
      ? ''
      : say(
          "{model} answers, but it calls no tools. Agents can't work without them: choose another model.",
          { model: model_type },
        );
    // Valid means that the service answered. A model that only talks is valid, with
    // `is_tool_calls` false.
    return { is_valid: true, is_tool_calls, message };
  } catch (error) {
    // Checked before the kind of error, since running out of time may surface as one of several
    // errors. If only the caller's signal ended the wait, the error's own message is returned
    // below.
    if (limit.aborted) {
      return failed(
        isOwnServer(url)
          ? say(
              '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.',
              { model: model_type, count: limitMs / 60_000 },
            )
          : say(
              '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.',
              { model: model_type, count: limitMs / 1000 },
            ),
      );
    }
    return failed(error instanceof ModelFailed ? error.reason : (error as Error).message);
  }
}
