import { createHash } from 'node:crypto';
import type { Table } from '#disk/records.ts';
import { say } from '../../../texts/index.ts';
import type { Model } from './model.ts';
import { ModelFailed } from './model-failed.ts';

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

/** The models that have called a tool properly, each with its service. */
let callers: Table<true> | null = null;

/** Also keeps over restarts which models have called a tool. */
export function keepToolCallers(table: Table<true>): void {
  callers = table;
}

/** `model` is the id of a connected model. */
export function hasCalledTools(model: string): boolean {
  return callers?.get(keyOf(model)) ?? false;
}

export function noteToolCaller(model: string): void {
  if (!hasCalledTools(model)) callers?.note(keyOf(model), true);
}

/** Call this if another model may have the same name and address now. */
export function forgetToolCaller(model: string): void {
  callers?.remove(keyOf(model));
}

/** Some addresses contain a key. */
function keyOf(model: string): string {
  return createHash('sha256').update(model).digest('base64url');
}
