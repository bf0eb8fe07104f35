/**
 * A service's requests in one table, by method and path. Both ends take their types from it, so that
 * a field renamed on one side no longer compiles on the other.
 */
export type RequestTable = Record<string, RequestShape>;

/** Whatever is left out isn't sent, or isn't read. */
export interface RequestShape {
  query?: object;
  body?: object;
  answer?: unknown;
}

export type Query<Table, Name extends keyof Table> = Table[Name] extends { query: infer Given }
  ? Given
  : Record<never, never>;

export type Body<Table, Name extends keyof Table> = Table[Name] extends { body: infer Given }
  ? Given
  : undefined;

export type Answer<Table, Name extends keyof Table> = Table[Name] extends { answer: infer Given }
  ? Given
  : unknown;

/** A refusal, sent with a failure status. */
export interface Refusal {
  detail: string | { code: string; message: string; [more: string]: unknown };
}
