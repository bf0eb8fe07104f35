import { say } from '../../../texts/index.ts';
import type { Model } from './model.ts';
import { ModelFailed } from './model-failed.ts';
import { hasCalledTools } from './tool-callers.ts';

/** The model gets nowhere with its task, and wouldn't the next time. */
export class TooWeak extends ModelFailed {}

/** Returns a failure that small models are known for. Without any advice, the service is the reason. */
export function weakness(model: Model, reason: string, advice = ''): ModelFailed {
  const told = adviceOn(model, advice);
  return told ? new TooWeak(reason, { advice: told }) : new ModelFailed(reason);
}

/** If the model has called tools properly, it isn't too weak for them: the user only gets `advice`. */
export function adviceOn(model: Model, advice = ''): string {
  if (hasCalledTools(model.id)) return advice;
  return say(
    'A larger model, or one made for tools, may do better: choose one in Settings > Models.',
  );
}
