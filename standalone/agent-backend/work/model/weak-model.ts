import { say } from '../../../texts/index.ts';
import { ModelFailed } from './failures.ts';
import type { Model } from './model.ts';
import { hasCalledTools } from './tool-callers.ts';

/**
 * A failure that small models are known for. If the model has called tools properly, it isn't too weak for
 * them: then the user only gets `advice`.
 */
export function weakness(model: Model, reason: string, advice = ''): ModelFailed {
  const larger = say(
    'A larger model, or one made for tools, may do better: choose one in Settings > Models.',
  );
  return new ModelFailed(reason, { advice: hasCalledTools(model.id) ? advice : larger });
}
