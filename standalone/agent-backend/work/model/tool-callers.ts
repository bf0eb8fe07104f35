import { createHash } from 'node:crypto';
import type { Table } from '#disk/records.ts';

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
